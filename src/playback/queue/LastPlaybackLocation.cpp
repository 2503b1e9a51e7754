/*
 * Holds the last list, song and progress in plain fields and copies them to and from the settings.
 * setList() and setSong() change only memory, and saveToSettingFile() has to follow before the
 * next start can see it. An online list's songs go into an archive of their own, written in the
 * background, and the fields change only after that has succeeded. Renewing keeping_ gives up the
 * completion of a write that is still under way, so that it can't replace a newer list.
 */
#include "playback/queue/LastPlaybackLocation.h"

#include "foundation/storage/SettingsDictionary.h"
#include "foundation/storage/StorageRoots.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/Values.h"
#include "playback/queue/SongsOfList.h"

namespace {
// These names are what stored values are found by. After a renaming, a value stored under the old
// name would no longer be read.
const QString CategoryKey = QStringLiteral("ListCategoryForLastPlayback");
const QString TitleKey = QStringLiteral("ListTitleForLastPlayback");
const QString OnlyLocalKey = QStringLiteral("ListOnlyLocalForLastPlayback");
const QString SongKey = QStringLiteral("SongIdForLastPlayback");
const QString LibrarySongKey = QStringLiteral("LibrarySongIdForLastPlayback");
const QString SongTitleKey = QStringLiteral("SongTitleForLastPlayback");
const QString SongArtistKey = QStringLiteral("SongArtistForLastPlayback");
const QString ProgressKey = QStringLiteral("ProgressForLastPlayback");
// The three online keys name the parts of the archive's map, not entries of the settings.
const QString OnlineSongsKey = QStringLiteral("OnlineMusicLastPlayingListData");
const QString OnlineInfoKey = QStringLiteral("OnlineMusicLastPlayingListInfo");
const QString OnlineNextPageKey = QStringLiteral("OnlineMusicLastPlayingListNextPage");

// Online ids and library ids are separate numberings, so the same number may mean two songs.
// isAt() has to look at the kind as well.
int idOf(const MediaItem &song) {
    return song.isMusicFromNetwork() ? song.onlineSongId() : song.songId();
}
} // namespace

void LastPlaybackLocation::setList(const ListTypeNormal &list) {
    // Gives up an online list that is still being written, whose completion would otherwise put
    // itself over this one.
    keeping_ = {};
    listCategory = listKindName(list.kind);
    listTitle = list.listName;
    hasOnlyLocal = list.hasOnlyLocal;
}

void LastPlaybackLocation::setSong(const MediaItem &song) {
    songId = idOf(song);
    // For a song of the library both ids are equal, which is how hadFile() recognises it. An
    // online song with online id 900 and row 12 has two different ones.
    librarySongId = song.songId();
    songTitle = song.title();
    songArtist = song.artist();
}

bool LastPlaybackLocation::isAt(const MediaItem &song) const {
    // With 12 and 12 stored, hadFile() is true and an online song whose online id is 12 is
    // refused. With 900 and 0 stored, only an online song fits. Without a stored row the id alone
    // decides.
    return idOf(song) == songId && (!librarySongId || song.isMusicFromNetwork() != hadFile());
}

void LastPlaybackLocation::saveToSettingFile() const {
    const auto settings = sharedSettingsDictionary();
    settings->setValue(CategoryKey, listCategory);
    settings->setValue(TitleKey, listTitle);
    settings->setValue(OnlyLocalKey, hasOnlyLocal);
    settings->setValue(SongKey, songId);
    settings->setValue(LibrarySongKey, librarySongId.value_or(0));
    settings->setValue(SongTitleKey, songTitle);
    settings->setValue(SongArtistKey, songArtist);
    settings->setValue(ProgressKey, progress);
    settings->saveSoon(); // a change of song doesn't wait for the disk, nor tells of a full one
}

bool LastPlaybackLocation::readFromSettingFile() {
    const auto settings = sharedSettingsDictionary();
    const QVariant category = settings->value(CategoryKey);
    // The category tells whether anything was stored. The fields are still untouched here, so they
    // keep their values.
    if (!category.isValid())
        return false;
    keeping_ = {};
    listCategory = category.toString();
    listTitle = settings->value(TitleKey).toString();
    hasOnlyLocal = Values::boolean(settings->value(OnlyLocalKey));
    songId = static_cast<int>(Values::integer(settings->value(SongKey)));
    librarySongId.reset();
    // A missing entry leaves the row unknown, which isn't the same as a stored 0: that one says
    // that the song has no row.
    if (const QVariant stored = settings->value(LibrarySongKey); stored.isValid())
        librarySongId = static_cast<int>(Values::integer(stored));
    songTitle = settings->value(SongTitleKey).toString();
    songArtist = settings->value(SongArtistKey).toString();
    progress = static_cast<int>(Values::integer(settings->value(ProgressKey)));
    return true;
}

QString LastPlaybackLocation::onlinePlayListPath() {
    return dataFolderPath() + QStringLiteral("/Online/OnlinePlayingList");
}

void LastPlaybackLocation::saveCurrentOnlinePlayList(const OnlineRecord &record, const ListTypeNormal &list,
                                                     const ListTypeNormal *playing) {
    // The count matters because the same list may have grown: played with 50 songs and now at 100,
    // it is written again.
    if (playing && isSameList(*playing, list) &&
        playing->itemCount == list.itemCount) // it grows by its pages
        return;
    // One serial queue for all calls, so two lists reach the file in the order in which they were
    // given and the later one remains.
    static const auto writer = DispatchQueue::serial(QStringLiteral("online play list"));
    // The record is copied into the block, which may run after the caller's own is gone.
    const auto write = [record] {
        ensureDirectoryExists(dataFolderPath() + QStringLiteral("/Online"));
        return KeyedArchive::write(onlinePlayListPath(), QVariantMap{{OnlineSongsKey, record.songs},
                                                                     {OnlineInfoKey, record.info},
                                                                     {OnlineNextPageKey, record.nextPage}});
    };
    const auto written = [this, list](bool isKept) {
        // After a failed write the settings go on naming the former list, rather than one whose
        // songs weren't stored.
        if (!isKept)
            return;
        setList(list);
        saveToSettingFile();
    };
    // Has to come before the new write takes its token: an earlier write may still finish its
    // file, but no longer changes the fields.
    keeping_ = {};
    writer.async(write, {keeping_, written});
}

LastPlaybackLocation::OnlineRecord LastPlaybackLocation::readOnlinePlayList() {
    // If the archive yields no map, the record has no songs, no info and next page 0.
    const QVariantMap kept = KeyedArchive::read(onlinePlayListPath()).toMap();
    return {kept.value(OnlineSongsKey).toList(), kept.value(OnlineInfoKey),
            kept.value(OnlineNextPageKey).toInt()};
}
