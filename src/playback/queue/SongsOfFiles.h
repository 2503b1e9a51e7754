#pragma once

#include "library/records/MediaItem.h"
#include "platform/core/Deferred.h"
#include "playback/player/FailureReason.h"

// What files hold that may lie outside the library.
struct SongsOfFiles {
    struct Refused {
        QString path;
        FailureReason reason;
    };
    QList<MediaItemPtr> songs;
    QList<Refused> refused; // what can't be played
    bool isLast = false;
};

// The library's own songs of a file.
using SongsOfKnownFile = std::function<QList<MediaItemPtr>(const QString &path)>;

// Tries files in the background, in their order. A cue sheet stands for its songs. The first song comes at
// once, so that it can sound, and the others in a few portions. Each has an id that no song of the library
// has, unless that knows the file: it is asked on the background's thread.
void readSongsOfFiles(const QStringList &paths, const SongsOfKnownFile &known,
                      const Deferred<const SongsOfFiles &> &found);
