#include "library/lists/ListManager.h"
#include "platform/core/DispatchQueue.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/LastPlaybackLocation.h"
#include "playback/queue/SongsOfList.h"

void AuMusicPlayer::playDefaultSong() {
    const QList<ListPtr> lists = ListManager::sharedListManager().mediaLists();
    if (lists.isEmpty() || lists.first()->itemCount == 0) {
        stop();
        notifyStatusChanged();
        return;
    }
    const ListPtr &all = lists.first();
    all->searchText = QStringLiteral("");
    setPlayerList(all, songsOfList(*all));
    LastPlaybackLocation::sharedLastPlaybackLocation().setListCategory(listKindName(ListKind::AllSong),
                                                                       all->listName);
    preparePlayMediaItem(playCollection_.mediaItemAtIndex(0), 0);
}

void AuMusicPlayer::listChangedNotify(const LibraryChange &change) {
    const auto &[changes, subtype, object] = change;
    if (!playList_ || playList_->kind == ListKind::OnlineMusic || playList_->kind == ListKind::UserOfflined)
        return;

    const auto &library = ListManager::sharedListManager();
    if (changes & (KListMayBeChangeSongsAdded | KListMayBeChangeSongsRemoved)) {
        if (const auto list = object.value<ListPtr>(); list && list->listid == playList_->listid)
            reloadPlaybackCollection(*playList_);
    } else if (changes & KListMayBeChangeLists && subtype == ListChangeSubtype::ListDeleted) {
        if (const ListPtr newest = library.newestListTypeNormal(*playList_);
            !newest || newest->itemCount == 0)
            playDefaultSong();
    } else if (changes & KListMayBeChangeSongInfo) {
        playCollection_.updateMediaItem(object.value<MediaItemPtr>());
    } else if (changes & KListMayBeChangeSongs) {
        if (const ListPtr newest = library.newestListTypeNormal(*playList_)) {
            newest->searchText = playList_->searchText;
            reloadPlaybackCollection(*newest);
        }
    }
}

void AuMusicPlayer::reloadPlaybackCollection(const ListTypeNormal &list) {
    const auto take = [this](QList<MediaItemPtr> items) {
        // An online song that an address has slipped in was never in the list, and so hasn't left it.
        if (const auto &song = currentMediaItem(); song && song->isMusicFromNetwork() && song->songId() == 0)
            items.append(song);
        if (items.isEmpty())
            return playDefaultSong();
        playCollection_.setPlayItems(items);
        if (!currentMediaItem())
            preparePlayMediaItem(items.first(), 0);
    };
    reloading_ = {};
    DispatchQueue::global().async(readerOfSongs(list), {reloading_, take});
}
