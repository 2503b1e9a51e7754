#include "foundation/text/Dates.h"
#include "foundation/text/Text.h"
#include "platform/core/Bundle.h"
#include "platform/core/RunLoop.h"
#include "playback/PlaybackServices.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/LastPlaybackLocation.h"
#include "playback/queue/SplashSound.h"

using enum PlaybackStatus;
using Direction = PlaybackCollection::Direction;

void AuMusicPlayer::playMediaItem(const MediaItemPtr &item) {
    if (!item)
        return;
    shouldAutoPlay_ = true;
    shallPause_ = false;
    steps_.clear(); // the song that has just ended takes the queue no further than this
    playMediaItem(item, true);
}

void AuMusicPlayer::preparePlayMediaItem(const MediaItemPtr &item, float seconds) {
    if (!item)
        return;
    shouldAutoPlay_ = false;
    shallPause_ = false;
    steps_.clear();
    item->setStartPlayWithSeek(true);
    item->setStartPlayAtTime(seconds);
    playMediaItem(item, false);
}

void AuMusicPlayer::playMediaItem(const MediaItemPtr &item, bool force) {
    forcePlay_ = force;
    if (item->isMusicFromNetwork())
        playOnlineMediaItem(item);
    else
        playLocalMediaItem(item);
}

void AuMusicPlayer::playLocalMediaItem(const MediaItemPtr &item) {
    isPlayingLocalMusic_ = true;
    close();
    playCollection_.setCurMediaItem(item);
    const QUrl url = item->absoluteUrl();
    open(item, url.isLocalFile() ? url.toLocalFile() : url.toString(QUrl::FullyEncoded));
    notifyItemChanged(item);
}

void AuMusicPlayer::open(const MediaItemPtr &item, const QString &address) {
    currentPlayedMediaPath_ = address;
    playerProgress_ = {};
    currentSource_ = player_.playWithUrl(address);
    startedItems_.insert(currentSource_, item);
    status_ = Opening;
    if (item->isMusicFromNetwork() && playList_ && !playList_->listName.isEmpty())
        statistics_.opens(currentSource_,
                          {.listTitle = playList_->listName,
                           .songId = item->onlineSongId(),
                           .url = item->url().toString(QUrl::FullyEncoded),
                           .isForced = forcePlay_,
                           .isBuffered = isPlayingLocalMusic_,
                           .time = static_cast<double>(millisecondsSince2001(RunLoop::date())) / 1000});
    if (shallPause_)
        player_.pause();
}

void AuMusicPlayer::close() {
    player_.stop();
    currentSource_ = 0;
    playerProgress_ = {};
    hasDeclinedCellular_ = false;
}

void AuMusicPlayer::goOnAt(Milliseconds position) {
    playerProgress_ = position;
    if (position.count() > 0 && currentSource_ != 0)
        player_.setPosition(position);
}

void AuMusicPlayer::step(Direction direction, bool force) {
    // What the user asks for is all carried out. Going on by itself is one step, whatever the reasons, and
    // none when the user goes on anyway.
    if (!force && !steps_.empty())
        return;
    std::erase_if(steps_, [](const Step &other) { return !other.force; });
    steps_.push_back({direction, force});
    if (!stepping_.isActive())
        stepping_ = RunLoop::after({}, [this] { takeSteps(); });
}

void AuMusicPlayer::takeSteps() {
    for (const Step &step : std::exchange(steps_, {}))
        take(step);
}

void AuMusicPlayer::take(const Step &step) {
    playCollection_.setCurMediaItemByDir(step.direction, step.force);
    const MediaItemPtr item = currentMediaItem();
    if (!item || item->songId() == SplashSoundId) {
        status_ = Idle;
        close();
        showLyricOutside(false); // an engine that has closed by itself reports no stop
        if (item)
            notifyStatusChanged();
        return;
    }
    playMediaItem(item, step.force);
    if (step.direction == Direction::Next && !step.force && repeatMode() != RepeatMode::One)
        playbackServices().whenAppInBackgroundShowPlayingMusic(
            Bundle::text(QStringLiteral("Change Song To")) +
            QStringLiteral("《%1》").arg(connectString(item->title(), item->artist())));
}

void AuMusicPlayer::processSplashAudioStatusChanged() {

    const bool isOver = isSplashSound(playingMediaItem())
                            ? status_ == Idle || status_ == Paused || status_ == Completed
                            : status_ == Idle && isSplashSound(playCollection_.mediaItemAtIndex(0));
    if (!isOver)
        return;
    restoreRepeatMode();
    if (LastPlaybackLocation::sharedLastPlaybackLocation().readFromSettingFile()) {
        playbackServices().gotoSongsListPlayedRecently();
    } else {
        playCollection_.removeObjectWithSongId(SplashSoundId);
        playCollection_.setCurMediaItem(nullptr);
    }
}
