/*
 * Starts songs from a list on the screen and keeps the player's queue in step with it. A queue
 * belongs to a list if the description kept by the player matches it; endSearch and followSort
 * leave any other queue alone, while play replaces it.
 */
#include "library-screens/songs/ListPlayback.h"

#include "library-screens/ListKinds.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/LastPlaybackLocation.h"
#include "playback/queue/SongsOfList.h"

namespace ListPlayback {
namespace {

int songIdOf(const MediaItemPtr &song) {
    return song->songId();
}

// An equal queue stays, and with it the shuffle's memory of what has been played.
void setPlayingList(const ListTypeNormal &list, const QList<MediaItemPtr> &songs) {
    auto &player = AuMusicPlayer::sharedMusicPlayer();
    // isQueueFrom comes first because it also makes sure that playList() isn't null. Songs are
    // compared by id and in order, so the same songs sorted anew make a new queue.
    if (!isQueueFrom(list) || player.playList()->searchText != list.searchText ||
        !std::ranges::equal(player.playCollection().items(), songs, {}, songIdOf, songIdOf))
        player.setPlayerList(std::make_shared<ListTypeNormal>(list), songs);
}

} // namespace

bool isQueueFrom(const ListTypeNormal &list) {
    const auto &playing = AuMusicPlayer::sharedMusicPlayer().playList();
    return playing && ListKinds::areSame(*playing, list);
}

std::optional<int> playingSongId(const ListTypeNormal &list) {
    const auto &current = AuMusicPlayer::sharedMusicPlayer().currentMediaItem();
    return current && isQueueFrom(list) ? std::optional(current->songId()) : std::nullopt;
}

void play(const MediaItemPtr &song, const ListTypeNormal &list, const QList<MediaItemPtr> &shown) {
    auto &player = AuMusicPlayer::sharedMusicPlayer();
    LastPlaybackLocation::sharedLastPlaybackLocation().setList(list);
    const auto status = player.playbackStatus();
    // An idle or completed player has nothing to pause or resume, so a tap on the same song starts
    // it afresh below.
    const bool isOpen = status != PlaybackStatus::Idle && status != PlaybackStatus::Completed;
    if (isOpen && playingSongId(list) == song->songId())
        return player.play(); // which pauses too
    setPlayingList(list, shown);
    player.playMediaItem(song);
}

void endSearch(const ListTypeNormal &list, const QList<MediaItemPtr> &all) {
    // A queue without search text was not made from a search and stays as it is.
    if (isQueueFrom(list) && !AuMusicPlayer::sharedMusicPlayer().playList()->searchText.isEmpty())
        setPlayingList(list, all);
}

void followSort(const ListTypeNormal &list) {
    if (isQueueFrom(list)) {
        // This is the queue's own description, search text included, so a queue of found songs
        // doesn't grow into the whole list.
        const ListTypeNormal queue = *AuMusicPlayer::sharedMusicPlayer().playList();
        setPlayingList(queue, songsOfList(queue));
    }
}

} // namespace ListPlayback
