#include "playback/player/AuMusicPlayer.h"

#include "foundation/settings/RaSetting.h"
#include "library/lists/ListNotification.h"
#include "platform/audio/AudioSession.h"
#include "platform/audio/SoundOutput.h"
#include "platform/core/RunLoop.h"
#include "playback/PlaybackServices.h"
#include "playback/online/AuditionFetcher.h"

using enum PlaybackStatus;
using Direction = PlaybackCollection::Direction;

AuMusicPlayer::AuMusicPlayer()
    : AuMusicPlayer(
          [](IRaMediaPlayerObserver &observer) { return CreateMediaPlayer(observer, CreateSoundOutput); }) {}

AuMusicPlayer::AuMusicPlayer(const EngineFactory &createEngine) : player_(createEngine) {
    restoreRepeatMode();
    observations_.push_back(
        Notices::PlayerNotifdEdaru.observe([this](const auto &event) { PlayerNotifdEdaru(event); }));
    observations_.push_back(
        Notices::KNotificationListNotify.observe([this](const auto &change) { listChangedNotify(change); }));
    observations_.push_back(Notices::OMMessage_GetUrlListBySongId.observe(
        [this](const auto &answer) { auditionUrlObtained(answer); }));
    observations_.push_back(Notices::SongsCollectionChanged.observe(
        [this](const auto &change) { collectedSongListChanged(change); }));
    observations_.push_back(Notices::RequireAuditionUrlFailed.observe([] { notifyBufferCompleted(); }));
    // The engine pauses what it has open; what opens only afterwards mustn't sound aloud either.
    observations_.push_back(AudioSession::sharedInstance().observeRoute([this](RouteChangeReason reason) {
        shallPause_ |= reason == RouteChangeReason::OldDeviceUnavailable;
    }));
}

AuMusicPlayer::~AuMusicPlayer() {
    player_.stop();
}

void AuMusicPlayer::restoreRepeatMode() {
    playCollection_.setRepeatMode(static_cast<RepeatMode>(RaSetting::currentSettings().repeatMode()));
}

void AuMusicPlayer::setPlayerList(const ListPtr &list, const QList<MediaItemPtr> &collection) {
    playList_ = list;
    reloading_ = {};
    playCollection_.setPlayItems(collection);
}

void AuMusicPlayer::play() {
    shouldAutoPlay_ = true;
    shallPause_ = false;
    switch (status_) {
    case Idle:
        if (hasDeclinedCellular_ && currentMediaItem()) {
            playMediaItem(MediaItemPtr(currentMediaItem()), true);
            break;
        }
        playCollection_.setCurMediaItemByDir(Direction::Next, true);
        if (const MediaItemPtr item = currentMediaItem()) {
            playMediaItem(item, false);
        } else {
            playDefaultSong();
            shouldAutoPlay_ = true; // it has only been prepared
        }
        break;
    case Playing:
    case Opening:
        pause();
        break;
    case Prepared:
    case Paused:
        player_.resume(); // a song may be paused before it has begun
        if (player_.getPlayStatus() == RaPlayStatus::Prepared) {
            playbackServices().resetAudioEffects();
            player_.start();
        }
        break;
    case Failed:
        if (const MediaItemPtr item = currentMediaItem(); item && !currentPlayedMediaPath_.isEmpty()) {
            const Milliseconds position = progress();
            forcePlay_ = true;
            open(item, currentPlayedMediaPath_);
            goOnAt(position);
            status_ = Failed; // until the engine has taken the command
        }
        break;
    case Completed:
        break;
    }
}

void AuMusicPlayer::pause() {
    shouldAutoPlay_ = true;
    shallPause_ = true;
    player_.pause();
}

void AuMusicPlayer::stop() {
    close();
    status_ = Idle;
    reloading_ = {};
    playCollection_.setPlayItems({});
}

void AuMusicPlayer::playNext() {
    shouldAutoPlay_ = true;
    shallPause_ = false;
    playNextByForce(true);
}

void AuMusicPlayer::playsynchronouslyNext() {
    playNext();
    takeSteps();
}

void AuMusicPlayer::playPrevious() {
    shouldAutoPlay_ = true;
    shallPause_ = false;
    playPreviousByForce(true);
}

bool AuMusicPlayer::seek(double seconds) {
    return seekByMillisecond(static_cast<qint64>(seconds) * 1000);
}

bool AuMusicPlayer::seekByMillisecond(qint64 milliseconds) {
    if (milliseconds * 100 >= static_cast<qint64>(duration()) * 1000 * currentBufferPercent())
        return false;
    playerProgress_ = Milliseconds(milliseconds);
    player_.setPosition(playerProgress_);
    return true;
}

double AuMusicPlayer::currentTime() {
    return std::chrono::duration<double>(progress()).count();
}

// After a download has failed the engine still plays what it has;
// once it has closed, the last position holds.
Milliseconds AuMusicPlayer::progress() {
    playerProgress_ = player_.positionOf(currentSource_).value_or(playerProgress_);
    return playerProgress_;
}

int AuMusicPlayer::duration() const {
    const MediaItemPtr &item = playingMediaItem();
    return item && item->duration() > 0 ? item->duration()
                                        : static_cast<int>(player_.duration().count() / 1000);
}

int AuMusicPlayer::currentBufferPercent() const {
    return isPlayingLocalMusic_ ? 100 : player_.BufferedPercent();
}

bool AuMusicPlayer::isBuffering() const {
    return currentSource_ != 0 && status_ != Idle && status_ != Completed && currentBufferPercent() < 100;
}

void AuMusicPlayer::setStatusSoon(PlaybackStatus status) {
    status_ = status;
    statusNotice_ = RunLoop::after({}, [this] { notifyStatusChanged(); });
}

void AuMusicPlayer::notifyStatusChanged() {
    Notices::PlayStatusChanged.postSoon({status_, currentMediaItem()});
    processSplashAudioStatusChanged();
}

void AuMusicPlayer::notifyItemChanged(const MediaItemPtr &item) {
    Notices::PlayItemChanged.postSoon(item);
    if (std::exchange(announcedItem_, item) != item)
        Notices::OtherItemPlays.postSoon(item);
}
