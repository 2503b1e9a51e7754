#include "foundation/FoundationServices.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/Bundle.h"
#include "platform/core/Values.h"
#include "platform/net/WebAddress.h"
#include "playback/PlaybackServices.h"
#include "playback/player/AuMusicPlayer.h"

using enum PlaybackStatus;

namespace {

// Whether the user wants to be asked before songs come over the cellular network.
bool isSettingNeedHint() {
    return settingOrDefault(QStringLiteral("NetChangeHint"), QStringLiteral("On")) != QLatin1String("Off");
}

} // namespace

void AuMusicPlayer::playMediaItemWithoutPlayingList(const MediaItemPtr &item, bool shouldInsertToPlayList) {
    if (!item)
        return;
    shouldAutoPlay_ = true;
    shallPause_ = false;
    steps_.clear();
    if (!playList_) {
        const auto list =
            std::make_shared<ListTypeNormal>(item->songId(), QString(), 1, 0, ListKind::OnlineMusic);
        setPlayerList(list, {item});
    } else if (shouldInsertToPlayList) {
        playCollection_.appendMediaItem(item);
    }
    playMediaItem(item, true);
}

void AuMusicPlayer::playOnlineMediaItem(const MediaItemPtr &item) {
    const int id = item->onlineSongId();
    close();
    playCollection_.setCurMediaItem(item);
    isPlayingLocalMusic_ = true;
    QString file = playbackServices().offlinePath(id);
    if (file.isEmpty())
        file = streamMediaCacheMgr_.cacheFilePath(*item);
    if (!file.isEmpty()) {
        notifyItemChanged(item);
        open(item, file);
        return;
    }

    isPlayingLocalMusic_ = false;
    if (!isWebAddress(item->url())) {
        status_ = Opening;
        requestUrl(*item); // auditionUrlObtained goes on with it
    } else if (!needHintWhenPlayOnlineMediaItem()) {
        notifyItemChanged(item);
        openFromNetwork(item, item->url());
    } else if (forcePlay_) {
        status_ = Opening;
        showHintAlertView(item);
    } else {
        skipItem();
    }
}

void AuMusicPlayer::openFromNetwork(const MediaItemPtr &item, const QUrl &url) {
    isPlayingLocalMusic_ = false;
    player_.SetCacheFilePath(StreamMediaCacheManager::filePath(item->onlineSongId()));
    open(item, url.toString(QUrl::FullyEncoded));
}

void AuMusicPlayer::streamInPlaceOfFile(const MediaItemPtr &item, const QUrl &url) {
    const QString file = currentPlayedMediaPath_;
    openFromNetwork(item, url);
    currentPlayedMediaPath_ = file; // where the play button looks first
}

void AuMusicPlayer::skipItem() {
    // A list in which nothing can be played is gone through once.
    if (++skipsInARow_ < playCollection_.itemCount()) {
        playNextByForce(false);
    } else {
        skipsInARow_ = 0;
        setStatusSoon(Idle);
    }
}

bool AuMusicPlayer::needHintWhenPlayOnlineMediaItem() const {
    if (!GeneralParameter::sharedParameter().isCellular() || !isSettingNeedHint())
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
                               if (!yes) {
                                   notifyItemChanged(item); // it is the one that the buttons now mean
                                   notifyBufferCompleted();
                                   setStatusSoon(Idle);
                                   return;
                               }
                               const Milliseconds position = playerProgress_; // of a song that broke off
                               notifyItemChanged(item);
                               openFromNetwork(item, item->url());
                               goOnAt(position);
                           });
}

void AuMusicPlayer::requestUrl(const MediaItem &item) {
    awaitedSongId_ = item.onlineSongId();
    playbackServices().requestDownloadUrl(item.onlineSongId());
}

void AuMusicPlayer::requestUrlAgain(const MediaItem &item) {
    shallPause_ |= status_ == Paused; // what stood still stays so
    if (isPlayingLocalMusic_)
        status_ = Failed; // an answer that comes at once counts too: the list goes on without a network
    requestUrl(item);
}

void AuMusicPlayer::auditionUrlObtained(const UrlListAnswer &answer) {
    // Downloads ask for addresses too, and everybody hears the answers.
    if (answer.isFromCache || answer.onlineSongId != awaitedSongId_)
        return;
    awaitedSongId_.reset();
    const MediaItemPtr item = currentMediaItem();
    if (!item || answer.onlineSongId != item->onlineSongId())
        return;
    if (isPlayingLocalMusic_ && status_ == Failed) { // its downloaded file is damaged
        const QUrl url = answer.song ? MediaItem(*answer.song, false).url() : QUrl();
        if (isWebAddress(url) && !needHintWhenPlayOnlineMediaItem())
            streamInPlaceOfFile(item, url);
        else
            skipItem();
        return;
    }
    if (!item->isMusicFromNetwork() || (isWebAddress(item->url()) && status_ != Idle && status_ != Failed))
        return; // it is being played already
    if (!answer.song) {
        skipItem();
        return;
    }
    item->updateMediaItemWithOnlineMusicInfo(*answer.song);
    if (!isWebAddress(item->url())) {
        skipItem(); // the service has none either
        return;
    }
    // After a failure it goes on where it stopped.
    const Milliseconds position = status_ == Failed ? progress() : Milliseconds();
    playMediaItem(item, true);
    goOnAt(position);
    if (playbackServices().isFavoriteOnlineSong(item->onlineSongId()))
        playbackServices().updateFavoriteOnlineSong(*answer.song);
}

void AuMusicPlayer::collectedSongListChanged(const SongsCollectionChange &change) {
    constexpr int FavoriteSongs = 101;
    if (!playList_ || playList_->kind != ListKind::OnlineMusic ||
        playList_->onlinemusicType != FavoriteSongs || playList_->listid != change.onlineListId)
        return;
    if (change.collectOperation == CollectOperation::Removed) {
        playCollection_.removeObjectWithSongId(change.onlineSongId);
        if (playCollection_.itemCount() == 0)
            playDefaultSong();
        else if (!currentMediaItem())
            preparePlayMediaItem(playCollection_.mediaItemAtIndex(0), 0);
    } else if (change.collectOperation == CollectOperation::Added && change.song) {
        playCollection_.appendMediaItem(std::make_shared<MediaItem>(*change.song, true));
    }
}
