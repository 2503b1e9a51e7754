#include "playback/player/AuMusicPlayer.h"

#include "foundation/network/GeneralParameter.h"
#include "foundation/settings/RaSetting.h"
#include "library/lists/ListNotification.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "platform/audio/AudioSession.h"
#include "platform/audio/SoundOutput.h"
#include "platform/core/RunLoop.h"
#include "playback/PlaybackServices.h"
#include "playback/online/AuditionFetcher.h"

#include <QHash>

using namespace std::chrono_literals;
using enum PlaybackStatus;
using Direction = PlaybackCollection::Direction;

AuMusicPlayer::AuMusicPlayer()
    : AuMusicPlayer(
          [](IRaMediaPlayerObserver &observer) { return CreateMediaPlayer(observer, CreateSoundOutput); }) {}

AuMusicPlayer::AuMusicPlayer(const EngineFactory &createEngine) : player_(createEngine) {
    setRepeatMode(static_cast<RepeatMode>(RaSetting::currentSettings().repeatMode()));
    observations_.push_back(
        Notices::PlayerNotifdEdaru.observe([this](const auto &event) { PlayerNotifdEdaru(event); }));
    observations_.push_back(
        Notices::KNotificationListNotify.observe([this](const auto &change) { listChangedNotify(change); }));
    observations_.push_back(Notices::SongsHaveNewIds.observe([this](const auto &newIds) {
        renumber(QList<MediaItemPtr>(playCollection_.items()) << currentMediaItem(), newIds);
    }));
    observations_.push_back(
        Notices::MusicFolderChanged.observe([this](const QString &former) { stayIn(former); }));
    observations_.push_back(Notices::SongsAreBack.observe([this](const auto &songs) {
        for (const auto &[standIn, song] : songs)
            if (currentMediaItem() && currentMediaItem()->songId() == standIn)
                takeBack(song);
    }));
    observations_.push_back(Notices::OMMessage_GetUrlListBySongId.observe(
        [this](const auto &answer) { auditionUrlObtained(answer); }));
    observations_.push_back(
        Notices::RequireAuditionUrlFailed.observe([] { Notices::AuditionBufferCompleted.postSoon(); }));
    observations_.push_back(Notices::NetChanged.observe([this] { obey(); }));
    followAudioSession();
}

void AuMusicPlayer::renumber(const QList<MediaItemPtr> &songs, const QList<std::pair<int, int>> &newIds) {
    QHash<int, int> ids;
    for (auto entry = newIds.crbegin(); entry != newIds.crend(); ++entry) // one may lead to the next
        ids[entry->first] = ids.value(entry->second, entry->second);
    for (const auto &song : songs)
        if (song)
            song->setSongId(ids.value(song->songId(), song->songId()));
}

AuMusicPlayer::~AuMusicPlayer() {
    player_.stop();
}

void AuMusicPlayer::setPlayerList(const ListPtr &list, const QList<MediaItemPtr> &collection) {
    const bool isNewest = list && playList_ && isSameList(*list, *playList_);
    playList_ = list;
    reloading_ = {};
    isNewest ? playCollection_.updatePlayItems(collection) : playCollection_.setPlayItems(collection);
    patience_.cancel();
    if (const auto waiting = std::exchange(stepToCome_, {}))
        step(*waiting);
}

void AuMusicPlayer::followAudioSession() {
    auto &session = AudioSession::sharedInstance();
    observations_.push_back(session.observeInterruptions([this](AudioInterruption interruption) {
        isInterrupted_ = interruption.begins;
        obey();
    }));
    observations_.push_back(session.observeCalls([this](CallState state) {
        isInCall_ = state != CallState::Disconnected;
        obey();
        Notices::NewCallingNotification.postSoon(isInCall_);
    }));
    observations_.push_back(session.observeRoute([this](RouteChangeReason reason) {
        if (reason == RouteChangeReason::OldDeviceUnavailable)
            pause(); // nothing may sound aloud by itself now, not even when an interruption ends
    }));
}

void AuMusicPlayer::play() {
    if (isPlaying())
        return pause();
    isInterrupted_ = false; // the user knows better, but for a call
    wishToHear();
    const MediaItemPtr item = currentMediaItem();
    const bool isHeldBack = status_ == Prepared && currentSource_ == 0;
    if (item && (isHeldBack || status_ == Failed || hasDeclinedCellular_)) {
        item->setStartPlayAtTime(static_cast<float>(currentTime()));
        choose(item);
    } else if (status_ == Idle && playCollection_.itemCount() > 0) {
        take({Direction::Next, true, true});
    } else if (status_ == Idle) {
        playDefaultSong();
        wishToHear(); // it has only been prepared
    } else if (stepToCome_) {
        take(Step(*stepToCome_)); // asks at once
    } else {
        obey();
    }
}

