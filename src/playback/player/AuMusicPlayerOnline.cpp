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
#include "playback/queue/LastPlaybackLocation.h"

using namespace std::chrono_literals;
using enum PlaybackStatus;

void AuMusicPlayer::playMediaItemWithoutPlayingList(const MediaItemPtr &item, bool shouldInsertToPlayList) {
    if (!item)
        return;
    wishToHear();
    if (!playList_) {
        const auto list =
            std::make_shared<ListTypeNormal>(item->songId(), QString(), 1, 0, ListKind::OnlineMusic);
        LastPlaybackLocation::sharedLastPlaybackLocation().setList(*list);
        setPlayerList(list, {item});
    } else if (shouldInsertToPlayList) {
        playCollection_.appendMediaItem(item);
    }
    choose(item);
}

// False when it is passed over unseen.
bool AuMusicPlayer::playOnlineMediaItem(const MediaItemPtr &item) {
    isPlayingLocalMusic_ = true;
    QString file = playbackServices().offlinePath(item->onlineSongId());
    if (file.isEmpty())
        file = streamMediaCacheMgr_.cacheFilePath(*item);
    if (!file.isEmpty()) {
        open(item, file);
        return true;
    }

    isPlayingLocalMusic_ = false;
    const bool isChosen = !cameWith_ || cameWith_->isAsked;
    if (!isWebAddress(item->url())) {
        setStatusSoon(Opening);
        requestUrl(*item); // auditionUrlObtained goes on with it, perhaps at once
        return isChosen || awaitedSongId_;
    }
    if (!needHintWhenPlayOnlineMediaItem()) {
        openFromNetwork(item, item->url());
        return true;
    }
    if (!isChosen && playerProgress_.count() == 0) {
        skipItem();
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

void AuMusicPlayer::openFromNetwork(const MediaItemPtr &item, const QUrl &url) {
    isPlayingLocalMusic_ = false;
    streamedFrom_ = url;
    player_.SetCacheFilePath(StreamMediaCacheManager::filePath(item->onlineSongId()));
    open(item, url.toString(QUrl::FullyEncoded));
}

void AuMusicPlayer::streamInPlaceOfFile(const MediaItemPtr &item, const QUrl &url) {
    const QString file = currentPlayedMediaPath_;
    progress();
    openFromNetwork(item, url);
    currentPlayedMediaPath_ = file; // where the play button looks first
}

void AuMusicPlayer::skipItem() {
    // A list in which nothing can be played is gone through once.
    if (++skipsInARow_ < playCollection_.itemCount()) {
        passOver();
    } else {
        skipsInARow_ = 0;
        setStatusSoon(Idle);
    }
}

bool AuMusicPlayer::needHintWhenPlayOnlineMediaItem() const {
    if (!GeneralParameter::sharedParameter().isCellular() || !NetChangeHint.isOn())
        return false;
    if (hasAllowedCellular_)
        foundationServices().showToast(Bundle::text(QStringLiteral("Audition hint for Cellar")));
    return !hasAllowedCellular_;
}

void AuMusicPlayer::showHintAlertView(const MediaItemPtr &item) {
    const auto text = [](const char *key) { return Bundle::text(QString::fromLatin1(key)); };
    playbackServices().ask({.title = text("Net Change to Cellar"),
                            .message = text("Playing continue"),
                            .no = text("Cancel"),
                            .yes = text("Ok")},
                           [this, item](bool yes) {
                               hasAllowedCellular_ |= yes;
                               // The user may have chosen another song meanwhile.
                               if (item != currentMediaItem() || currentSource_ != 0)
                                   return;
                               hasDeclinedCellular_ = !yes;
                               if (yes)
                                   openFromNetwork(item, item->url());
                               setStatusSoon(yes ? Opening : Idle);
                           });
}

void AuMusicPlayer::requestUrl(const MediaItem &item) {
    awaitedSongId_ = item.onlineSongId();
    playbackServices().requestDownloadUrl(item.onlineSongId());
}

void AuMusicPlayer::auditionUrlObtained(const UrlListAnswer &answer) {
    // Downloads ask for addresses too, and everybody hears the answers.
    if (answer.isFromCache || answer.onlineSongId != awaitedSongId_)
        return;
    awaitedSongId_.reset();
    const MediaItemPtr item = currentMediaItem();
    if (!item || answer.onlineSongId != item->onlineSongId())
        return;
    if (std::exchange(isServerMissed_, false)) {
        if (isAtSameServer(answer))
            return;
    } else if (answer.song && isAddressNew_) { // where it has failed as well
        // Behind a log-in no other song is better off, but one may be missing behind a page of its own.
        const bool isLate =
            maySound() && unansweredSince_ && RunLoop::now() - *unansweredSince_ >= httpPatience.listener;
        isAddressNew_ = false;
        if (!cameWith_ || isLate || !failure_.isFaultOfTheWay() || !asksAgain(item->onlineSongId()))
            giveUp(*item);
        return;
    }
    if (!isPlayingLocalMusic_ && answer.isUnanswered) {
        if (answer.statusOnTheWay != 0)
            failure_ = {RaKErrNetwork, answer.statusOnTheWay};
        if (asksAgain(item->onlineSongId()))
            return;
    }
    if (isPlayingLocalMusic_ || !item->isMusicFromNetwork()) { // its downloaded file is damaged
        const QUrl url = answer.song ? MediaItem(*answer.song, false).url() : QUrl();
        if (!isWebAddress(url) || needHintWhenPlayOnlineMediaItem())
            return goOnWithoutUrl(*item);
        isAddressNew_ = true;
        return streamInPlaceOfFile(item, url);
    }
    const QString name = item->identifier();
    if (answer.song) {
        item->updateMediaItemWithOnlineMusicInfo(*answer.song);
        failure_ = {RaKErrNetwork, BadAnswer}; // when there is no address in it
    }
    if (!answer.song || !isWebAddress(item->url()))
        return goOnWithoutUrl(*item);
    // After a failure it goes on where it stopped.
    const Milliseconds position = progress();
    close();
    playerProgress_ = position;
    isAddressNew_ = true;
    serverSoughtAt_ = RunLoop::now();
    playOnlineMediaItem(item);
    if (item->identifier() != name)
        notifyItemChanged(item); // a link knew its number alone
    if (playbackServices().isFavoriteOnlineSong(item->onlineSongId()))
        playbackServices().updateFavoriteOnlineSong(*answer.song);
}

// The engine goes on asking the server that it has, but the song may have moved to another one. When that
// can't be reached either there is no third: a service may name one dead server after another.
void AuMusicPlayer::seekOtherServer(const MediaItem &item) {
    constexpr auto Pause = 30s;
    const bool isDue = !serverSoughtAt_ || RunLoop::now() - *serverSoughtAt_ >= Pause;
    if (!isDue || awaitedSongId_ || item.onlineSongId() <= 0)
        return;
    serverSoughtAt_ = RunLoop::now();
    isServerMissed_ = true;
    requestUrl(item);
}

void AuMusicPlayer::stopSeekingServer() {
    serverSoughtAt_.reset();
    if (std::exchange(isServerMissed_, false))
        awaitedSongId_.reset();
}

// True when the engine goes on waiting for the server that it has. That isn't asked for another path either,
// as long as it can't be reached.
bool AuMusicPlayer::isAtSameServer(const UrlListAnswer &answer) {
    if (answer.isUnanswered)
        serverSoughtAt_.reset();
    const QUrl url = answer.song ? MediaItem(*answer.song, false).url() : QUrl();
    return !isWebAddress(url) || (isAddressNew_ && !wasHeard()) ||
           (url.scheme() == streamedFrom_.scheme() && url.authority() == streamedFrom_.authority());
}

// Whoever hears nothing waits for the service as long as for a song's server. Each pause is as long as all
// the waiting before it, but short enough for a listener; the play button and another network end it.
bool AuMusicPlayer::asksAgain(int onlineSongId) {
    constexpr Milliseconds ShortestPause = 3s;
    const Milliseconds longestPause = maySound() ? Milliseconds(10s) : Milliseconds(5min);
    unansweredSince_ = unansweredSince_.value_or(RunLoop::now());
    const Milliseconds waited = RunLoop::now() - *unansweredSince_;
    const Milliseconds patience = httpPatience.listener - waited;
    if (failure_.isNoFaultOfTheSong() || RaNetworkSwitcher::shared().warnning() ||
        (patience <= 0s && !isKeptWithoutNetwork()))
        return false;
    awaitedSongId_ = onlineSongId;
    const Milliseconds pause = std::clamp(waited, ShortestPause, longestPause);
    askingAgain_ = RunLoop::after(patience > 0s ? std::min(pause, patience) : pause,
                                  [onlineSongId] { playbackServices().requestDownloadUrl(onlineSongId); });
    return true;
}

void AuMusicPlayer::askAtOnce() {
    if (!askingAgain_.isActive() || !awaitedSongId_)
        return;
    askingAgain_.cancel();
    unansweredSince_.reset();
    playbackServices().requestDownloadUrl(*awaitedSongId_);
}

// While nobody listens, or no other song could be had either, the present one waits as long as it takes.
bool AuMusicPlayer::isKeptWithoutNetwork() const {
    return !maySound() || failure_.isFaultOfTheWay() ||
           !GeneralParameter::sharedParameter().hasActiveNetwork();
}

void AuMusicPlayer::goOnWithoutUrl(const MediaItem &item) {
    if (cameWith_ && !failure_.isNoFaultOfTheSong())
        return skipItem();
    notifyBufferCompleted();
    tellWhyItStopped(item, failure_);
    setStatusSoon(Failed);
}

void AuMusicPlayer::collectedSongListChanged(const SongsCollectionChange &change) {
    constexpr int FavoriteSongs = 101;
    if (!playList_ || playList_->kind != ListKind::OnlineMusic ||
        playList_->onlinemusicType != FavoriteSongs || playList_->listid != change.onlineListId)
        return;
    if (change.collectOperation == CollectOperation::Removed) {
        QList<MediaItemPtr> left = playCollection_.items();
        left.removeIf([&](const auto &item) { return item->onlineSongId() == change.onlineSongId; });
        takeSongsOfList(left);
    } else if (change.collectOperation == CollectOperation::Added && change.song) {
        playCollection_.appendMediaItem(std::make_shared<MediaItem>(*change.song, true));
    }
}
