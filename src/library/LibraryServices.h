#pragma once

#include "library/device/DeviceMediaLibrary.h"
#include "library/lists/ListTypeNormal.h"
#include "library/records/MediaItem.h"

#include <QVariantMap>
#include <functional>

// What the library asks of parts that it doesn't know. Set once, when the application starts.
struct LibraryServices {
    // The number of online song lists that the user has collected.
    std::function<int()> collectedListCount = [] { return 0; };
    // The list of favourites that the online song is in; null when it is in none.
    std::function<ListPtr(int onlineSongId)> favListWithOnlineSong = [](int) { return nullptr; };
    // Keeps what is known of an online song, so that playing it needs no request.
    std::function<void(const QVariantMap &answer, const QString &key)> storeOnlineMusicDict =
        [](const QVariantMap &, const QString &) {};
    // Lyrics and pictures are kept by a song's names. It has others now, or is missing and lends them to the
    // song that has these. Any thread.
    std::function<void(const MediaItem &before, const MediaItem &after, bool isLent)> keepLyric =
        [](const MediaItem &, const MediaItem &, bool) {};
    std::function<void(const QString &before, const QString &after, bool isLent)> keepPicture =
        [](const QString &, const QString &, bool) {};
    // An address in the device's media library that the player may get ready with.
    std::function<void(const QUrl &url)> configGeminiWithUrl = [](const QUrl &) {};

    std::shared_ptr<DeviceMediaLibrary> deviceMediaLibrary = std::make_shared<DeviceMediaLibrary>();
};

[[nodiscard]] LibraryServices &libraryServices();
