/*
 * Stores a song's picture record as a keyed archive and edits its list of entries. Reading alone
 * takes no lock; writing does, and changeCacheFile and follow hold the same lock from their
 * reading to their writing. The methods that edit a record change it in memory, and it lasts only
 * if the caller saves it. The list for the user is put together anew from the record, the markers
 * and the artist's folder.
 */
#include "pictures/PictureInfoOfSong.h"

#include "foundation/storage/StorageRoots.h"
#include "foundation/text/Text.h"
#include "library/records/MediaItem.h"
#include "pictures/PictureUtil.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/RunLoop.h"
#include "platform/core/Singleton.h"

#include <QFile>
#include <algorithm>

namespace {

constexpr qint64 MayBeChosen = 1; // older versions didn't tell: before any other choice

struct RecordFiles {
    // Recursive because changeCacheFile and follow hold it while they call saveAsFileWithName,
    // which locks it again; a plain mutex would block the thread for good.
    std::recursive_mutex lock; // guards writing them, and a reading that leads to it
};

} // namespace

PictureInfoOfSong PictureInfoOfSong::pictureInfoOfSongFromCacheFile(const QString &identifier) {
    const auto fields = KeyedArchive::read(PictureUtil::pictureCacheFilePath(identifier)).toMap();
    // A file without ChosenAt gives 1: later than 0, which means found by itself, and earlier than
    // a real time in milliseconds. Without a file it is 0, and the record equals an empty one.
    PictureInfoOfSong record{{},
                             fields["LastUsedArtist"].toString(),
                             fields["LastUsedPictureName"].toString(),
                             fields.value("ChosenAt", fields.isEmpty() ? 0 : MayBeChosen).toLongLong(),
                             fields["ChosenFor"].toString()};
    for (const auto &item : fields["PictureCacheItems"].toList())
        record.pictureInfoCacheItems += PictureInfoCacheItem::fromArchive(item.toMap());
    return record;
}

bool PictureInfoOfSong::saveAsFileWithName(const QString &identifier) const {
    QVariantList items;
    for (const auto &item : pictureInfoCacheItems)
        items += item.archiveFields();
    const std::lock_guard guard(Singleton<RecordFiles>::get().lock);
    ensureDirectoryExists(PictureUtil::pictureCacheFileDirectory());
    return KeyedArchive::write(PictureUtil::pictureCacheFilePath(identifier),
                               QVariantMap{{"PictureCacheItems", items},
                                           {"LastUsedArtist", lastUsedArtist},
                                           {"LastUsedPictureName", lastUsedPictureName},
                                           {"ChosenAt", chosenAt},
                                           {"ChosenFor", chosenFor}});
}

void PictureInfoOfSong::changeCacheFile(const QString &identifier,
                                        const std::function<void(PictureInfoOfSong &)> &change) {
    // Taken before the reading: otherwise two threads could start from the same record, and the
    // second to write would undo the change of the first.
    const std::lock_guard guard(Singleton<RecordFiles>::get().lock);
    const auto stored = pictureInfoOfSongFromCacheFile(identifier);
    auto record = stored;
    change(record);
    // Saves a needless write, and a change that does nothing creates no file for a song that had
    // none.
    if (record != stored)
        record.saveAsFileWithName(identifier);
}

// The later choice wins: a former record chosen at 500 replaces one chosen at 300, but not one
// chosen at 500 or 600. One found by itself has 0 and so replaces no file that exists, but it does
// fill the place of a missing one.
bool PictureInfoOfSong::follow(const QString &former, const QString &present, bool isLent) {
    const std::lock_guard guard(Singleton<RecordFiles>::get().lock);
    auto record = pictureInfoOfSongFromCacheFile(former);
    const auto own = pictureInfoOfSongFromCacheFile(present);
    // A choice that is itself on loan doesn't count as the song's own, so a later loan may replace
    // it.
    const bool isChosen = own.chosenAt != 0 && own.chosenFor.isEmpty();
    if (record == PictureInfoOfSong() || (isLent && isChosen) ||
        (QFile::exists(PictureUtil::pictureCacheFilePath(present)) && record.chosenAt <= own.chosenAt))
        return false;
    if (isLent)
        record.chosenFor = former;
    const QString thumbnail = PictureUtil::songThumbnailFile(present);
    // QFile::copy doesn't overwrite, so the old thumbnail must go first. If the former song has
    // none, this one is left without.
    QFile::remove(thumbnail);
    QFile::copy(PictureUtil::songThumbnailFile(former), thumbnail);
    return record.saveAsFileWithName(present);
}

