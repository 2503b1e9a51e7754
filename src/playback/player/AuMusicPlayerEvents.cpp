/*
 * Turns the engine's late events into status, notices and the next action. An event's number leads
 * to its song in startedItems_; closing, finished caches and statistics are handled for former
 * starts too, the rest only for the present one. A song goes from prepared to playing to
 * completed, which queues the next step. A failure or too early an end goes to
 * processWhenExceptionThrown(), which opens the song again, looks for another source or gives up.
 */
#include "engine/http/CRaHttpClient.h"
#include "foundation/FoundationServices.h"
#include "library/lists/ListManager.h"
#include "platform/core/Bundle.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/RunLoop.h"
#include "platform/net/WebAddress.h"
#include "playback/PlaybackServices.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/player/FailureReason.h"
#include "playback/queue/SplashSound.h"

#include <algorithm>

using enum PlaybackStatus;
using Event = RaPlayerEventCode;

namespace {

// A cue sheet's tracks share their file. Those of the queue tell it also while the library can't be read.
bool isPartOfFile(const MediaItem &item, const QList<MediaItemPtr> &queue) {
    // A first track begins at 0 and looks like a whole file. With tracks at 0 and 240 seconds of
    // one file, the second shows that the first is a part too.
    const auto beginsWithinFile = [&](const MediaItemPtr &other) {
        return other->beginPos() > 0 && other->contentOfURL() == item.contentOfURL();
    };
    return std::ranges::any_of(queue, beginsWithinFile) ||
           ListManager::sharedListManager().isTrackOfSheet(item.songId());
}

} // namespace

void AuMusicPlayer::PlayerNotifdEdaru(const RaMsgObject &event) {
    statistics_.take(event, player_);
    const MediaItemPtr item = startedItems_[event.source];
    // These come before the check of the number, because a former start may close, or complete its
    // cache, after a new one was made.
    if (event.iMsg == Event::PlayClosed)
        processWhenClose(item, event);
    if (event.iMsg == Event::CacheCompleted)
        processWhenCacheDone(item);
    if (event.iMsg == Event::PlayStopped)
        showLyricOutside(false);
    if (event.source != present_.start.source)
        return;

    switch (event.iMsg) {
    case Event::PrepareFinished:
        processWhenPrepare(item);
        break;
    case Event::PlayStarted:
        processWhenPlay(item);
        break;
    case Event::PlayCompleted:
        // The meaning of iError0 depends on the event: a stated length here, the error code of an
        // exception, the position of a close.
        processWhenCompleted(item, Milliseconds(event.iError0));
        break;
    case Event::PlayPaused:
        processWhenPause();
        break;
    case Event::PlayException:
        processWhenExceptionThrown(item,
                                   {static_cast<RaResult>(event.iError0), static_cast<int>(event.iError)});
        break;
    case Event::SourceWarning: // it has been interrupted
        obey();
        break;
    case Event::DurationChanged:
        processWhenDurationUpdated(item);
        break;
    case Event::BufferingStarted:
        Notices::AuditionIsBuffering.postSoon();
        break;
    case Event::ServerMissed: // the song may have moved to another one
        noteWhatWasHeard();
        if (!present_.start.awaitedSongId)
            requestUrl(*item);
        break;
    case Event::BufferingDone:
        endSilence();
        Notices::AuditionBufferCompleted.postSoon();
        break;
    default:
        break;
    }
}

void AuMusicPlayer::processWhenPrepare(const MediaItemPtr &item) {
    // Numbers are sorted, so this drops the older starts. The lookup by the event's number has
    // already put the present one into the map; without it find() would give the end and the whole
    // map would be emptied.
    startedItems_.erase(startedItems_.begin(), startedItems_.find(present_.start.source)); // those are closed
    endSilence();
    present_.start.isPartOfFile = isPartOfFile(*item, playCollection_.items());
    if (present_.start.isPartOfFile) {
        // A track at 240 seconds that lasts 180 gets the range from 240 to 420.
        const std::chrono::seconds begin(item->beginPos());
        player_.setPlayRange(begin, begin + std::chrono::seconds(item->duration()));
    }
    Notices::AuditionBufferCompleted.postSoon();
    if (wish_ != Wish::Wait)
        return begin();
    present_.status = Prepared;
    notifyStatusChanged();
}

void AuMusicPlayer::processWhenPlay(const MediaItemPtr &item) {
    Notices::PlayItemStarted.postSoon(item, item.get());
    setStatusSoon(Playing);
    outgrowToldLength();
    showLyricOutside(true);
}

void AuMusicPlayer::processWhenPause() {
    setStatusSoon(Paused);
    showLyricOutside(false);
}

void AuMusicPlayer::showLyricOutside(bool isShown) {
    playbackServices().showControlCenterLyric(isShown);
    playbackServices().showLockedScreenLyric(isShown);
}

