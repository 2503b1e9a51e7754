/*
 * Keeps the now-playing screen in step with the player, the lyric and picture managers and the
 * settings. Notices subscribed in addObservers lead to handlers that read the player's state
 * afresh and pass it to the player views. When another song plays, otherItemPlays first clears
 * what belonged to the old one, then the lyric and the picture arrive separately and are dropped
 * if their song is no longer current. Between notices a timer moves the lyric, the gauge and the
 * time; updateTimer decides whether and how fast it runs, from isThere_, isActive_, the playback
 * status and lyricData_.
 */
#include "player-screens/now-playing/MusicPlayerController.h"

#include "account/favourites/SongsCollector.h"
#include "foundation/settings/RaSetting.h"
#include "library/lists/ListManager.h"
#include "lyrics/LyricManager.h"
#include "pictures/PictureManager.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/Bundle.h"
#include "playback/player/AuMusicPlayer.h"
#include "player-screens/bars/PlayerCommands.h"
#include "player-screens/bars/SleepTimer.h"
#include "player-screens/lock-screen/LockedScreenInfo.h"
#include "player-screens/now-playing/MusicPlayerPortraitView.h"
#include "player-screens/now-playing/PageView.h"
#include "themes/ThemeManage.h"

namespace {
// Serves while the player buffers or there is no lyric. The time texts change once a second, so
// they are at most about a tenth of a second late.
constexpr Milliseconds ScreenTick{100};
constexpr Milliseconds MovingLyricTick{50}; // its rows then move about a pixel at a time
} // namespace

void MusicPlayerController::addObservers() {
    // The handlers capture a bare this, so observations_ must not outlive the controller.
    const auto keep = [this](Observation observation) { observations_.push_back(std::move(observation)); };
    const auto setActive = [this](bool active) {
        isActive_ = active;
        applyShownState();
    };
    // timerScheduled draws the position once even when the song has just paused, since updateTimer
    // then cancels the timer and no further tick would come.
    const auto statusChanged = [this] {
        updatePlayPauseButtonStatus();
        updateRotations();
        timerScheduled();
        updateTimer();
    };
    keep(Notices::WillResignActive.observe([=] { setActive(false); }));
    keep(Notices::DidBecomeActive.observe([=] { setActive(true); }));
    // This refreshes texts, buttons and position from the current item but leaves lyric and
    // picture alone; OtherItemPlays is the notice that drops those.
    keep(Notices::PlayItemChanged.observe([this] { reloadSubViews(); }));
    keep(Notices::OtherItemPlays.observe([this] { otherItemPlays(); }));
    keep(Notices::PlayStatusChanged.observe(statusChanged));
    keep(Notices::PlayPositionJumped.observe([this] { timerScheduled(); }));
    keep(Notices::DurationUpdated.observe([this] { updatePosition(); }));
    keep(
        Notices::NotificationLyricNotify.observe([this](const LyricNotify &notice) { lyricNotify(notice); }));
    keep(Notices::PictureLoadingFinished.observe(
        [this](const PictureLoading &notice) { pictureLoaded(notice); }));
    keep(Notices::PictureSearchingFinished.observe(
        [this](const PictureSearching &notice) { pictureSearchFinished(notice); }));
    keep(Notices::SuperArtworkSize.observe([this](const MediaItemPtr &song) { artworkSizeTooLarge(song); }));
    keep(Notices::KNotificationListNotify.observe([this] { updateCollectButton(); }));
    keep(Notices::SongsCollectionChanged.observe([this] { updateCollectButton(); }));
    keep(Notices::NotificationSleepModeSatrting.observe([this] { musicPlayerView_->setSleepButton(true); }));
    keep(Notices::NotificationSleepModeEndded.observe([this] { musicPlayerView_->setSleepButton(false); }));
    keep(Notices::kNotificationSkinChanged.observe([this] { reloadViewsForThemeChanged(); }));
    // Watching the setting instead of the button keeps the button right when the mode is changed
    // elsewhere.
    keep(RaSetting::currentSettings().observeKey("repeatMode", [this](const KeyChange &) {
        musicPlayerView_->setRepeatMode(RaSetting::currentSettings().repeatMode());
    }));
}

// Works without a song too: the texts become empty and the download and favourite buttons go off.
void MusicPlayerController::reloadSubViews() {
    const auto song = AuMusicPlayer::shared().currentMediaItem();
    for (auto *one : playerViews()) {
        one->setTitleText(song ? song->title() : QString());
        one->setArtistText(song ? song->artist() : QString());
        one->setAlbumText(song ? song->album() : QString());
    }
    musicPlayerView_->setDownloadButtonDisabled(!song || !song->isMusicFromNetwork());
    musicPlayerView_->setRepeatMode(RaSetting::currentSettings().repeatMode());
    musicPlayerView_->setSleepButton(SleepTimer::shared().isRunning());
    updatePlayPauseButtonStatus();
    updateRotations();
    updateCollectButton();
    updatePosition();
}

