#include "engine/http/CRaHttpClient.h"
#include "foundation/FoundationServices.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "platform/core/Bundle.h"
#include "platform/core/RunLoop.h"
#include "platform/net/HttpRoute.h"
#include "platform/net/WebAddress.h"
#include "playback/PlaybackServices.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/player/FailureReason.h"

using namespace std::chrono_literals;
using enum PlaybackStatus;

void AuMusicPlayer::playMediaItemWithoutPlayingList(const MediaItemPtr &item) {
    wishToHear();
    playCollection_.appendMediaItem(item);
    choose(item);
}

// False when it is passed over unseen.
bool AuMusicPlayer::playOnlineMediaItem(const MediaItemPtr &item) {
    QString file = playbackServices().offlinePath(item->onlineSongId());
    if (file.isEmpty())
        file = streamMediaCacheMgr_.hearFromCache(*item);
    if (!file.isEmpty()) {
        from_ = From::File;
        open(item, file);
        return true;
    }

    if (!isWebAddress(item->url())) {
        setStatusSoon(Opening);
        requestUrl(*item); // auditionUrlObtained goes on with it, perhaps at once
        return isAskedFor() || awaitedSongId_;
    }
    if (!needHintWhenPlayOnlineMediaItem()) {
        openFromNetwork(item, item->url());
        return true;
    }
    if (!isAskedFor() && playerProgress_.count() == 0) {
        mayPassOver() ? passOver() : setStatusSoon(Idle);
        return false;
    }
    if (wish_ == Wish::Wait) { // who hasn't asked to hear it isn't asked either
        setStatusSoon(Prepared);
        return true;
    }
    setStatusSoon(Opening);
    showHintAlertView(item);
    return true;
}

void AuMusicPlayer::streamInPlaceOfFile(const MediaItemPtr &item, const QUrl &url) {
    if (needHintWhenPlayOnlineMediaItem())
        return giveUp(*item);
    from_ = From::NetworkForFile;
    openFromNetwork(item, url);
}

void AuMusicPlayer::openFromNetwork(const MediaItemPtr &item, const QUrl &url) {
    if (mindsNetwork() && hasAllowedCellular_)
        foundationServices().showToast(Bundle::text(QStringLiteral("Audition hint for Cellar")));
    awaitSound();
    player_.SetCacheFilePath(streamMediaCacheMgr_.makePlaceForStream(item->onlineSongId()));
    open(item, url.toString(QUrl::FullyEncoded));
}

bool AuMusicPlayer::mindsNetwork() {
    return GeneralParameter::sharedParameter().isCellular() && NetChangeHint.isOn();
}

bool AuMusicPlayer::needHintWhenPlayOnlineMediaItem() const {
    return mindsNetwork() && !hasAllowedCellular_;
}

void AuMusicPlayer::showHintAlertView(const MediaItemPtr &item) {
    const auto text = [](const char *key) { return Bundle::text(QString::fromLatin1(key)); };
    playbackServices().ask({.title = text("Net Change to Cellar"),
                            .message = text("Playing continue"),
                            .no = text("Cancel"),
                            .yes = text("Ok")},
                           [this, item](bool yes) {
                               // The user may have chosen another song meanwhile, or this one again.
                               if (item == currentMediaItem() && currentSource_ == 0) {
                                   hasDeclinedCellular_ = !yes;
                                   yes ? openFromNetwork(item, item->url()) : setStatusSoon(Idle);
                               }
                               hasAllowedCellular_ |= yes;
                           });
}

void AuMusicPlayer::requestUrl(const MediaItem &item) {
    awaitSound();
    awaitedSongId_ = item.onlineSongId();
    playbackServices().requestDownloadUrl(item.onlineSongId());
}

void AuMusicPlayer::auditionUrlObtained(const UrlListAnswer &answer) {
    if (answer.isFromCache)
        return;
    // Downloads ask for addresses too, and everybody hears the answers.
    const MediaItemPtr item = currentMediaItem();
    isServiceThere_ = !answer.isUnanswered;
    if (item && answer.onlineSongId == awaitedSongId_)
        decide(item, answer);
}