void AuMusicPlayer::processWhenCompleted(const MediaItemPtr &item, Milliseconds statedLength) {
    // Comes first because it clears isOpenedAnew once a second more was heard. If the flag is
    // still set, opening anew has brought nothing further, and the early end is accepted. Of 200
    // stated seconds at least 190 must have played.
    noteWhatWasHeard();
    // A server, or a cache on the way, may give half a song for all of it.
    if (!isPlayingLocalMusic() && !present_.isOpenedAnew && progress() < statedLength * 19 / 20)
        return processWhenExceptionThrown(item, {RaKErrConnectionClosed});
    setStatusSoon(Completed);
    playNextByForce(false);
}

void AuMusicPlayer::processWhenClose(const MediaItemPtr &item, const RaMsgObject &event) {
    const bool isHeldUp = heldUp_ && heldUp_->song == item;
    // The present start keeps its position and cache to go on from. A former one loses its
    // temporary cache, unless its song is held up or a newer start shares the file.
    if (event.source == present_.start.source) // it may go on from what has come
        present_.position = Milliseconds(event.iError0);
    else if (!isHeldUp && !isStartedAgain(*item, event.source))
        streamMediaCacheMgr_.removeTempCache(*item);
}

void AuMusicPlayer::processWhenCacheDone(const MediaItemPtr &item) {
    if (item->isMusicFromNetwork()) // and not in place of its damaged file
        streamMediaCacheMgr_.add(item);
}

// The cache file belongs to the newest start of a song.
bool AuMusicPlayer::isStartedAgain(const MediaItem &item, quint32 source) const {
    // Looks at later starts only: when 5 closes while 6 has the same online song, the cache stays.
    return std::any_of(
        startedItems_.upper_bound(source), startedItems_.end(),
        [&](const auto &started) { return started.second->onlineSongId() == item.onlineSongId(); });
}

void AuMusicPlayer::processWhenExceptionThrown(const MediaItemPtr &item, const Failure &failure) {
    if (failure.error == RaKErrCacheRefused && streamMediaCacheMgr_.makeRoom())
        return openInPlace(item);
    // Must precede the check of isReadAgain: what was heard since the last trouble clears it and
    // allows another reading of the file.
    noteWhatWasHeard();
    const bool isInMiddle = present_.start.isBegun && progress().count() > 0;
    if (isInMiddle && isPlayingLocalMusic() && !present_.isReadAgain && !failure.isNoFaultOfTheSong()) {
        present_.isReadAgain = true;
        return openInPlace(item);
    }
    present_.start.failure = failure;
    Notices::PlayItemFailed.postSoon({item, failure.error, failure.statusCode}, item.get());
    playbackServices().showControlCenterLyric(false);
    // After a network failure what has arrived can still be used; after other errors it is
    // dropped, unless only the way to the server was at fault.
    if (failure.error != RaKErrNetwork && !failure.isFaultOfTheWay()) // what has come of it is no good
        streamMediaCacheMgr_.removeTempCache(*item);
    setStatusSoon(Failed);
    if (item->onlineSongId() <= 0 || failure.isNoFaultOfTheSong()) {
        giveUp(item);
    } else if (item == currentMediaItem()) { // and not of a queue that is gone
        setStatusSoon(Opening);
        const QUrl known = item->auditionURL();
        if (isPlayingLocalMusic() && isWebAddress(known))
            return streamInPlaceOfFile(item, known);
        // Dates the silence back, so that the listener's patience doesn't start from zero after
        // the engine's own wait.
        if (failure.error == RaKErrConnectionTimedOut)
            silentSince_ = RunLoop::now() - httpPatience.listener; // the engine has waited so long
        if (failure.error == RaKErrConnectionTimedOut && !present_.isOpenedAnew)
            tryAgain();
        else
            requestUrl(*item);
    }
}

void AuMusicPlayer::processWhenDurationUpdated(const MediaItemPtr &item) {
    // Cut to whole seconds, so 215999 milliseconds against a stored 215 changes nothing.
    const auto seconds = static_cast<int>(player_.duration().count() / 1000);
    if (seconds <= 0 || seconds == item->duration() || present_.start.isPartOfFile)
        return;
    const QString oldIdentifier = item->identifier();
    item->setDuration(seconds);
    ListManager::sharedListManager().updateMediaItem(item);
    MediaItem::updateLyricPictureInfoOfOldIdentifier(oldIdentifier, item->identifier());
    Notices::DurationUpdated.postSoon(item);
}

// The service may tell too short a length. Once the song has gone beyond it, the engine's own counts.
void AuMusicPlayer::outgrowToldLength() {
    const MediaItemPtr item = currentMediaItem();
    if (!item)
        return;
    // Told 180 seconds and standing at 60, it looks again in 120. At 180 it takes over the
    // engine's length, say 240, but left is still 0, so the next look comes after the minimum of
    // one second. That minimum also prevents a busy loop when the length can't be changed.
    const Milliseconds left = std::chrono::seconds(item->duration()) - progress();
    if (left.count() <= 0)
        processWhenDurationUpdated(item);
    present_.start.outgrowing = RunLoop::after(std::max(left, Milliseconds(std::chrono::seconds(1))),
                                               [this] { outgrowToldLength(); });
}
