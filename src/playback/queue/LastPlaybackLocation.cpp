#include "playback/queue/LastPlaybackLocation.h"

#include "foundation/storage/SettingsDictionary.h"
#include "foundation/storage/StorageRoots.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/Values.h"
#include "playback/queue/SplashSound.h"

namespace {
const QString CategoryKey = QStringLiteral("ListCategoryForLastPlayback");
const QString TitleKey = QStringLiteral("ListTitleForLastPlayback");
const QString OnlyLocalKey = QStringLiteral("ListOnlyLocalForLastPlayback");
const QString SongKey = QStringLiteral("SongIdForLastPlayback");
const QString LibrarySongKey = QStringLiteral("LibrarySongIdForLastPlayback");
const QString SongTitleKey = QStringLiteral("SongTitleForLastPlayback");
const QString SongArtistKey = QStringLiteral("SongArtistForLastPlayback");
const QString ProgressKey = QStringLiteral("ProgressForLastPlayback");
const QString OnlineSongsKey = QStringLiteral("OnlineMusicLastPlayingListData");
const QString OnlineInfoKey = QStringLiteral("OnlineMusicLastPlayingListInfo");
const QString OnlineNextPageKey = QStringLiteral("OnlineMusicLastPlayingListNextPage");

int idOf(const MediaItem &song) {
    return song.isMusicFromNetwork() ? song.onlineSongId() : song.songId();
}
} // namespace

void LastPlaybackLocation::setList(const ListTypeNormal &list) {
    keeping_ = {};
    listCategory = listKindName(list.kind);
    listTitle = list.listName;
    hasOnlyLocal = list.hasOnlyLocal;
}

void LastPlaybackLocation::setSong(const MediaItem &song) {
    if (!isAt(song))
        progress = 0;
    songId = idOf(song);
    librarySongId = song.songId();
    songTitle = song.title();
    songArtist = song.artist();
}

bool LastPlaybackLocation::isAt(const MediaItem &song) const {
    if (librarySongId.value_or(0) > 0)
        return song.songId() == librarySongId;
    return idOf(song) == songId && (song.isMusicFromNetwork() || !librarySongId);
}

void LastPlaybackLocation::saveToSettingFile() const {
    if (songId < 0) // the splash's sound, or a file from outside the library
        return;
    const auto orNothing = [](const QString &text) { return text.isNull() ? QVariant() : QVariant(text); };
    const auto settings = sharedSettingsDictionary();
    settings->setValue(CategoryKey, orNothing(listCategory));
    settings->setValue(TitleKey, orNothing(listTitle));
    settings->setValue(OnlyLocalKey, hasOnlyLocal);
    settings->setValue(SongKey, songId);
    settings->setValue(LibrarySongKey, librarySongId ? QVariant(*librarySongId) : QVariant());
    settings->setValue(SongTitleKey, songTitle);
    settings->setValue(SongArtistKey, songArtist);
    settings->setValue(ProgressKey, progress);
    settings->saveSoon(); // a change of song doesn't wait for the disk, nor tells of a full one
}

bool LastPlaybackLocation::readFromSettingFile() {
    const auto settings = sharedSettingsDictionary();
    const QVariant category = settings->value(CategoryKey);
    if (!category.isValid())
        return false;
    keeping_ = {};
    listCategory = category.toString();
    listTitle = settings->value(TitleKey).toString();
    hasOnlyLocal = Values::boolean(settings->value(OnlyLocalKey));
    songId = static_cast<int>(Values::integer(settings->value(SongKey)));
    librarySongId.reset();
    if (const QVariant stored = settings->value(LibrarySongKey); stored.isValid())
        librarySongId = static_cast<int>(Values::integer(stored));
    songTitle = settings->value(SongTitleKey).toString();
    songArtist = settings->value(SongArtistKey).toString();
    if (const QVariant stored = settings->value(ProgressKey); stored.isValid())
        progress = static_cast<int>(Values::integer(stored));
    return true;
}

QString LastPlaybackLocation::onlinePlayListPath() {
    return dataFolderPath() + QStringLiteral("/Online/OnlinePlayingList");
}

void LastPlaybackLocation::saveCurrentOnlinePlayList(const OnlineRecord &record, const ListTypeNormal &list,
                                                     const ListTypeNormal *playing) {
    // All searches have one id, and a list grows by its pages.
    const bool isPlaying = playing && playing->kind == ListKind::OnlineMusic &&
                           playing->onlinemusicType == list.onlinemusicType &&
                           playing->listid == list.listid && playing->listName == list.listName &&
                           playing->itemCount == list.itemCount;
    if (isPlaying || record.songs.isEmpty() || !record.info.isValid())
        return;
    static const auto writer = DispatchQueue::serial(QStringLiteral("online play list"));
    const auto write = [record] {
        return ensureDirectoryExists(dataFolderPath() + QStringLiteral("/Online")) &&
               KeyedArchive::write(onlinePlayListPath(), QVariantMap{{OnlineSongsKey, record.songs},
                                                                     {OnlineInfoKey, record.info},
                                                                     {OnlineNextPageKey, record.nextPage}});
    };
    const auto written = [this, list](bool isKept) {
        if (!isKept)
            return;
        setList(list);
        saveToSettingFile();
    };
    keeping_ = {};
    writer.async(write, {keeping_, written});
}

LastPlaybackLocation::OnlineRecord LastPlaybackLocation::readOnlinePlayList() {
    const QVariantMap kept = KeyedArchive::read(onlinePlayListPath()).toMap();
    return {kept.value(OnlineSongsKey).toList(), kept.value(OnlineInfoKey),
            kept.value(OnlineNextPageKey).toInt()};
}
