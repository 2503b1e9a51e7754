#pragma once

#include "engine/readers/PcmSource.h"
#include "platform/core/Observation.h"

#include <QDateTime>
#include <QImage>
#include <QList>
#include <QUrl>
#include <functional>

// A music library that the device itself keeps beside the user's files. Most have none: then this is empty.
class DeviceMediaLibrary {
public:
    struct Item {
        qint64 persistentId = 0;
        QString title;
        QString artist;
        QString album;
        QString genre;
        int track = 0;
        double duration = 0; // seconds
        QUrl assetUrl;       // empty: it can't be played outside the device's own player
        bool hasArtwork = false;
    };
    struct Album {
        QString title;
        QString artist;
        qint64 representativeId = 0; // the song whose artwork stands for it
    };
    struct Playlist {
        QString name;
        qint64 persistentId = 0;
        bool isSmart = false; // follows a rule
        QList<Item> items;
    };

    virtual ~DeviceMediaLibrary() = default;

    // Any thread.
    [[nodiscard]] virtual QDateTime lastModifiedDate() const { return {}; }
    [[nodiscard]] virtual QList<Item> songs() const { return {}; }
    [[nodiscard]] virtual QList<Album> albums() const { return {}; }
    [[nodiscard]] virtual QList<Playlist> playlists() const { return {}; }
    [[nodiscard]] virtual QImage artwork(qint64 /*persistentId*/) const { return {}; }
    // An item's sound, decoded; null when there is no such item or it may not be played.
    [[nodiscard]] virtual std::unique_ptr<engine::PcmSource> openSound(const QUrl & /*assetUrl*/) const {
        return nullptr;
    }

    // Told on the main thread after changes.
    [[nodiscard]] virtual Observation observe(std::function<void()> /*changed*/) { return {}; }
};
