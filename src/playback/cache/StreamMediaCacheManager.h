#pragma once

#include "library/records/MediaItem.h"
#include "platform/core/Deferred.h"

// Keeps the online songs that were heard to their end, so that they play from the disk the next time. Those
// not heard for the longest time go when there are too many. With the listen-and-save setting each also joins
// the user's library. Main thread.
class StreamMediaCacheManager {
public:
    StreamMediaCacheManager();

    static QString filePath(int onlineSongId);

    // Where the player puts a song while it streams. What was there goes.
    QString makePlaceForStream(int onlineSongId);

    // The file of the whole song, which counts as heard from now on; null when it isn't there.
    QString hearFromCache(const MediaItem &item);
    [[nodiscard]] bool isInCache(int onlineSongId) const { return mMediaIdCache_.contains(onlineSongId); }

    void add(const MediaItemPtr &item);                // it has arrived, and is kept if it is whole
    void removeTempCache(const MediaItem &item) const; // what has arrived of it, unless that is all

    bool makeRoom();                                 // on a full disk the oldest give way; false without any
    void clean();                                    // of all songs
    [[nodiscard]] qint64 totalCacheFileSize() const; // bytes

private:
    void access(int onlineSongId);
    void saveToFile() const;
    void recyleCache();
    void recyleInvalidCacheFile() const;
    void recyleCacheFile(qint64 mostBytes);
    void listenAndSave(const MediaItem &item, const QString &path) const;

    QList<int> mMediaIdCache_; // the song heard last is the last one
    Lifetime lifetime_;
};
