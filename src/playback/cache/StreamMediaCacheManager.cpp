/*
 * Keeps whole songs as files named by their online id, beside an index file with the list of these
 * ids in the order of last hearing. A file counts as cached only while its id is listed:
 * makePlaceForStream strikes the id out before a song streams into that place, and add enters it
 * once a look in the background has found the file whole. Each hearing moves the id to the end, so
 * recycling takes songs from the front. Files that aren't listed are leftovers and go before any
 * listed song does.
 */
#include "playback/cache/StreamMediaCacheManager.h"

#include "foundation/FoundationServices.h"
#include "foundation/files/Directories.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/storage/StorageRoots.h"
#include "foundation/text/Text.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "library/tags/MeasuredSound.h"
#include "platform/core/AtomicFile.h"
#include "platform/core/Bundle.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/FileNames.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/RunLoop.h"
#include "playback/PlaybackServices.h"

#include <QFile>
#include <QFileInfo>

namespace {

constexpr qint64 Mebibyte = 1 << 20;
constexpr qint64 MostBytes = 500 * Mebibyte;
// Recycling goes 15 MiB below the limit, so that the next song to arrive doesn't at once start
// another round.
constexpr qint64 BytesAfterRecycling = 485 * Mebibyte;
constexpr qint64 RoomForSongs = 50 * Mebibyte;

const QString IndexName = QStringLiteral("cacheId.cache");

QString folder() {
    return dataFolderPath() + QStringLiteral("/WebMusic/cache");
}
QString indexPath() {
    return folder() + u'/' + IndexName;
}

} // namespace

StreamMediaCacheManager::StreamMediaCacheManager() {
    ensureDirectoryExists(folder());
    for (const QVariant &id : KeyedArchive::read(indexPath()).toList())
        mMediaIdCache_.append(id.toInt());
    // The index and a ".new" file have no number for a name and read as id 0, so they stay here;
    // only files named by an id that isn't listed go.
    for (const QString &name : directoryEntries(folder(), EntryKind::Files))
        if (const int id = name.toInt(); !isInCache(id))
            QFile::remove(filePath(id)); // it was arriving when the machine went off, and may have holes
}

QString StreamMediaCacheManager::filePath(int onlineSongId) {
    return folder() + u'/' + QString::number(onlineSongId);
}

// The id leaves the list before anything streams in, so a song that breaks off halfway can't pass
// for a whole one, not even after a restart.
QString StreamMediaCacheManager::makePlaceForStream(int onlineSongId) {
    if (mMediaIdCache_.removeAll(onlineSongId) > 0) {
        QFile::remove(filePath(onlineSongId));
        saveToFile();
    }
    return filePath(onlineSongId);
}

QString StreamMediaCacheManager::hearFromCache(const MediaItem &item) {
    const QString path = filePath(item.onlineSongId());
    // The list alone isn't enough, for the file may have been deleted from outside.
    if (!isInCache(item.onlineSongId()) || !QFileInfo(path).isFile())
        return {};
    access(item.onlineSongId());
    listenAndSave(item, path);
    return path;
}

// It is read through under a name of its own: meanwhile the player may put it aside, or stream it anew. What
// is in doubt waits there until it comes again.
void StreamMediaCacheManager::add(const MediaItemPtr &item) {
    const QString path = filePath(item->onlineSongId()), arrived = path + QStringLiteral(".new");
    // Compared before the rename, which overwrites the earlier doubtful copy. The same size twice
    // speaks for a file that is complete although its length doesn't match the listed one.
    const bool cameTwice = QFileInfo(arrived).size() == QFileInfo(path).size();
    renameOver(path, arrived);
    const auto listed =
        item->getUrlInfoByQulityType(RaSetting::getAuditionType(), false).value_or(OnlineMusicUrlInfoModel());
    const auto look = [arrived, length = listed.length(), cameTwice] {
        return library::soundLength(arrived).isWhole(length, cameTwice);
    };
    // Only here does the song become a cached one: it gets its proper name back first, then its
    // place at the end of the list. Recycling comes last, when the new song is the newest and so
    // the last to give way.
    const auto looked = [this, item, path, arrived](bool isWhole) {
        if (!isWhole || !renameOver(arrived, path)) // the cache may have been emptied meanwhile
            return;
        access(item->onlineSongId());
        listenAndSave(*item, path);
        recyleCache();
    };
    DispatchQueue::global().async(look, {lifetime_, looked});
}

void StreamMediaCacheManager::removeTempCache(const MediaItem &item) const {
    if (!isInCache(item.onlineSongId()))
        QFile::remove(filePath(item.onlineSongId()));
}