// The application asks for the new song's picture, which the bars and the desktop show too.
void MusicPlayerController::otherItemPlays() {
    // A song that follows by itself has no direction yet and counts as the next one. While the
    // screen isn't there the direction is left as it is.
    if (isThere_ && pictureDirection_ == PictureDirection::None)
        pictureDirection_ = PictureDirection::Forward;
    // An answer that is still to come would offer the song before.
    downloadAddresses_ = {};
    // heldGauge_ is emptied before the thumb is let go, so if that leads to sliderThumbHoldEnd it
    // doesn't take it for a cancelled drag.
    if (const auto gauge = std::exchange(heldGauge_, {}).lock())
        gauge->letGoOfThumb(); // it was held for the song before
    musicPlayerView_->setCacheValue(0);
    // This also ends a change of the old lyric's time offset, see setLyric.
    setLyric(nullptr);
    // With a song the old picture stays up until pictureLoaded brings another. Without one there
    // is nothing to wait for, so texts and picture are cleared below.
    if (const auto song = AuMusicPlayer::shared().currentMediaItem())
        return LyricManager::shared().loadLyric(song);
    reloadSubViews();
    pictureLoad_ = {};
    showPicture({}, {});
}

// Both answers come later as notices, to lyricNotify and pictureLoaded.
void MusicPlayerController::loadLyricAndPicture() {
    if (const auto song = AuMusicPlayer::shared().currentMediaItem()) {
        LyricManager::shared().loadLyric(song);
        PictureManager::shared().loadPictureWithMediaItem(song);
    }
}

void MusicPlayerController::updatePlayPauseButtonStatus() {
    for (auto *one : playerViews())
        one->setPlayPauseButtonState(AuMusicPlayer::shared().isPlaying());
}

// Three cases: neither playing nor paused turns the covers back to their start; playing in sight
// lets them turn; paused, or playing out of sight, stops them where they are, so that they can go
// on from the same angle.
void MusicPlayerController::updateRotations() {
    const auto status = AuMusicPlayer::shared().playbackStatus();
    for (auto *page : musicPlayerView_->pages())
        if (status != PlaybackStatus::Playing && status != PlaybackStatus::Paused)
            page->resetSubViewsRotation();
        else if (status == PlaybackStatus::Playing && isThere_ && isActive_)
            page->resumeSubViewsRotation();
        else
            page->pauseSubViewsRotation();
}

void MusicPlayerController::updateCollectButton() {
    const auto song = AuMusicPlayer::shared().currentMediaItem();
    musicPlayerView_->setCollectButtonOn(song && SongsCollector::shared().isIncludeMediaItem(*song));
}

void MusicPlayerController::updatePosition() {
    // The player counts in seconds with a fraction, the views in whole milliseconds: 12.3456
    // becomes 12346.
    showPosition(qRound(AuMusicPlayer::shared().currentTime() * 1000), true);
}

// With force everything is redrawn, as after a seek or a new lyric. Without it only the view on
// show gets the new time, and the gauge and texts wait for the second or the duration to change.
void MusicPlayerController::showPosition(int milliseconds, bool force) {
    if (force)
        redrawLyrics(milliseconds);
    else
        viewOnShow().setCurPlayingTime(milliseconds, false);
    const int duration = AuMusicPlayer::shared().duration();
    const std::pair seconds(milliseconds / 1000, duration);
    // Ticks at 61020 and 61120 ms both give second 61, so the later one stops here. The order
    // counts: while the gauge is held shownSeconds_ isn't touched, and with force the exchange
    // still records what is being drawn.
    if (!heldGauge_.expired() || (std::exchange(shownSeconds_, seconds) == seconds && !force))
        return;
    musicPlayerView_->setPlayedTimeText(seconds.first);
    musicPlayerView_->setDurationTimeText(duration);
    // Taken from the milliseconds, not the cut second: 61500 ms of 245 seconds gives about 0.251.
    // An unknown duration gives 0, and a time past the end stays at 1.
    musicPlayerView_->setGuageValue(duration > 0 ? std::min(1.0, milliseconds / 1000.0 / duration) : 0);
}

// Has to be called after each change of what it reads: presence, activity, playback status or
// lyric.
void MusicPlayerController::updateTimer() {
    const auto &player = AuMusicPlayer::shared();
    const bool plays = player.playbackStatus() == PlaybackStatus::Playing;
    if (!isThere_ || !isActive_ || !(plays || player.isBuffering()))
        return timer_.cancel();
    // The new timer replaces the old one and starts a full interval from now, which seekTo relies
    // on.
    timer_ = RunLoop::every(plays && lyricData_ ? MovingLyricTick : ScreenTick, [this] { timerScheduled(); });
}

