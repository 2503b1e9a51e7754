#include "engine/http/CRaHttpClient.h"
#include "foundation/text/Dates.h"
#include "foundation/text/Text.h"
#include "platform/core/Bundle.h"
#include "platform/core/RunLoop.h"
#include "playback/PlaybackServices.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/SplashSound.h"

using enum PlaybackStatus;
using Direction = PlaybackCollection::Direction;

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
    steps_.clear(); // the song that has just ended takes the queue no further than this
    cameWith_.reset();
    heldUp_.reset();
    playCollection_.hearAllAgain();
    start(item);
}

void AuMusicPlayer::turnTo(const MediaItemPtr &item) {
    close();
    isOpenedAnew_ = false;
    lastOfItsList_.reset();
    playCollection_.setCurMediaItem(item);
    from_ = item->isMusicFromNetwork() ? From::Network : From::File;
    playerProgress_ = item == heldUp_ ? heldUpAt_ : takeStartPosition(*item);
}

void AuMusicPlayer::start(const MediaItemPtr &item) {
    turnTo(item);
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
    currentPlayedMediaPath_ = address;
    isBegun_ = false;
    heardUpTo_ = playerProgress_;
    failure_ = {};
    currentSource_ = player_.playWithUrl(address);
    if (playerProgress_.count() > 0)
        player_.setPosition(playerProgress_);
    startedItems_[currentSource_] = item;
    status_ = Opening;
    if (item->isMusicFromNetwork() && playList_)
        statistics_.opens(currentSource_,
                          {.listTitle = playList_->listName,
                           .songId = item->onlineSongId(),
                           .url = item->url().toString(QUrl::FullyEncoded),
                           .isForced = isAskedFor(),
                           .isBuffered = isPlayingLocalMusic(),
                           .time = static_cast<double>(millisecondsSince2001(RunLoop::date())) / 1000});
}

void AuMusicPlayer::begin() {
    playbackServices().resetAudioEffects();
    isBegun_ = true;
    if (!maySound())
        player_.pause(); // it begins so
    player_.start();
}

void AuMusicPlayer::close() {
    player_.stop();
    currentSource_ = 0;
    isBegun_ = false;
    playerProgress_ = {};
    currentPlayedMediaPath_.clear();
    awaitedSongId_.reset();
    waiting_.cancel();
    outgrowing_.cancel();
    failure_ = {};
    givingWay_.cancel();
    hasDeclinedCellular_ = false;
    stepToCome_.reset();
    patience_.cancel();
    asking_.cancel();
}

void AuMusicPlayer::step(const Step &step) {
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
    if (heldUp_ && heldUp_ != currentMediaItem() && playCollection_.contains(*heldUp_))
        return goBack(step);
    heldUp_.reset();
    if (playCollection_.isEndIn(step.direction, step.force) && playbackServices().fetchMoreSongs())
        waitForMoreSongs(step);
    else
        go(step);
}

// No longer than for a song whose server is silent, unless nobody listens.
void AuMusicPlayer::waitForMoreSongs(const Step &step) {
    close();
    from_ = From::Network;
    stepToCome_ = step;
    patience_ = RunLoop::after(httpPatience.listener, [this] {
        const Step waiting = *stepToCome_;
        maySound() ? go(waiting) : waitForMoreSongs(waiting);
    });
    setStatusSoon(Opening);
}

// To the song that was held up, once the service answers. It may have another address by now.
void AuMusicPlayer::goBack(const Step &step) {
    playCollection_.hearEarly();
    if (const auto other = isServiceThere_ ? nullptr : songToHearMeanwhile())
        return hearMeanwhile(other);
    turnTo(heldUp_);
    cameWith_ = step;
    silentSince_ = RunLoop::now() - httpPatience.listener / 2; // it has less time now
    setStatusSoon(Opening);
    requestUrl(*heldUp_);
    notifyItemChanged(heldUp_);
}

void AuMusicPlayer::go(const Step &step) {
    const bool isOver = !step.force && playCollection_.isOver();
    if (!isOver)
        playCollection_.setCurMediaItemByDir(step.direction, step.force);
    const MediaItemPtr item = currentMediaItem();
    if (isOver || !item || isSplashSound(item)) {
        close();
        showLyricOutside(false); // an engine that has closed by itself reports no stop
        setStatusSoon(Idle);
        return;
    }
    cameWith_ = step;
    start(item);
    if (!step.isAsked && repeatMode() != RepeatMode::One)
        playbackServices().whenAppInBackgroundShowPlayingMusic(
            Bundle::text(QStringLiteral("Change Song To")) +
            QStringLiteral("《%1》").arg(connectString(item->title(), item->artist())));
}

// Not where all of the list has failed, or some files in a row, whose disk may be away.
bool AuMusicPlayer::mayPassOver() const {
    constexpr qsizetype MostFiles = 3;
    const auto isOnline = [](const MediaItemPtr &item) { return item->isMusicFromNetwork(); };
    const bool hasOnlineSongs = std::ranges::any_of(playCollection_.items(), isOnline);
    return passedOverInARow_ < (hasOnlineSongs ? playCollection_.itemCount() - 1 : MostFiles);
}

// The present song can't be played: on with the list, the way it came to it.
void AuMusicPlayer::passOver() {
    ++passedOverInARow_;
    const Step came = cameWith_.value_or(Step{Direction::Next, false, false});
    step({came.direction, came.force || repeatMode() == RepeatMode::One, false});
}

void AuMusicPlayer::processSplashAudioStatusChanged() {
    if (isSplashSound(currentMediaItem()) && status_ != Opening && status_ != Playing)
        playbackServices().gotoSongsListPlayedRecently();
}
