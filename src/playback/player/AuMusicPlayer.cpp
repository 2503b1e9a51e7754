/*
 * Plays, pauses and seeks the current song by keeping the user's wish apart from what the device
 * allows and how far the engine has got. Buttons, interruptions and calls change wish_ or a flag,
 * and obey() then brings the engine into line. What belongs to the current song is in present_;
 * noteWhatWasHeard() renews its right to further attempts as it is heard. Steps to other songs are
 * usually queued, and the screens learn of changes by notices that are posted later.
 */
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
        // The current song is added because it may have left the queue. The list is a copy, so the
        // queue itself doesn't grow.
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
    // Read from the back, so that a chain leads to its last number: with 1 to 2 followed by 2 to
    // 3, the second pair stores 3 for 2, and then 1 finds that 3.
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
    // Compared before playList_ is replaced. The same list only updates the queue, while another
    // one, or none, sets it anew.
    const bool isNewest = list && playList_ && isSameList(*list, *playList_);
    playList_ = list;
    reloading_ = {}; // those of the former one
    isNewest ? playCollection_.updatePlayItems(collection) : playCollection_.setPlayItems(collection);
    if (const auto waiting = std::exchange(present_.stepToCome, {}))
        stepSoon(waiting->step);
}

void AuMusicPlayer::followAudioSession() {
    auto &session = AudioSession::sharedInstance();
    // Interruption and call have a flag each, so the end of one doesn't bring the music back
    // during the other.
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
    // Prepared without a start number: the engine hasn't been told of the song, so there is
    // nothing to resume and it must be chosen again.
    const bool isHeldBack = present_.status == Prepared && present_.start.source == 0;
    if (item && (isHeldBack || present_.status == Failed)) {
        item->setStartPlayAtTime(static_cast<float>(currentTime()));
        choose(item);
    } else if (present_.status == Idle && playCollection_.itemCount() > 0) {
        take({Direction::Next, true, true});
    } else if (present_.status == Idle) {
        playDefaultSong();
        wishToHear(); // it has only been prepared
    } else if (present_.stepToCome) {
        take(Step(present_.stepToCome->step)); // asks at once
    } else {
        obey();
    }
}

void AuMusicPlayer::pause() {
    wish_ = Wish::Pause;
    obey();
}

// Also true while a song is still being opened, so that a second press of the play button takes
// the wish back.
bool AuMusicPlayer::isPlaying() const {
    return maySound() && present_.status != Idle && present_.status != Failed;
}

// A new word from the user starts the limits over: the time of silence, the count of songs passed
// over and the retries of this song.
void AuMusicPlayer::wishToHear() {
    wish_ = Wish::Play;
    silentSince_.reset();
    passedOver_.count = 0;
    present_.isReadAgain = present_.isOpenedAnew = false;
}

bool AuMusicPlayer::maySound() const {
    return wish_ == Wish::Play && !isInterrupted_ && !isInCall_;
}

// Makes the engine do what the user and the device want of the present song. One that is still being opened
// hears of it when it begins.
void AuMusicPlayer::obey() {
    // Resume and pause need a start that the engine already plays. Before that, a prepared song
    // goes on to begin() for a wish to pause as well; only Wait holds it.
    if (present_.start.isBegun)
        maySound() ? player_.resume() : player_.pause();
    else if (present_.status == Prepared && wish_ != Wish::Wait)
        begin();
    if (present_.status == Opening)
        setStatusSoon(present_.status); // for the play buttons: the engine has nothing to tell yet
    if (!maySound())
        silentSince_.reset(); // nobody listens
    else if (present_.start.waiting.isActive())
        tryAgain(); // at once
}

// The empty Present is Idle and the queue has no songs, so the next play() falls back to the
// default song.
void AuMusicPlayer::stop() {
    closeFor({});
    wish_ = Wish::Wait;
    heldUp_.reset();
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
    stepSoon({Direction::Previous, true, true});
}

bool AuMusicPlayer::seek(double seconds) {
    // The fraction is cut off: 12.9 becomes 12000 milliseconds.
    return seekByMillisecond(static_cast<qint64>(seconds) * 1000);
}

bool AuMusicPlayer::seekByMillisecond(qint64 milliseconds) {
    const bool isOver = present_.status == Idle;
    const int percent = isOver ? 100 : currentBufferPercent();
    // Both sides are scaled by 100 to stay in whole numbers. With 200 seconds and 50 percent
    // loaded, 99999 milliseconds passes and 100000 is refused. While the length is unknown, and so
    // 0, any position from 0 on is refused.
    if (milliseconds * 100 >= static_cast<qint64>(duration()) * 1000 * percent)
        return false;
    if (isOver) {
        preparePlayMediaItem(MediaItemPtr(currentMediaItem()), static_cast<float>(milliseconds) / 1000);
        return true;
    }
    present_.position = Milliseconds(milliseconds);
    player_.setPosition(present_.position);
    return true;
}

// A song that was heard is as good as another that has ended: the list goes on after it.
void AuMusicPlayer::noteWhatWasHeard() {
    // The distance counts both ways, so a move back is noted too. From 10.0 seconds, 10.4 changes
    // nothing and 11.0 does. Because this renews the retries and forgets the songs passed over,
    // those limits only add up while nothing is heard.
    if (!present_.start.isBegun || std::chrono::abs(progress() - present_.start.heardUpTo) < 1s)
        return;
    present_.start.heardUpTo = progress();
    present_.wayOn = Step{Direction::Next, false, false};
    present_.isReadAgain = present_.isOpenedAnew = false;
    passedOver_ = {};
    endSilence();
}

double AuMusicPlayer::currentTime() {
    return std::chrono::duration<double>(progress()).count();
}

// The engine doesn't stand where the song begins before it has opened it. Once it has closed, the last
// position holds.
Milliseconds AuMusicPlayer::progress() {
    if (present_.status != Opening)
        present_.position = player_.positionOf(present_.start.source).value_or(present_.position);
    return present_.position;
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
    return present_.start.source != 0 || present_.start.awaitedSongId || present_.stepToCome;
}

bool AuMusicPlayer::isBuffering() const {
    return isOpen() && currentBufferPercent() < 100;
}

void AuMusicPlayer::setStatusSoon(PlaybackStatus status) {
    // The status holds at once, but its notice reads it only when the run loop gets there. Failed
    // followed by Opening in the same pass is thus told as Opening.
    present_.status = status;
    statusNotice_ = RunLoop::after({}, [this] { notifyStatusChanged(); });
}

void AuMusicPlayer::notifyStatusChanged() {
    Notices::PlayStatusChanged.postSoon({present_.status, currentMediaItem()});
    // Clears announcedItem_, so that the same song counts as another one when it comes back.
    if (!currentMediaItem())
        notifyIfOther(nullptr);
    processSplashAudioStatusChanged();
}

void AuMusicPlayer::notifyItemChanged(const MediaItemPtr &item) {
    Notices::PlayItemChanged.postSoon(item);
    notifyIfOther(item);
}

void AuMusicPlayer::notifyIfOther(const MediaItemPtr &item) {
    // The exchange stores the new song and gives back the former one, so a song that is opened
    // again isn't announced as another.
    if (std::exchange(announcedItem_, item) != item)
        Notices::OtherItemPlays.postSoon(item);
}