PictureInfoOfSong PictureInfoOfSong::fullPictureInfoOfSong(const MediaItem &song) {
    auto record = pictureInfoOfSongFromCacheFile(song.identifier());
    // The artist whose picture was used last comes first, for the user may have picked one that
    // the song's tags don't name.
    const auto artist = record.lastUsedArtist.isEmpty() ? song.artist() : record.lastUsedArtist;
    record.addNoPictureItem();
    record.addEmbededPictureItem(song.embededPicExist());
    auto &items = record.pictureInfoCacheItems;
    for (const auto &file : PictureUtil::enumeratePictureArtistDirectory(artist)) {
        const PictureInfoCacheItem onDisk{fileNameWithNoExtension(file), artist, PictureLocation::Local};
        // Compares paths, because two artists may have pictures of the same name. A file that has
        // an entry isn't added, which keeps the entry with its address and code.
        const auto isIt = [&](const auto &item) { return item.path() == onDisk.path(); };
        if (std::ranges::none_of(items, isIt))
            items += onDisk;
    }
    // Must come before the sorting: the stored entries still count as Remote here.
    record.markLocalPicture();
    record.sortByLocation();
    return record;
}

QUrl PictureInfoOfSong::usedPictureUrlOfMediaItem(const MediaItem &song) {
    const auto record = pictureInfoOfSongFromCacheFile(song.identifier());
    const auto *item = record.itemOfPicture(record.lastUsedPictureName);
    return item ? item->url() : QUrl();
}

// Points into the record's own list, so it holds only while the record lives and the list stays
// unchanged. Of several entries with the name it gives the first.
const PictureInfoCacheItem *PictureInfoOfSong::itemOfPicture(const QString &name) const {
    const auto item = std::ranges::find(pictureInfoCacheItems, name, &PictureInfoCacheItem::pictureName);
    return item == pictureInfoCacheItems.end() ? nullptr : &*item;
}

int PictureInfoOfSong::selectedIndex() const {
    // Searches from the end, so the loop runs out at -1 by itself, for an empty list too. Of
    // several entries with the name it gives the last.
    auto index = static_cast<int>(pictureInfoCacheItems.size()) - 1;
    while (index >= 0 && pictureInfoCacheItems[index].pictureName != lastUsedPictureName)
        --index;
    return index;
}

bool PictureInfoOfSong::containMultipleArtistInCacheItems() const {
    const auto &items = pictureInfoCacheItems;
    // Comparing with the last entry is enough: if all equal it, there is one artist. Two or more
    // entries count as several artists as soon as one names none; a single entry doesn't.
    return items.size() > 1 && std::ranges::any_of(items, [&](const auto &item) {
               return item.artist.isEmpty() || item.artist != items.last().artist;
           });
}

// Leaves the time of the choice alone; that is for setChosen.
void PictureInfoOfSong::use(const PictureInfoCacheItem &item) {
    lastUsedArtist = item.artist;
    lastUsedPictureName = item.pictureName;
}

void PictureInfoOfSong::setChosen(bool byUser) {
    chosenAt = byUser ? RunLoop::date().toMSecsSinceEpoch() : 0;
    // A new choice is the song's own, and so is a reset one: either way the loan ends.
    chosenFor.clear();
}

void PictureInfoOfSong::addNoPictureItem() {
    pictureInfoCacheItems.append({PictureMarker::None, {}, PictureLocation::None});
}

void PictureInfoOfSong::addEmbededPictureItem(bool exists) {
    if (exists)
        pictureInfoCacheItems.append({PictureMarker::Embedded, {}, PictureLocation::Embedded});
}

void PictureInfoOfSong::markLocalPicture() {
    for (auto &item : pictureInfoCacheItems)
        item.autoSetLocationTypeLocal();
}

void PictureInfoOfSong::sortByLocation() {
    // Higher values come first: none, embedded, local, remote. Being stable, it keeps the server's
    // order among the remote ones.
    std::stable_sort(
        pictureInfoCacheItems.begin(), pictureInfoCacheItems.end(),
        [](const auto &one, const auto &other) { return one.locationType > other.locationType; });
}

void PictureInfoOfSong::reomveItemsUnDownloadable() {
    // Markers and files that were merely found on the disk have neither, so they go as well.
    pictureInfoCacheItems.removeIf(
        [](const auto &item) { return item.code.isEmpty() || item.ipAddress.isEmpty(); });
}

void PictureInfoOfSong::removeCacheItemWithPictureName(const QString &name) {
    pictureInfoCacheItems.removeIf([&](const auto &item) { return item.pictureName == name; });
}

void PictureInfoOfSong::keepOnlyCacheItemsWithArtist(const QString &artist) {
    // A marker names no artist; going by that would throw out the entries of every artist.
    if (!artist.isEmpty())
        pictureInfoCacheItems.removeIf([&](const auto &item) { return item.artist != artist; });
}
