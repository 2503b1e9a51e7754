#include "engine/http/CRaHttpClient.h"
#include "foundation/FoundationServices.h"
#include "foundation/text/Text.h"
#include "platform/core/Bundle.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/RunLoop.h"
#include "playback/PlaybackServices.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/player/FailureReason.h"
#include "playback/queue/SplashSound.h"

#include <algorithm>

using enum PlaybackStatus;
using Direction = PlaybackCollection::Direction;

// When a song has ended, the list takes a step (stepSoon) to the next one (go). One that can't be played is
// given up (giveUp): if it was chosen itself it stays, with the reason, and else the list passes it over
// (passOver). When nothing follows that can be heard, the list stands still (standStill).

void AuMusicPlayer::stepSoon(const Step &step) {
    // What the user asks for is all carried out. Going on by itself is one step, whatever the reasons, and
    // none when the user goes on anyway.
    if (!step.isAsked && !steps_.empty())
        return;
    std::erase_if(steps_, [](const Step &other) { return !other.isAsked; });
    steps_.push_back(step);
    stepping_ = RunLoop::after({}, [this] { takeSteps(); });
}

void AuMusicPlayer::takeSteps() {
    for (const Step &step : std::exchange(steps_, {}))
        take(step);
}

void AuMusicPlayer::take(const Step &step) {
    noteWhatWasHeard();
    if (heldUp_ && playCollection_.contains(*heldUp_->song)) {
        playCollection_.hearEarly();
        const auto other = heldUp_->isServiceThere ? nullptr : songToHearMeanwhile();
        return other && other != heldUp_->song ? hearMeanwhile(other) : goBack(step);
    }
    heldUp_.reset(); // it has left the list
    if (playCollection_.isEndIn(step.direction, step.force) && playbackServices().fetchMoreSongs())
        waitForMoreSongs(step);
    else
        go(step);
}

// No longer than for a song whose server is silent, unless nobody listens.
void AuMusicPlayer::waitForMoreSongs(const Step &step) {
    const auto goOn = [this, step] { maySound() ? go(step) : waitForMoreSongs(step); };
    closeFor({.stepToCome = StepToCome{step, RunLoop::after(httpPatience.listener, goOn)}});
    setStatusSoon(Opening);
}

void AuMusicPlayer::go(const Step &step) {
    const bool isOver = !step.force && playCollection_.isOver();
    if (!isOver)
        playCollection_.setCurMediaItemByDir(step.direction, step.force);
    const MediaItemPtr item = currentMediaItem();
    if (isOver || !item || isSplashSound(item))
        return standStill();
    if (item == passedOver_.first) // no other one could be heard
        item->setStartPlayAtTime(std::chrono::duration<float>(passedOver_.position).count());
    start(item, step);
    if (!step.isAsked && repeatMode() != RepeatMode::One)
        playbackServices().whenAppInBackgroundShowPlayingMusic(
            Bundle::text(QStringLiteral("Change Song To")) +
            QStringLiteral("《%1》").arg(connectString(item->title(), item->artist())));
}

void AuMusicPlayer::giveUp(const MediaItemPtr &item) {
    endSilence();
    streamMediaCacheMgr_.removeTempCache(*item);
    const bool isInList = present_.wayOn && !present_.start.failure.isNoFaultOfTheSong();
    if (!passedOver_.first)
        passedOver_ = {.first = item,
                       .position = progress(),
                       .failure = present_.start.failure,
                       .address = present_.start.address};
    if (isInList && passOver())
        return;
    if (isInList && mayWait() && !isLineThere()) { // to all songs
        setStatusSoon(Opening);
        return awaitSound();
    }
    if (!isInList || passedOver_.position.count() == 0)
        tellWhyItStopped(*item);
    if (isInList)
        return standStill();
    player_.stop();
    setStatusSoon(Failed);
}

// On with the list, the way it came to the present song. False where all of it has failed, or some files in a
// row, whose disk may be away.
bool AuMusicPlayer::passOver() {
    constexpr qsizetype MostFiles = 3;
    const auto isOnline = [](const MediaItemPtr &item) { return item->isMusicFromNetwork(); };
    const bool hasOnlineSongs = std::ranges::any_of(playCollection_.items(), isOnline);
    if (passedOver_.count >= (hasOnlineSongs ? playCollection_.itemCount() - 1 : MostFiles))
        return false;
    ++passedOver_.count;
    const Step came = present_.wayOn.value_or(Step{Direction::Next, false, false});
    stepSoon({came.direction, came.force || repeatMode() == RepeatMode::One, false});
    return true;
}

// Where a song has broken off in its middle and none was heard since, it is on show again, with the reason,
// and the play button goes on there.
void AuMusicPlayer::standStill() {
    passedOver_.count = 0;
    const auto &[first, position, failure, address, count] = passedOver_;
    const bool isInMiddle = position.count() > 0;
    if (isInMiddle) {
        if (first != currentMediaItem())
            notifyItemChanged(first);
        turnTo(first, {});
        present_.position = position;
        present_.start = {.address = address, .failure = failure};
        tellWhyItStopped(*first);
    } else {
        closeFor({.from = present_.from});
    }
    showLyricOutside(false); // an engine that has closed by itself reports no stop
    setStatusSoon(isInMiddle ? Failed : Idle);
}

void AuMusicPlayer::tellWhyItStopped(const MediaItem &item) const {
    if (wish_ == Wish::Wait || item.songId() == SplashSoundId)
        return; // nobody has asked to hear it
    const auto tell = [title = item.title()](const FailureReason &reason) {
        foundationServices().showToast(
            QStringLiteral("%1《%2》：%3")
                .arg(Bundle::text(QStringLiteral("Can't play")), title, reason.inInterfaceLanguage()));
    };
    // The reason may be a disk that doesn't answer.
    const auto find = [failure = present_.start.failure, path = present_.start.address] {
        return FailureReason::of(failure.error, failure.statusCode, path);
    };
    DispatchQueue::global().async(find, {Unowned, tell});
}

void AuMusicPlayer::processSplashAudioStatusChanged() {
    if (isSplashSound(currentMediaItem()) && present_.status != Opening && present_.status != Playing)
        playbackServices().gotoSongsListPlayedRecently();
}
