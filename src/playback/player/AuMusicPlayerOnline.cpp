#include "foundation/FoundationServices.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/network/WebAddress.h"
#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/Bundle.h"
#include "platform/core/Values.h"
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
    shouldAutoPlay_ = true;
    steps_.clear();
    if (!playList_) {
        const auto list =
            std::make_shared<ListTypeNormal>(item->songId(), QString(), 1, 0, ListKind::OnlineMusic);
        setPlayerList(list, {item});
    } else if (shouldInsertToPlayList) {
        playCollection_.appendMediaItem(item);
    }
    playOnlineMediaItem(item, true);
}

void AuMusicPlayer::playOnlineMediaItem(const MediaItemPtr &item, bool force) {
    const int id = item->onlineSongId();
    forcePlay_ = force;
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
        playbackServices().requestDownloadUrl(id); // auditionUrlObtained goes on with it
    } else if (!needHintWhenPlayOnlineMediaItem()) {
        notifyItemChanged(item);
        openFromNetwork(item, item->url());
    } else if (force) {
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
                               if (!yes || item != currentMediaItem() || currentSource_ != 0)
                                   return;
                               notifyItemChanged(item);
                               openFromNetwork(item, item->url());
                           });
}

void AuMusicPlayer::requestUrlAgain(const MediaItem &item) {
    shallPause_ |= status_ == Paused; // what stood still stays so
    playbackServices().requestDownloadUrl(item.onlineSongId());
}

void AuMusicPlayer::auditionUrlObtained(const UrlListAnswer &answer) {
    const MediaItemPtr item = currentMediaItem();
    if (!item || !item->isMusicFromNetwork() || answer.onlineSongId != item->onlineSongId())
        return;
    if (isWebAddress(item->url()) && status_ != Idle && status_ != Failed)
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
    const Milliseconds progress = status_ == Failed ? playerProgress_ : Milliseconds();
    playMediaItem(item, true);
    if (progress.count() > 0 && currentSource_ != 0) {
        playerProgress_ = progress;
        player_.setPosition(progress);
    }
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
