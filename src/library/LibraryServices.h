#pragma once

#include <QImage>
#include <functional>

// What the library asks of parts that it doesn't know. Set once, when the application starts.
struct LibraryServices {
    // The quality type that the settings and the network ask for when listening.
    std::function<int()> getAuditionType = [] { return 4; };
    // The sort that the settings keep for the list of all songs; see AllSongsSort.
    std::function<int()> sortIdOfListAllSongs = [] { return 0; };
    // The number of online song lists that the user has collected.
    std::function<int()> collectedListCount = [] { return 0; };
    // The artwork of an item of the device's media library.
    std::function<QImage(qint64 persistentId)> deviceArtwork = [](qint64) { return QImage(); };
};

[[nodiscard]] LibraryServices &libraryServices();
