#include "playback/PlaybackServices.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/LastPlaybackLocation.h"

using enum PlaybackStatus;

namespace {

// Where the record's next start begins. That holds once, whatever becomes of this start.
Milliseconds takeStartPosition(MediaItem &item) {
    const std::chrono::seconds position(static_cast<qint64>(item.startPlayAtTime()));
    item.setStartPlayAtTime(0);
    const bool isWithin = item.duration() == 0 || position.count() < item.duration();
    return isWithin ? position : Milliseconds();
}

} // namespace

void AuMusicPlayer::playMediaItem(const MediaItemPtr &item) {
    wishToHear();
    choose(item);
}

void AuMusicPlayer::preparePlayMediaItem(const MediaItemPtr &item, float seconds) {
    if (!item)
        return;
    wish_ = Wish::Wait;
    item->setStartPlayAtTime(seconds);
    choose(item);
}

void AuMusicPlayer::choose(const MediaItemPtr &item) {
    // The list begins anew here, whatever has just ended or waits in it.
    steps_.clear();
    heldUp_.reset();
    passedOver_ = {};
    playCollection_.hearAllAgain();
    start(item, {});
}

void AuMusicPlayer::turnTo(const MediaItemPtr &item, const std::optional<Step> &wayOn) {
    // Until now, its own list might have been back at the next start, as one on a disk that was away.
    if (present_.isListEmpty && playList_ && playList_->kind == ListKind::AllSong)
        LastPlaybackLocation::sharedLastPlaybackLocation().setList(*playList_);
    closeFor({.wayOn = wayOn,
              .from = item->isMusicFromNetwork() ? From::Network : From::File,
              .position = takeStartPosition(*item)});
    playCollection_.setCurMediaItem(item);
}

void AuMusicPlayer::start(const MediaItemPtr &item, const std::optional<Step> &wayOn) {
    turnTo(item, wayOn);
    if (!item->isMusicFromNetwork())
        playLocalMediaItem(item);
    else if (!playOnlineMediaItem(item))
        return;
    notifyItemChanged(item);
}

void AuMusicPlayer::playLocalMediaItem(const MediaItemPtr &item) {
    renewCurrentSong(); // a queue of files that were opened doesn't follow the library
    const QUrl url = item->absoluteUrl();
    open(item, url.isLocalFile() ? url.toLocalFile() : url.toString(QUrl::FullyEncoded));
}

// Where it stopped before, if it did.
void AuMusicPlayer::open(const MediaItemPtr &item, const QString &address) {
    const quint32 source = player_.playWithUrl(address);
    present_.start = {.source = source, .address = address, .heardUpTo = present_.position};
    if (present_.position.count() > 0)
        player_.setPosition(present_.position);
    startedItems_[source] = item;
    present_.status = Opening;
    if (item->isMusicFromNetwork() && playList_)
        statistics_.opens(source, {.listTitle = playList_->listName,
                                   .songId = item->onlineSongId(),
                                   .url = item->url().toString(QUrl::FullyEncoded),
                                   .isForced = isAskedFor(),
                                   .isBuffered = isPlayingLocalMusic()});
}

// Once more, where it stopped.
void AuMusicPlayer::openInPlace(const MediaItemPtr &item) {
    present_.position = progress();
    player_.stop();
    present_.start = {};
    if (item->isMusicFromNetwork())
        present_.from = From::Network; // unless it still has its copy
    if (isPlayingLocalMusic())
        playLocalMediaItem(item);
    else
        playOnlineMediaItem(item);
}

void AuMusicPlayer::begin() {
    playbackServices().resetAudioEffects();
    present_.start.isBegun = true;
    if (!maySound())
        player_.pause(); // it begins so
    player_.start();
}

void AuMusicPlayer::closeFor(Present next) {
    player_.stop();
    present_ = std::move(next);
}

bool AuMusicPlayer::isOpen() const {
    return player_.positionOf(present_.start.source).has_value();
}
