/*
 * Opens an online song from the nearest place that has it: its offline copy, then the stream
 * cache, then the network. Without a web address the service is asked for one first. Where
 * cellular use isn't allowed yet, a song that the list reached by itself is passed over, and only
 * one that was asked for, or has a position to go on from, may lead to the alert.
 */
#include "foundation/FoundationServices.h"
#include "foundation/network/GeneralParameter.h"
#include "platform/core/Bundle.h"
#include "platform/net/WebAddress.h"
#include "playback/PlaybackServices.h"
#include "playback/player/AuMusicPlayer.h"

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
        present_.from = From::File;
        open(item, file);
        return true;
    }

    if (!isWebAddress(item->url())) {
        setStatusSoon(Opening);
        requestUrl(*item); // auditionUrlObtained goes on with it, perhaps at once
        // An answer at once may already have given the song up, which clears the awaited id
        // through endSilence. Unless it was asked for, start then doesn't announce it.
        return isAskedFor() || present_.start.awaitedSongId;
    }
    if (!needHintWhenPlayOnlineMediaItem()) {
        openFromNetwork(item, item->url());
        return true;
    }
    if (!isAskedFor() && present_.position.count() == 0) {
        if (!passOver())
            standStill();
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
        return giveUp(item);
    // As this isn't Network, mayWait stays false and the song doesn't wait for the line.
    present_.from = From::NetworkForFile;
    openFromNetwork(item, url);
}

void AuMusicPlayer::openFromNetwork(const MediaItemPtr &item, const QUrl &url) {
    if (mindsNetwork() && hasAllowedCellular_)
        foundationServices().showToast(Bundle::text(QStringLiteral("Audition hint for Cellar")));
    player_.SetCacheFilePath(streamMediaCacheMgr_.makePlaceForStream(item->onlineSongId()));
    open(item, url.toString(QUrl::FullyEncoded));
    // This comes after open, which replaces present_.start and with it the timer kept there.
    awaitSound();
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
                               if (item == currentMediaItem() && present_.start.source == 0)
                                   yes ? openFromNetwork(item, item->url()) : setStatusSoon(Failed);
                               // Set last, so that openFromNetwork shows no toast for the song
                               // just agreed to. A later no doesn't take back an earlier yes, and
                               // a yes counts even when another song was chosen meanwhile.
                               hasAllowedCellular_ |= yes;
                           });
}