void AuMusicPlayer::pause() {
    wish_ = Wish::Pause;
    obey();
}

bool AuMusicPlayer::isPlaying() const {
    return maySound() && status_ != Idle && status_ != Failed;
}

void AuMusicPlayer::wishToHear() {
    wish_ = Wish::Play;
    silentSince_.reset();
    forgetFailures();
}

bool AuMusicPlayer::maySound() const {
    return wish_ == Wish::Play && !isInterrupted_ && !isInCall_;
}

// Makes the engine do what the user and the device want of the present song. One that is still being opened
// hears of it when it begins.
void AuMusicPlayer::obey() {
    if (isBegun_)
        maySound() ? player_.resume() : player_.pause();
    else if (status_ == Prepared && wish_ != Wish::Wait)
        begin();
    if (status_ == Opening)
        setStatusSoon(status_); // for the play buttons: the engine has nothing to tell yet
    if (!maySound())
        silentSince_.reset(); // nobody listens
    else if (waiting_.isActive())
        tryAgain(); // at once
}

void AuMusicPlayer::stop() {
    close();
    status_ = Idle;
    wish_ = Wish::Wait;
    steps_.clear();
    reloading_ = {};
    playCollection_.setPlayItems({});
}

void AuMusicPlayer::playNext() {
    wishToHear();
    playNextByForce(true);
}

void AuMusicPlayer::playsynchronouslyNext() {
    playNext();
    takeSteps();
}

void AuMusicPlayer::playPrevious() {
    wishToHear();
    step({Direction::Previous, true, true});
}

bool AuMusicPlayer::seek(double seconds) {
    return seekByMillisecond(static_cast<qint64>(seconds) * 1000);
}

bool AuMusicPlayer::seekByMillisecond(qint64 milliseconds) {
    const bool isOver = status_ == Idle;
    const int percent = isOver ? 100 : currentBufferPercent();
    if (milliseconds * 100 >= static_cast<qint64>(duration()) * 1000 * percent)
        return false;
    if (isOver) {
        preparePlayMediaItem(MediaItemPtr(currentMediaItem()), static_cast<float>(milliseconds) / 1000);
        return true;
    }
    playerProgress_ = Milliseconds(milliseconds);
    player_.setPosition(playerProgress_);
    return true;
}

// A song that was heard is as good as another that has ended: the list goes on after it.
void AuMusicPlayer::noteWhatWasHeard() {
    if (!isBegun_ || std::chrono::abs(progress() - heardUpTo_) < 1s)
        return;
    heardUpTo_ = progress();
    cameWith_ = Step{Direction::Next, false, false};
    forgetFailures();
    endSilence();
}

double AuMusicPlayer::currentTime() {
    return std::chrono::duration<double>(progress()).count();
}

// The engine doesn't stand where the song begins before it has opened it. Once it has closed, the last
// position holds.
Milliseconds AuMusicPlayer::progress() {
    if (status_ != Opening)
        playerProgress_ = player_.positionOf(currentSource_).value_or(playerProgress_);
    return playerProgress_;
}

int AuMusicPlayer::duration() const {
    const MediaItemPtr &item = currentMediaItem();
    return item && item->duration() > 0 ? item->duration()
                                        : static_cast<int>(player_.duration().count() / 1000);
}

int AuMusicPlayer::currentBufferPercent() const {
    return isPlayingLocalMusic() ? 100 : player_.BufferedPercent();
}

bool AuMusicPlayer::isLoading() const {
    return currentSource_ != 0 || awaitedSongId_ || stepToCome_;
}

bool AuMusicPlayer::isBuffering() const {
    return player_.positionOf(currentSource_) && currentBufferPercent() < 100;
}

void AuMusicPlayer::setStatusSoon(PlaybackStatus status) {
    status_ = status;
    statusNotice_ = RunLoop::after({}, [this] { notifyStatusChanged(); });
}

void AuMusicPlayer::notifyStatusChanged() {
    Notices::PlayStatusChanged.postSoon({status_, currentMediaItem()});
    if (!currentMediaItem())
        notifyIfOther(nullptr);
    processSplashAudioStatusChanged();
}

void AuMusicPlayer::notifyItemChanged(const MediaItemPtr &item) {
    Notices::PlayItemChanged.postSoon(item);
    notifyIfOther(item);
}

void AuMusicPlayer::notifyIfOther(const MediaItemPtr &item) {
    if (std::exchange(announcedItem_, item) != item)
        Notices::OtherItemPlays.postSoon(item);
}