// Whatever keeps an online song from being heard, the service is asked for it, and this rule tells what
// becomes of it. Without an answer the line is to blame, and it waits. With an address it is opened there,
// once. Without one, or when it has failed there as well, it is given up.
void AuMusicPlayer::decide(const MediaItemPtr &item, const UrlListAnswer &answer) {
    const QUrl url = answer.song ? MediaItem(*answer.song, false).url() : QUrl(), top(QStringLiteral("/"));
    const bool isElsewhere = url.resolved(top) != QUrl(currentPlayedMediaPath_).resolved(top);
    const bool isTrying = player_.positionOf(currentSource_) && !isLate(); // the server that it has
    if (answer.statusOnTheWay != 0)
        failure_ = {RaKErrNetwork, answer.statusOnTheWay};

    if (answer.isUnanswered && isWaitedFor()) {
        isOpenedAnew_ = false; // which says nothing about its server
        if (!songToHearMeanwhile())
            silentSince_ = RunLoop::now(); // it waits alone
    } else if (isWebAddress(url) && !isOpenedAnew_ && (isElsewhere || !isTrying)) {
        openAnew(item, *answer.song);
    } else if (!isTrying) {
        if (!answer.isUnanswered && !isWebAddress(url))
            failure_ = {RaKErrNetwork, FailureReason::Gone};
        giveUp(*item);
    }
}

bool AuMusicPlayer::isWaitedFor() const {
    return from_ == From::Network && !failure_.isNoFaultOfTheSong() &&
           !RaNetworkSwitcher::shared().warnning();
}

void AuMusicPlayer::openAnew(const MediaItemPtr &item, const OnlineMusicInfoModel &song) {
    isOpenedAnew_ = true;
    if (from_ != From::Network)
        return streamInPlaceOfFile(item, MediaItem(song, false).url());
    const QString name = item->identifier();
    item->updateMediaItemWithOnlineMusicInfo(song);
    openInPlace(item);
    if (item->identifier() != name)
        notifyItemChanged(item); // a link knew its number alone
    playbackServices().updateFavoriteOnlineSong(song);
}

// Where it stopped.
void AuMusicPlayer::openInPlace(const MediaItemPtr &item) {
    const Milliseconds position = progress();
    close();
    playerProgress_ = position;
    playOnlineMediaItem(item);
}

// While nothing comes from the network, it is looked after again and again.
void AuMusicPlayer::awaitSound() {
    if (maySound())
        silentSince_ = silentSince_.value_or(RunLoop::now());
    waiting_ = RunLoop::after(maySound() ? Milliseconds(10s) : Milliseconds(5min), [this] { tryAgain(); });
}

void AuMusicPlayer::tryAgain() {
    const MediaItemPtr item = currentMediaItem();
    noteWhatWasHeard();
    if (!item || isComing())
        return;
    if (const auto other = isLate() && !isOpenedAnew_ ? songToHearMeanwhile() : nullptr)
        hearMeanwhile(other);
    else if (player_.positionOf(currentSource_))
        requestUrl(*item);
    else if (isWaitedFor())
        openInPlace(item);
    else
        giveUp(*item);
}

bool AuMusicPlayer::isLineDown() const {
    return isPlayingLocalMusic() || failure_.isFaultOfTheWay() ||
           !GeneralParameter::sharedParameter().hasActiveNetwork();
}

// The engine itself sees whether it comes fast enough.
bool AuMusicPlayer::isComing() const {
    constexpr qint64 Trickle = 10'000; // bytes
    return player_.positionOf(currentSource_) && player_.bufferedFileSize() > Trickle;
}

// So that another song can begin before the listener has had enough.
bool AuMusicPlayer::isLate() const {
    return maySound() && !isComing() &&
           RunLoop::now() - silentSince_.value_or(RunLoop::now()) >=
               httpPatience.listener - httpPatience.connection;
}

// One that is on this machine, or has an address while only the service is missing. Null: there is none.
MediaItemPtr AuMusicPlayer::songToHearMeanwhile() const {
    const bool isOnlyServiceDown = !isLineDown();
    const QList<MediaItemPtr> others = playCollection_.others();
    const auto other = std::ranges::find_if(others, [&](const MediaItemPtr &item) {
        return !item->isMusicFromNetwork() || streamMediaCacheMgr_.isInCache(item->onlineSongId()) ||
               !playbackServices().offlinePath(item->onlineSongId()).isEmpty() ||
               (isOnlyServiceDown && isWebAddress(item->url()));
    });
    return other != others.end() ? *other : nullptr;
}

// Then the list comes back to the present song, which is held up.
void AuMusicPlayer::hearMeanwhile(const MediaItemPtr &other) {
    if (!cameWith_)
        tellWhyItStopped(*currentMediaItem(), failure_);
    if (!heldUp_ || heldUp_ == currentMediaItem()) {
        heldUp_ = currentMediaItem();
        heldUpAt_ = progress();
    }
    cameWith_ = Step{PlaybackCollection::Direction::Next, false, false};
    isServiceThere_ = false; // until it answers
    start(other);
    const auto ask = [this] {
        if (maySound())
            playbackServices().requestDownloadUrl(heldUp_->onlineSongId());
    };
    asking_ = RunLoop::every(10s, ask);
    ask(); // the listener may go on at once, and songs may be short
}