// The list is emptied first, since recyleInvalidCacheFile spares what is listed; now it removes
// all files but the index.
void StreamMediaCacheManager::clean() {
    mMediaIdCache_.clear();
    recyleInvalidCacheFile();
    saveToFile();
}

// Counts unlisted files too, such as a song that is still arriving or one that waits as ".new".
qint64 StreamMediaCacheManager::totalCacheFileSize() const {
    return std::max<qint64>(
        static_cast<qint64>(directorySizeInBytes(folder())) - QFileInfo(indexPath()).size(), 0);
}

// Removing before appending keeps each id in the list once: 7, 8, 9 becomes 8, 9, 7 when 7 is
// heard.
void StreamMediaCacheManager::access(int onlineSongId) {
    mMediaIdCache_.removeAll(onlineSongId);
    mMediaIdCache_.append(onlineSongId);
    saveToFile();
}

void StreamMediaCacheManager::saveToFile() const {
    (void)KeyedArchive::write(indexPath(), QVariantList(mMediaIdCache_.begin(), mMediaIdCache_.end()));
}

void StreamMediaCacheManager::recyleCache() {
    if (totalCacheFileSize() > MostBytes)
        recyleInvalidCacheFile();
    // Measured anew, as the leftovers alone may have freed enough. Otherwise, with 510 MiB in
    // songs of 10 MiB each, the three oldest go: 500, 490, then 480, which is under 485.
    if (totalCacheFileSize() > MostBytes)
        recyleCacheFile(BytesAfterRecycling);
}

// Frees about 50 MiB: a cache of 200 comes down to 150 or less. One smaller than 50 gets a
// negative limit and loses all its songs.
bool StreamMediaCacheManager::makeRoom() {
    const auto before = mMediaIdCache_.size();
    recyleCacheFile(totalCacheFileSize() - RoomForSongs);
    return mMediaIdCache_.size() < before;
}

void StreamMediaCacheManager::recyleInvalidCacheFile() const {
    for (const QString &name : directoryEntries(folder(), EntryKind::Files))
        if (name != IndexName && !isInCache(name.toInt()))
            QFile::remove(folder() + u'/' + name);
}

// Walks from the song heard longest ago. Once the total is low enough it no longer changes, so all
// later ids stay.
void StreamMediaCacheManager::recyleCacheFile(qint64 mostBytes) {
    qint64 total = totalCacheFileSize();
    mMediaIdCache_.removeIf([&](int id) {
        if (total <= mostBytes)
            return false;
        // The size must be read before the file is gone.
        total -= QFileInfo(filePath(id)).size();
        QFile::remove(filePath(id));
        return true;
    });
    saveToFile();
}

// Does nothing when the setting is off or the song has an offline file already. It is called at
// each hearing from the cache too, so a song cached before the setting was turned on still gets
// its copy.
void StreamMediaCacheManager::listenAndSave(const MediaItem &item, const QString &path) const {
    if (!RaSetting::currentSettings().isListenAndSave() ||
        !playbackServices().offlinePath(item.onlineSongId()).isEmpty())
        return;
    const QString title = stringWithLegalFilePathFormat(connectString(item.title(), item.artist()));
    // The id in front keeps songs with the same title and artist apart.
    const QString name =
        fileNameThatFits(QStringLiteral("%1_%2").arg(item.onlineSongId()).arg(title), QStringLiteral(".mp3"));
    const QString copy = library::downloadDirectory() + u'/' + name;
    enum class Saved { Now, Before, Not };
    const auto save = [path, copy] {
        // QFile::copy doesn't overwrite and would report a failure, so a copy from an earlier
        // hearing is told apart first and passes without a message.
        if (QFile::exists(copy))
            return Saved::Before;
        ensureDirectoryExists(library::downloadDirectory());
        return QFile::copy(path, copy) ? Saved::Now : Saved::Not;
    };
    const auto tell = [copy, id = item.onlineSongId(), title = item.title(),
                       artist = item.artist()](Saved saved) {
        if (saved == Saved::Now)
            SongsSynchronizationManager::sharedSynchronizedManager().scanSongWithFilePath(
                copy, RunLoop::date(), id, title, artist);
        else if (saved == Saved::Not)
            foundationServices().showToast(Bundle::text(QStringLiteral("Download Not Saved")));
    };
    // Both steps hold copies of what they need and nothing of this object, so they may outlast it.
    SongsSynchronizationManager::sharedSynchronizedManager().arrivals().async(save, {Unowned, tell});
}
