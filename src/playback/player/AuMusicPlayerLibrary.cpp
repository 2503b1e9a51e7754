#include "library/lists/ListManager.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/Home.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/LastPlaybackLocation.h"
#include "playback/queue/SongsOfList.h"

#include <QFileInfo>

using enum PlaybackStatus;

namespace {

// A file that has gone may only be on its way to another folder, where the library finds it again.
constexpr std::chrono::seconds LongestMove(3);

// All songs, if there are any. They are the list played last from now on.
ListWithSongs takeAllSongs() {
    const ListWithSongs all = allSongs();
    if (all.songs.isEmpty())
        return {};
    LastPlaybackLocation::sharedLastPlaybackLocation().setList(*all.list);
    return all;
}

// Those that the library has, as it has them now.
QList<MediaItemPtr> knownSongs(const QList<int> &ids) {
    QList<MediaItemPtr> songs;
    for (const int id : ids)
        if (const MediaItemPtr song = ListManager::sharedListManager().mediaItemWithSongId(id))
            songs.append(song);
    return songs;
}

} // namespace

void AuMusicPlayer::playDefaultSong() {
    LastPlayed last = lastPlayedList();
    if (!last.song) {
        last = {takeAllSongs(), nullptr};
        last.song = last.songs.value(0);
    }
    if (!last.song) {
        stop();
        notifyStatusChanged();
        return;
    }
    setPlayerList(last.list, last.songs);
    preparePlayMediaItem(last.song, last.song->startPlayAtTime());
}

// Another song has stood for this one, which may have been heard all the while.
void AuMusicPlayer::takeBack(int songId) {
    const MediaItemPtr song = ListManager::sharedListManager().mediaItemWithSongId(songId);
    if (song && song->absoluteUrl().toLocalFile() == present_.start.address)
        currentMediaItem()->setSongId(songId);
    else
        playCollection_.stoodFor(songId);
}

// Its tags may have been corrected, or its file has moved. True when it has other names now.
bool AuMusicPlayer::renewCurrentSong() {
    const MediaItemPtr song = currentMediaItem();
    const MediaItemPtr newest = song && song->isLocalFile()
                                    ? ListManager::sharedListManager().mediaItemWithSongId(song->songId())
                                    : nullptr;
    if (!newest || newest->locationType() != song->locationType()) // it is streamed now, or in another folder
        return false;
    const QString former = song->identifier();
    song->renew(*newest);
    if (present_.start.isBegun)
        processWhenDurationUpdated(song); // the engine knows its length better than its tags
    return song->identifier() != former;
}

void AuMusicPlayer::listChangedNotify(const LibraryChange &change) {
    const auto &[changes, subtype, object] = change;
    if (renewCurrentSong())
        notifyItemChanged(currentMediaItem());
    if (!playList_ || playList_->kind == ListKind::OnlineMusic || playList_->kind == ListKind::UserOfflined)
        return;

    constexpr unsigned OfOneList =
        KListMayBeChangeSongsAdded | KListMayBeChangeSongsRemoved | KListMayBeChangeListCleared;
    if (changes & OfOneList) {
        if (object.value<ListPtr>()->listid == playList_->listid)
            reloadPlaybackCollection(LongestMove);
    } else if (subtype == ListChangeSubtype::ListDeleted) {
        // The list won't come back after a restart, but its song shall.
        if (!ListManager::sharedListManager().newestListTypeNormal(*playList_))
            LastPlaybackLocation::sharedLastPlaybackLocation().setList({ListKind::AllSong, 0, 0, 0});
    } else if (changes & (KListMayBeChangeSongs | KListMayBeChangeFolderDeleted)) {
        reloadPlaybackCollection(subtype == ListChangeSubtype::FilesDeleted ? Milliseconds() : LongestMove);
    }
}

void AuMusicPlayer::reloadPlaybackCollection(Milliseconds longestMove) {
    struct Reading {
        QList<MediaItemPtr> songs;
        bool isCurrentFileGone;
    };
    QList<int> ids;
    for (const MediaItemPtr &item : playCollection_.items())
        ids.append(item->songId());
    const QString file = currentMediaItem() ? currentMediaItem()->absoluteUrl().toLocalFile() : QString();
    const auto read = [songsOfList = readerOfSongs(*playList_), list = *playList_, ids, file] {
        Reading reading{songsOfList(), !file.isEmpty() && !QFileInfo::exists(file)};
        // When the list alone has gone, its songs still follow one another.
        if (!ListManager::sharedListManager().newestListTypeNormal(list))
            reading.songs = knownSongs(ids);
        return reading;
    };
    const auto readWhole = [read] { return ListManager::sharedListManager().unlessRefused(read); };
    const auto take = [this, longestMove](std::optional<Reading> whole) {
        if (!whole)
            return; // it tells when it can be read again
        Reading &reading = *whole;
        // An online song that an address has slipped in was never in the list, and so hasn't left it.
        if (const auto &song = currentMediaItem(); song && song->songId() == 0)
            reading.songs.append(song);
        takeSongsOfList(reading.songs);
        present_.givingWay.cancel(); // it may be back
        if (reading.isCurrentFileGone)
            giveWayAfter(longestMove);
    };
    reloading_ = {}; // the newest one counts
    DispatchQueue::global().async(readWhole, {reloading_, take});
}

// The present song goes on, whether or not the list still has it.
void AuMusicPlayer::takeSongsOfList(const QList<MediaItemPtr> &songs) {
    if (!songs.isEmpty()) {
        playCollection_.updatePlayItems(songs);
    } else {
        present_.isListEmpty = true;
        const auto all = allSongs();
        if (!all.songs.isEmpty())
            playList_ = all.list;
        playCollection_.updatePlayItems(all.songs);
    }
    if (currentMediaItem())
        return;
    if (lastPlayedList().song) // its disk was away at the start
        playDefaultSong();
    else // there were none
        preparePlayMediaItem(playCollection_.mediaItemAtIndex(0), 0);
}

void AuMusicPlayer::giveWayAfter(Milliseconds longestMove) {
    const bool isDiskAway = playCollection_.itemCount() == 0 && longestMove.count() > 0; // with all songs
    if (present_.status != Failed && !isDiskAway && !playCollection_.contains(*currentMediaItem()))
        present_.givingWay = RunLoop::after(longestMove, [this] {
            if (present_.isListEmpty) // nobody has asked for those of another one
                playDefaultSong();
            else if (present_.status == Idle || playCollection_.isOver())
                preparePlayMediaItem(playCollection_.mediaItemAtIndex(0), 0);
            else
                stepSoon({PlaybackCollection::Direction::Next, repeatMode() == RepeatMode::One, false});
        });
}

// The present song goes on, and may be played again, while its path leads into another folder. Of a former
// one that has been moved nothing is known, and the new one is where it lies now.
void AuMusicPlayer::stayIn(const QString &formerMusicFolder) {
    const MediaItemPtr song = currentMediaItem();
    const QString path = song ? song->absoluteUrl().toLocalFile() : QString();
    if (formerMusicFolder.isEmpty() || !path.startsWith(Home::documents() + u'/'))
        return;
    song->setLocationType(LocationType::AbsolutePath);
    song->setFilePath(formerMusicFolder + path.mid(Home::documents().size()));
}
