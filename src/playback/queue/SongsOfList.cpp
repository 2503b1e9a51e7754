/*
 * Makes readers for the songs of a library list, and restores the list and song at which playback
 * last stood. readerOfSongs wraps readerOfList and puts the songs in order; songsOfList runs such
 * a reader at once. On restoring, the stored location gives a kind and a title, these give a list,
 * and the remembered song is looked for among its songs. An empty result is replaced by all songs
 * before that search.
 */
#include "playback/queue/SongsOfList.h"

#include "foundation/settings/RaSetting.h"
#include "library/lists/AllSongsOrder.h"
#include "library/lists/ListManager.h"
#include "playback/PlaybackServices.h"
#include "playback/queue/LastPlaybackLocation.h"

#include <algorithm>

namespace {

QList<ListPtr> listsOfKind(ListKind kind) {
    const auto &library = ListManager::sharedListManager();
    switch (kind) {
    case ListKind::Artist:
        return ListUtily::allArtistCollections();
    case ListKind::Album:
        return ListUtily::allAlbumCollections();
    case ListKind::Folder:
        return ListUtily::allFolderCollections();
    default:
        return library.mediaLists();
    }
}

ListPtr listNamed(ListKind kind, const QString &title) {
    const QList<ListPtr> lists = listsOfKind(kind);
    if (!isSystemKind(kind))
        return ListManager::mediaList(kind, title, lists);
    // A system kind is found by its kind alone; the title isn't compared.
    const auto ofKind = std::ranges::find(lists, kind, &ListTypeNormal::kind);
    return ofKind != lists.end() ? *ofKind : nullptr;
}

ListWithSongs withSongs(const ListPtr &list) {
    return {list, list ? songsOfList(*list) : QList<MediaItemPtr>()};
}

// The song without its list. Of one that the library doesn't have, the service will tell the rest.
MediaItemPtr songAt(const LastPlaybackLocation &location) {
    if (!location.librarySongId)
        return nullptr;
    const auto known = ListManager::sharedListManager().mediaItemShownAs(*location.librarySongId);
    // Null is returned too for a song that had a file, so that only one without a file is rebuilt
    // from the stored texts.
    if (known || location.hadFile())
        return known;
    const auto song = std::make_shared<MediaItem>();
    song->setItemWithId(0, LocationType::Online, location.songTitle, location.songArtist, {});
    // The service's id goes here while the song's own id stays 0, by which lastPlayedList knows
    // that it may add the song to the list.
    song->setPersistentID(location.songId);
    return song;
}

// Without songs when the list has gone.
ListWithSongs listAt(const LastPlaybackLocation &location) {
    // A category name that can't be read counts as all songs.
    const auto kind = listKindByName(location.listCategory).value_or(ListKind::AllSong);
    if (kind == ListKind::OnlineMusic)
        return playbackServices().lastOnlineList();
    if (kind == ListKind::AudioEffect) { // holds the song that was chosen for its effect
        const auto song = songAt(location);
        return song ? ListWithSongs{listOfEffectSong(), {song}} : ListWithSongs();
    }
    const ListPtr list = listNamed(kind, location.listTitle);
    // Set before the songs are read, because the reader works on a copy of the list. The mark is
    // only switched on here, never off.
    if (list)
        list->hasOnlyLocal |= location.hasOnlyLocal;
    return withSongs(list);
}

} // namespace

// All searches have one id.
bool isSameList(const ListTypeNormal &one, const ListTypeNormal &other) {
    const auto facts = [](const ListTypeNormal &list) {
        return std::tie(list.kind, list.listid, list.onlinemusicType, list.listName);
    };
    return facts(one) == facts(other);
}

std::function<ListDataPtr()> readerOfList(const ListTypeNormal &list) {
    const auto group = isListOfFavorites(list) ? GroupBy::TimeInserted : GroupBy::Title;
    // Holds the list and its grouping by value, so that it can outlive the caller's list and run
    // on another thread.
    return [=] {
        const auto &library = ListManager::sharedListManager();
        return list.kind == ListKind::AllSong ? library.listDataOfAllSongs(list)
                                              : library.listDataOfMediaList(list, group);
    };
}

std::function<QList<MediaItemPtr>()> readerOfSongs(const ListTypeNormal &list) {
    // Read now and not in the returned function: the direction is fixed when the reader is made,
    // whatever the setting becomes before it runs.
    const bool descends = list.kind == ListKind::AllSong && AllSongsOrder::stored().descending;
    return [descends, read = readerOfList(list)]() -> QList<MediaItemPtr> {
        const ListDataPtr data = read();
        if (!data)
            return {};
        return descends ? data->descMediaCollection() : data->mediaCollection();
    };
}

QList<MediaItemPtr> songsOfList(const ListTypeNormal &list) {
    return readerOfSongs(list)();
}

ListWithSongs allSongs() {
    return withSongs(
        ListManager::sharedListManager().permanentListByPermanentListType(PermanentList::AllSong));
}

ListPtr listOfEffectSong() {
    return std::make_shared<ListTypeNormal>(-1, QStringLiteral("audio_effect"), 1, -1, ListKind::AudioEffect);
}

LastPlayed lastPlayedList() {
    auto &location = LastPlaybackLocation::sharedLastPlaybackLocation();
    if (!location.readFromSettingFile())
        return {};
    LastPlayed last{listAt(location), nullptr};
    if (last.songs.isEmpty())
        last = {allSongs(), nullptr};
    const auto song =
        std::ranges::find_if(last.songs, [&](const MediaItemPtr &item) { return location.isAt(*item); });
    last.song = song != last.songs.cend() ? *song : songAt(location);
    if (!last.song)
        return last;
    // Only a song with id 0 is added. One that the library knows but the list no longer holds is
    // returned as the song without being put back.
    if (last.song->songId() == 0 && !last.songs.contains(last.song))
        last.songs.append(last.song);
    const bool remembersTime = RaSetting::currentSettings().isRemberRecentPlayedProgress();
    // Written in both cases, so that a start time left on the song is replaced by 0 when times
    // aren't remembered.
    last.song->setStartPlayAtTime(static_cast<float>(remembersTime ? location.progress : 0));
    return last;
}
