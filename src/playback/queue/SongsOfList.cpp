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
    case ListKind::AllSong: // without counting what all the other lists hold
        if (const auto all = library.permanentListByPermanentListType(PermanentList::AllSong)) {
            all->hasOnlyLocal = false;
            return {all};
        }
        return {};
    default:
        return library.mediaLists();
    }
}

ListWithSongs listNamed(ListKind kind, const QString &title) {
    if (kind == ListKind::OnlineMusic)
        return playbackServices().lastOnlineList();
    const QList<ListPtr> lists = listsOfKind(kind);
    const auto ofKind = std::ranges::find(lists, kind, &ListTypeNormal::kind);
    const ListPtr list = !isSystemKind(kind)     ? ListManager::mediaList(kind, title, lists)
                         : ofKind != lists.end() ? *ofKind
                                                 : nullptr;
    return {list, list ? songsOfList(*list) : QList<MediaItemPtr>()};
}

} // namespace

QList<MediaItemPtr> songsOfList(const ListTypeNormal &list) {
    return readerOfSongs(list)();
}

std::function<QList<MediaItemPtr>()> readerOfSongs(const ListTypeNormal &list) {
    const bool isFavorites =
        list.kind == ListKind::Favorite || list.listName == playbackServices().userFavoriteListName();
    const auto group = isFavorites ? GroupBy::TimeInserted : GroupBy::Title;
    const bool isAll = list.kind == ListKind::AllSong;
    const bool descends = isAll && AllSongsOrder::stored().descending;
    return [=]() -> QList<MediaItemPtr> {
        const auto &library = ListManager::sharedListManager();
        const auto data = isAll ? library.listDataOfAllSongs(list) : library.listDataOfMediaList(list, group);
        if (!data)
            return {};
        return descends ? data->descMediaCollection() : data->mediaCollection();
    };
}

LastPlayed lastPlayedList() {
    auto &location = LastPlaybackLocation::sharedLastPlaybackLocation();
    const auto kind = location.readFromSettingFile() ? listKindByName(location.listCategory) : std::nullopt;
    if (!kind)
        return {};
    LastPlayed last{listNamed(*kind, location.listTitle), nullptr};
    const auto song = std::find_if(last.songs.cbegin(), last.songs.cend(), [&](const MediaItemPtr &item) {
        return location.songId == (item->isMusicFromNetwork() ? item->onlineSongId() : item->songId());
    });
    if (song == last.songs.cend())
        return last;
    last.song = *song;
    const bool remembersTime = RaSetting::currentSettings().isRemberRecentPlayedProgress();
    last.song->setStartPlayWithSeek(true);
    last.song->setStartPlayAtTime(static_cast<float>(remembersTime ? location.progress : 0));
    return last;
}

std::optional<LastPlayed> lastPlayed() {
    LastPlayed last = lastPlayedList();
    return last.song ? std::optional(std::move(last)) : std::nullopt;
}
