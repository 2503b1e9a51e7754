/*
 * Measures, empties and reports four kinds of cached data. A measurement counts sizes on the
 * global queue and then stores them in the shared device description; the byte queries read that
 * stored record and touch no files, so they are as old as the last measurement. Cleaning ends with
 * a new measurement before the caller is answered, so the answer can be followed at once by
 * reading the new sizes.
 */
#include "shell/settings/CacheUsage.h"

#include "downloads/DownloadQueue.h"
#include "foundation/device/DeviceDescription.h"
#include "foundation/files/Directories.h"
#include "foundation/storage/StorageRoots.h"
#include "library/lists/ListManager.h"
#include "library/synchronization/SongFiles.h"
#include "lyrics/LyricUtils.h"
#include "pictures/PictureUtil.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/Home.h"
#include "playback/player/AuMusicPlayer.h"

namespace {

// The library goes first: if it refuses to delete the songs, the function returns before the
// folder is touched. A folder without audio files skips the library call, since there is nothing
// to ask it for.
bool removeAutoDownloadedSongs() {
    const auto folder = offlineCopiesDirectory();
    const auto songs =
        filePathesOfDirectoryRelativeToParentDirectory(folder, Home::path(), audioMediaFileExtension());
    if (!songs.isEmpty() && !ListManager::sharedListManager().deleteSongFileByMediaItemOrPath(songs.values()))
        return false;
    // This also takes leftovers that are not audio files. The folder is made again because it went
    // with its contents.
    QDir(folder).removeRecursively();
    ensureDirectoryExists(folder);
    return true;
}

} // namespace

void CacheUsage::measure(Deferred<> done) {
    const auto &streams = AuMusicPlayer::sharedMusicPlayer().streamMediaCacheMgr();
    const auto count = [&streams] {
        return AppCacheUsage{.lyricUsageBytes = static_cast<qint64>(LyricUtils::totalCacheSize()),
                             .pictureUsageBytes = static_cast<qint64>(PictureUtil::totalCacheSize()),
                             .auditionUsageBytes = streams.totalCacheFileSize(),
                             .autoDownloadUsageBytes =
                                 static_cast<qint64>(directorySizeInBytes(offlineCopiesDirectory()))};
    };
    // The record is written before done is called, so done may already read the new sizes.
    const auto store = [done = std::move(done)](const AppCacheUsage &usage) {
        DeviceDescription::sharedDeviceDescription().appCacheUsage = usage;
        done();
    };
    DispatchQueue::global().async(count, {Unowned, store});
}

void CacheUsage::clean(Cache cache, Deferred<bool> done) {
    // The stream cache belongs to the main thread.
    if (cache == Cache::Audition)
        AuMusicPlayer::sharedMusicPlayer().streamMediaCacheMgr().clean();
    const auto remove = [cache] {
        if (cache == Cache::Lyrics)
            LyricUtils::clearCaches();
        else if (cache == Cache::Pictures)
            PictureUtil::clearCaches();
        // Only the offline songs can answer false here. For the stream cache nothing is left to
        // remove at this point; it just takes the same way on to the measurement.
        return cache != Cache::AutoDownloads || removeAutoDownloadedSongs();
    };
    // A refusal is followed by a measurement too, and its result is handed on unchanged.
    const auto measureAgain = [done = std::move(done)](bool isRemoved) {
        measure({Unowned, [done, isRemoved] { done(isRemoved); }});
    };
    DispatchQueue::global().async(remove, {Unowned, measureAgain});
}

qint64 CacheUsage::bytesOf(Cache cache) {
    const auto &usage = DeviceDescription::sharedDeviceDescription().appCacheUsage;
    switch (cache) {
    case Cache::Lyrics:
        return usage.lyricUsageBytes;
    case Cache::Pictures:
        return usage.pictureUsageBytes;
    case Cache::Audition:
        return usage.auditionUsageBytes + usage.onlineSongsUsageBytes + usage.musicCircleUsageBytes;
    default:
        return usage.autoDownloadUsageBytes;
    }
}

qint64 CacheUsage::totalBytes() {
    return bytesOf(Cache::Lyrics) + bytesOf(Cache::Pictures) + bytesOf(Cache::Audition) +
           bytesOf(Cache::AutoDownloads);
}

QString CacheUsage::megabytesText(qint64 bytes) {
    // 1 << 20 is 1048576, so 3670016 bytes give "3.5M" and an empty cache gives "0.0M".
    return QString::asprintf("%.1fM", static_cast<double>(bytes) / (1 << 20));
}
