#include "playback/PlaybackServices.h"
#include "playback/player/AuMusicPlayer.h"

void AuMusicPlayer::playOnlineMediaItem(const MediaItemPtr &item, bool) {
    close();
    playCollection_.setCurMediaItem(item);
    const QString offline = playbackServices().offlinePath(item->onlineSongId());
    isPlayingLocalMusic_ = !offline.isEmpty();
    notifyItemChanged(item);
    open(item, isPlayingLocalMusic_ ? offline : item->url().toString(QUrl::FullyEncoded));
}
