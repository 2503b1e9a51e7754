#include "foundation/storage/SettingsDictionary.h"
#include "library/lists/ListManager.h"
#include "platform/core/Values.h"
#include "playback/PlaybackServices.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/LastPlaybackLocation.h"

namespace {

QList<MediaItemPtr> songsOf(const ListTypeNormal &list) {
    const auto &library = ListManager::sharedListManager();
    if (list.kind == ListKind::AllSong) {
        const ListDataPtr data = library.listDataOfAllSongs(list);
        const bool descending =
            Values::boolean(sharedSettingsDictionary()->value(QStringLiteral("SortAscDesc")));
        return !data        ? QList<MediaItemPtr>()
               : descending ? data->descMediaCollection()
                            : data->mediaCollection();
    }
    const bool isFavorites =
        list.kind == ListKind::Favorite || list.listName == playbackServices().userFavoriteListName();
    const ListDataPtr data =
        library.listDataOfMediaList(list, isFavorites ? GroupBy::TimeInserted : GroupBy::Title);
    return data ? data->mediaCollection() : QList<MediaItemPtr>();
}

} // namespace

void AuMusicPlayer::playDefaultSong() {
    const QList<ListPtr> lists = ListManager::sharedListManager().mediaLists();
    if (lists.isEmpty() || lists.first()->itemCount == 0) {
        stop();
        notifyStatusChanged();
        return;
    }
    const ListPtr &all = lists.first();
    all->searchText = QStringLiteral("");
    setPlayerList(all, songsOf(*all));
    LastPlaybackLocation::sharedLastPlaybackLocation().setListCategory(listKindName(ListKind::AllSong),
                                                                       all->listName);
    preparePlayMediaItem(playCollection_.mediaItemAtIndex(0), 0);
}

void AuMusicPlayer::listChangedNotify(const Notification &notification) {
    const auto changes = notification.userInfo.value(KListUserInfoKeyMayBeChange).toUInt();
    const auto subtype =
        ListChangeSubtype(notification.userInfo.value(KListUserInfoKeyMayBeChangeSubtype).toInt());
    const QVariant object = notification.userInfo.value(KListUserInfoKeyWhatMayBeChangeRelateObject);
    if (!playList_ || playList_->kind == ListKind::OnlineMusic || playList_->kind == ListKind::UserOfflined)
        return;

    const auto &library = ListManager::sharedListManager();
    if (changes & (KListMayBeChangeSongsAdded | KListMayBeChangeSongsRemoved)) {
        if (const auto list = object.value<ListPtr>(); list && list->listid == playList_->listid)
            reloadPlaybackCollection(playList_);
    } else if (changes & KListMayBeChangeLists && subtype == ListChangeSubtype::ListDeleted) {
        if (const ListPtr newest = library.newestListTypeNormal(*playList_);
            !newest || newest->itemCount == 0)
            playDefaultSong();
    } else if (changes & KListMayBeChangeSongInfo) {
        playCollection_.updateMediaItem(object.value<MediaItemPtr>());
    } else if (changes & KListMayBeChangeSongs) {
        if (const ListPtr newest = library.newestListTypeNormal(*playList_)) {
            newest->searchText = playList_->searchText;
            reloadPlaybackCollection(newest);
        }
    }
}

void AuMusicPlayer::reloadPlaybackCollection(const ListPtr &list) {
    const QList<MediaItemPtr> items = songsOf(*list);
    if (items.isEmpty()) {
        playDefaultSong();
        return;
    }
    playCollection_.setPlayItems(items);
    if (!currentMediaItem())
        preparePlayMediaItem(items.first(), 0);
}