void MusicPlayerController::timerScheduled() {
    if (!isThere_ || !isActive_)
        return;
    auto &player = AuMusicPlayer::shared();
    // The rest of this tick still runs, so the place where the song stopped is shown.
    if (player.playbackStatus() != PlaybackStatus::Playing && !player.isBuffering())
        timer_.cancel();
    // The buffer comes in percent and the gauge wants a fraction, so 40 becomes 0.4. For other
    // songs the 0 set by otherItemPlays stays.
    if (const auto song = player.currentMediaItem(); song && song->isMusicFromNetwork())
        musicPlayerView_->setCacheValue(player.currentBufferPercent() / 100.0);
    showPosition(qRound(player.currentTime() * 1000), false);
}

void MusicPlayerController::setLyric(const LyricDataPtr &lyric) {
    // The old lyric must finish its change of time offset before it is let go; false from that
    // brings up the tip. lyricData_ already holds the new lyric by then.
    if (const auto old = std::exchange(lyricData_, lyric); old && !old->finishChangeTimeOffset())
        setTipsInfoText(Bundle::text("Save Lyric Failed"));
    LockedScreenInfo::shared().replaceLyric(lyric);
    for (auto *one : playerViews())
        one->setLyricData(lyric);
    // The views have just got a lyric and need the present time for it, and the length of the tick
    // depends on whether there is one.
    updatePosition();
    updateTimer();
}

void MusicPlayerController::lyricNotify(const LyricNotify &notice) {
    if (!isCurrentSong(notice.mediaItem))
        return;
    if (notice.changesLyric())
        return setLyric(notice.unformattedData);
    if (notice.action == LyricAction::SearchResults)
        return lyricCommands_.lyricSearchResultCome(notice.xmlLyric);
    // Any action that reaches this point and isn't one of the two named gets the tip for a failed
    // download, so a new action needs its own case above.
    setTipsInfoText(Bundle::text(notice.action == LyricAction::NothingFound
                                     ? "Lyric Search Sucess But No Lyric"
                                 : notice.action == LyricAction::SearchFailed ? "Lyric Search Failed"
                                                                              : "Lyric Download Failed"));
}

void MusicPlayerController::pictureLoaded(const PictureLoading &notice) {
    if (!isCurrentSong(notice.mediaItem))
        return;
    // An unset value means that no download result was given, which isn't a failure.
    if (!notice.downloadSucceeded.value_or(true))
        return setTipsInfoText(Bundle::text("Picture Download Failed"));
    const auto &path = notice.pictureFilePath;
    // Let go before the comparison, so that an earlier load can't replace the picture even when
    // this notice needs no new one.
    pictureLoad_ = {};
    // The same file is already on show. The Embedded marker proves nothing, since it can stand for
    // the picture inside any song, and neither does an empty path.
    if (!path.isEmpty() && path != PictureMarker::Embedded && path == lastLoadPictureFilePath_)
        return;
    // Loading takes time, so the song is checked again when the picture is ready.
    const auto show = [this, path, song = notice.mediaItem](const UIImage &picture) {
        if (isCurrentSong(song))
            showPicture(picture, path);
    };
    PictureManager::shared().loadImage(path, notice.mediaItem, musicPlayerView_->picturePixels(),
                                       {pictureLoad_, show});
}

void MusicPlayerController::showPicture(const UIImage &picture, const QString &path) {
    // The path is noted when the picture is shown, not when it is asked for, so a load that was
    // dropped can be asked for again.
    lastLoadPictureFilePath_ = path;
    picture_ = picture;
    for (auto *one : playerViews())
        one->setAlbumCover(picture, pictureDirection_);
    // A direction serves for one picture; another one for the same song then comes without it.
    pictureDirection_ = PictureDirection::None;
}

void MusicPlayerController::pictureSearchFinished(const PictureSearching &notice) {
    if (!isCurrentSong(notice.mediaItem))
        return;
    if (!notice.searchDownloaded)
        setTipsInfoText(Bundle::text("Picture Search Failed"));
    else if (notice.pictureInfoOfSong.pictureInfoCacheItems.isEmpty())
        setTipsInfoText(Bundle::text("No Picture Searched"));
    else
        lyricCommands_.popupPictureChangePanel(notice.pictureInfoOfSong, notice.searchDefaultText);
}

// It goes without, and the picture isn't offered any more, until its file has a smaller one.
void MusicPlayerController::artworkSizeTooLarge(const MediaItemPtr &song) {
    if (!song->embededPicExist())
        return; // the player's bar has asked for it, too
    PictureInfoOfSong::changeCacheFile(song->identifier(), [](PictureInfoOfSong &record) {
        record.removeCacheItemWithPictureName(PictureMarker::Embedded);
        record.use({});
    });
    // Once this is cleared, a second notice for the song ends at the check above and the tip isn't
    // repeated.
    song->setEmbededPicExist(false);
    ListManager::sharedListManager().updateSongInfo(song->songId(), false);
    setTipsInfoText(Bundle::text("Super Large Size"));
}
