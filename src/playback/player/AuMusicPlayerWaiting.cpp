#include "engine/http/CRaHttpClient.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "platform/core/RunLoop.h"
#include "platform/net/HttpRoute.h"
#include "platform/net/WebAddress.h"
#include "playback/PlaybackServices.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/player/FailureReason.h"

using namespace std::chrono_literals;
using enum PlaybackStatus;

// While nothing comes of a song from the network, it is looked after every ten seconds (tryAgain), and
// whatever keeps it from being heard, the service is asked for it (requestUrl). The answer tells what becomes
// of it (decide): it is opened anew, waits for the line, or is given up. Before the listener has had enough
// of the silence, another song of the list is heard (hearMeanwhile), and the list comes back to the one that
// is held up once the service answers (goBack).

void AuMusicPlayer::awaitSound() {
    if (maySound())
        silentSince_ = silentSince_.value_or(RunLoop::now());
    present_.start.waiting =
        RunLoop::after(maySound() ? Milliseconds(10s) : Milliseconds(5min), [this] { tryAgain(); });
}

void AuMusicPlayer::endSilence() {
    present_.start.awaitedSongId.reset();
    present_.start.waiting.cancel();
    silentSince_.reset();
}

void AuMusicPlayer::tryAgain() {
    const MediaItemPtr item = currentMediaItem();
    noteWhatWasHeard();
    if (!item || isComing())
        return;
    if (const auto other = isLate() && !present_.isOpenedAnew ? songToHearMeanwhile() : nullptr)
        hearMeanwhile(other);
    else if (isOpen())
        requestUrl(*item);
    else if (mayWait())
        openInPlace(item);
    else
        giveUp(item);
}

void AuMusicPlayer::requestUrl(const MediaItem &item) {
    awaitSound();
    present_.start.awaitedSongId = item.onlineSongId();
    playbackServices().requestDownloadUrl(item.onlineSongId());
}

void AuMusicPlayer::auditionUrlObtained(const UrlListAnswer &answer) {
    if (answer.isFromCache)
        return;
    // Downloads ask for addresses too, and everybody hears the answers.
    const MediaItemPtr item = currentMediaItem();
    if (heldUp_)
        heldUp_->isServiceThere = !answer.isUnanswered;
    if (item && answer.onlineSongId == present_.start.awaitedSongId)
        decide(item, answer);
}

// Without an answer the line is to blame, and the song waits. With an address it is opened there, once.
// Without one, or when it has failed there as well, it is given up.
void AuMusicPlayer::decide(const MediaItemPtr &item, const UrlListAnswer &answer) {
    const QUrl url = answer.song ? MediaItem(*answer.song, false).url() : QUrl(), top(QStringLiteral("/"));
    const bool isElsewhere = url.resolved(top) != QUrl(present_.start.address).resolved(top);
    const bool isTrying = isOpen() && !isLate(); // the server that it has
    if (answer.statusOnTheWay != 0)
        present_.start.failure = {RaKErrNetwork, answer.statusOnTheWay};

    if (answer.isUnanswered && mayWait()) {
        present_.isOpenedAnew = false; // which says nothing about its server
        if (!songToHearMeanwhile())
            silentSince_ = RunLoop::now(); // it waits alone
    } else if (isWebAddress(url) && !present_.isOpenedAnew && (isElsewhere || !isTrying)) {
        openAnew(item, *answer.song);
    } else if (!isTrying) {
        if (!answer.isUnanswered && !isWebAddress(url))
            present_.start.failure = {RaKErrNetwork, FailureReason::Gone};
        giveUp(item);
    }
}

void AuMusicPlayer::openAnew(const MediaItemPtr &item, const OnlineMusicInfoModel &song) {
    present_.isOpenedAnew = true;
    if (present_.from != From::Network)
        return streamInPlaceOfFile(item, MediaItem(song, false).url());
    const QString name = item->identifier();
    item->updateMediaItemWithOnlineMusicInfo(song);
    openInPlace(item);
    if (item->identifier() != name)
        notifyItemChanged(item); // a link knew its number alone
    playbackServices().updateFavoriteOnlineSong(song);
}

bool AuMusicPlayer::Failure::isNoFaultOfTheSong() const {
    return error == RaKErrCacheRefused || error == RaKErrResumeFailed || statusCode == ProxyWantsLogIn;
}

bool AuMusicPlayer::Failure::isFaultOfTheWay() const {
    return error == RaKErrConnectionTimedOut || error == RaKErrConnectionClosed ||
           error == RaKErrReceiveFailed || statusCode >= 500;
}

bool AuMusicPlayer::mayWait() const {
    return present_.from == From::Network && !present_.start.failure.isNoFaultOfTheSong() &&
           !RaNetworkSwitcher::shared().warnning();
}

// One that plays from this machine shows nothing of it.
bool AuMusicPlayer::isLineThere() const {
    return !isPlayingLocalMusic() && (!isOpen() || isComing()) && !present_.start.failure.isFaultOfTheWay() &&
           GeneralParameter::sharedParameter().hasActiveNetwork();
}

// The engine itself sees whether it comes fast enough.
bool AuMusicPlayer::isComing() const {
    constexpr qint64 Trickle = 10'000; // bytes
    return isOpen() && player_.bufferedFileSize() > Trickle;
}

// So that another song can begin before the listener has had enough.
bool AuMusicPlayer::isLate() const {
    return maySound() && !isComing() &&
           RunLoop::now() - silentSince_.value_or(RunLoop::now()) >=
               httpPatience.listener - httpPatience.connection;
}

// One that is on this machine, or has an address while only the service is missing. Null: there is none.
MediaItemPtr AuMusicPlayer::songToHearMeanwhile() const {
    const bool isOnlyServiceDown = isLineThere();
    const QList<MediaItemPtr> others = playCollection_.others();
    const auto other = std::ranges::find_if(others, [&](const MediaItemPtr &item) {
        return !item->isMusicFromNetwork() || streamMediaCacheMgr_.isInCache(item->onlineSongId()) ||
               !playbackServices().offlinePath(item->onlineSongId()).isEmpty() ||
               (isOnlyServiceDown && isWebAddress(item->url()));
    });
    return other != others.end() ? *other : nullptr;
}

void AuMusicPlayer::hearMeanwhile(const MediaItemPtr &other) {
    if (!present_.wayOn)
        tellWhyItStopped(*currentMediaItem());
    if (!heldUp_)
        heldUp_ = HeldUp{.song = currentMediaItem(), .position = progress()};
    start(other, Step{PlaybackCollection::Direction::Next, false, false});
    const auto ask = [this] {
        if (maySound())
            playbackServices().requestDownloadUrl(heldUp_->song->onlineSongId());
    };
    heldUp_->asking = RunLoop::every(10s, ask);
    ask(); // the listener may go on at once, and songs may be short
}

void AuMusicPlayer::goBack(const Step &step) {
    const auto heldUp = std::exchange(heldUp_, {});
    turnTo(heldUp->song, step);
    present_.position = heldUp->position;
    silentSince_ = RunLoop::now() - httpPatience.listener / 2; // it has less time now
    if (heldUp->isServiceThere) {                              // and may tell another address by now
        setStatusSoon(Opening);
        requestUrl(*heldUp->song);
    } else {
        playOnlineMediaItem(heldUp->song);
    }
    notifyItemChanged(heldUp->song);
}
