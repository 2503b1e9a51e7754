#include "foundation/FoundationServices.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/Bundle.h"
#include "platform/core/Values.h"
#include "playback/PlaybackServices.h"
#include "playback/online/WebAddress.h"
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
    constexpr int cellular = 0;
    if (GeneralParameter::sharedParameter().netServiceType() != cellular || !isSettingNeedHint())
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

void AuMusicPlayer::auditionUrlObtained(const QVariantMap &answer) {
    const MediaItemPtr item = currentMediaItem();
    if (!item || !item->isMusicFromNetwork() ||
        Values::integer(answer.value(QStringLiteral("IdentifierOfMediaItem"))) != item->onlineSongId())
        return;
    if (isWebAddress(item->url()) && status_ != Idle && status_ != Failed)
        return; // it is being played already
    const QVariant song = answer.value(QStringLiteral("OnlineMuslicInfo"));
    if (!song.isValid()) {
        skipItem();
        return;
    }
    item->updateMediaItemWithOnlineMusicInfo(song.value<OnlineMusicInfoModel>());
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
        playbackServices().updateFavoriteOnlineSong(song.value<OnlineMusicInfoModel>());
}

void AuMusicPlayer::collectedSongListChanged(const QVariantMap &change) {
    constexpr int favoriteSongs = 101;
    const auto number = [&](const char *key) {
        return Values::integer(change.value(QString::fromLatin1(key)));
    };
    if (!playList_ || playList_->kind != ListKind::OnlineMusic ||
        playList_->onlinemusicType != favoriteSongs || playList_->listid != number("OnlineListId"))
        return;
    const auto operation = number("collectOperation");
    if (operation < 0) {
        playCollection_.removeObjectWithSongId(static_cast<int>(number("IdentifierOfMediaItem")));
        if (playCollection_.itemCount() == 0)
            playDefaultSong();
        else if (!currentMediaItem())
            preparePlayMediaItem(playCollection_.mediaItemAtIndex(0), 0);
    } else if (const QVariant song = change.value(QStringLiteral("OnlineSongInfo"));
               operation > 0 && song.isValid()) {
        playCollection_.appendMediaItem(
            std::make_shared<MediaItem>(song.value<OnlineMusicInfoModel>(), true));
    }
}
