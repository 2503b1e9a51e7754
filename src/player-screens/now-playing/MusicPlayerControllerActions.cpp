/*
 * Carries out what the listener asks for on the now-playing screen, mostly by passing it to the
 * shared player or to a panel, menu or popover opened from the button that was tapped. A drag of
 * the position gauge goes through sliderThumbHoldBegin, positionChanged, valueChanged and
 * sliderThumbHoldEnd, and heldGauge_ marks the gauge as held in between. Seeking shows its target
 * at once and restarts the timer, while song and status changes come back as notices. A download
 * takes two steps: the request, then the answer caught by the observation in downloadAddresses_.
 */
#include "player-screens/now-playing/MusicPlayerController.h"

#include "foundation/device/DeviceDescription.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/statistics/UsageAnalytics.h"
#include "online/OnlineMusicManager.h"
#include "platform/core/Bundle.h"
#include "playback/player/AuMusicPlayer.h"
#include "player-screens/bars/PlayerCommands.h"
#include "player-screens/bars/RaPlayListController.h"
#include "player-screens/bars/SleepController.h"
#include "player-screens/bars/SleepTimer.h"
#include "player-screens/now-playing/FloatingPanel.h"
#include "player-screens/now-playing/MusicPlayerPortraitView.h"
#include "screen-framework/NavigationPopoverController.h"
#include "screen-framework/SharedScreens.h"
#include "ui-kit/menus/RaPopup.h"

namespace {

// The volume strip by itself.
class VolumeSheet : public BottomPanel {
public:
    VolumeSheet() : BottomPanel(UIImage::named("panel_background"), stripHeight()) {}
    void init() override {
        // layOutSheet uses strip_ without a null check, so the strip has to exist before the base
        // class gets a chance to lay out.
        strip_ = make<VolumePanel>({0, 0, bounds().width(), stripHeight()});
        BottomPanel::init();
        sheet().addSubview(strip_);
    }

private:
    void layOutSheet(QSizeF size) override { strip_->setFrame({{}, size}); }

    ViewPtr strip_;
};

// The gauge runs from 0 to 1 over the whole song, and the fraction of a second is cut off: 0.5 of
// 245 seconds gives 122.
int secondsAtGauge(double value) {
    return static_cast<int>(value * AuMusicPlayer::shared().duration());
}

} // namespace

void MusicPlayerController::playPause() {
    AuMusicPlayer::shared().play();
}

void MusicPlayerController::playNextSong() {
    // Set before the player is told, so that otherItemPlays finds it even if the change is
    // announced during the call; it fills in Forward only where nothing is set.
    pictureDirection_ = PictureDirection::Forward;
    AuMusicPlayer::shared().playNext();
}

void MusicPlayerController::playPrevSong() {
    pictureDirection_ = PictureDirection::Backward;
    AuMusicPlayer::shared().playPrevious();
}

void MusicPlayerController::repeatChanged() {
    // Only the tip is shown from here. The button follows the repeatMode setting, which
    // addObservers watches.
    setTipsInfoText(advanceRepeatMode());
}

void MusicPlayerController::sliderThumbHoldBegin(Slider &gauge) {
    // While this points to a living gauge, showPosition leaves the gauge and the time texts to the
    // finger.
    heldGauge_ = weak(&gauge);
}

void MusicPlayerController::positionChanged(Slider &, double value) {
    // During the drag only the text moves; the player isn't touched until valueChanged.
    musicPlayerView_->setPlayedTimeText(secondsAtGauge(value));
}

// The very end is no place that the player can seek to.
void MusicPlayerController::valueChanged(Slider &, double value) {
    // Released before the seek, or showPosition would still leave the gauge alone. It also tells
    // sliderThumbHoldEnd that the drag was not cancelled.
    heldGauge_.reset();
    // In a song of 200 seconds the right end gives 200, which is cut to 199 and sought as 199000
    // ms. With a duration of 0 the inner minimum is -1 and the outer maximum makes it 0.
    seekTo(1000 * std::max(0, std::min(secondsAtGauge(value), AuMusicPlayer::shared().duration() - 1)));
}

void MusicPlayerController::sliderThumbHoldEnd(Slider &) {
    if (std::exchange(heldGauge_, {}).lock())
        updatePosition(); // the drag was cancelled
}

void MusicPlayerController::seekTo(int milliseconds) {
    // When the player refuses, the gauge goes back to where the song really is.
    if (!AuMusicPlayer::shared().seekByMillisecond(milliseconds))
        return updatePosition();
    // The target is shown rather than currentTime, which may still be the old place.
    showPosition(milliseconds, true);
    updateTimer(); // by its next tick the engine has heard of the seek
}

void MusicPlayerController::didTapOnMainView() {
    const auto open = [this](FloatingPanel::Tool tool) {
        switch (tool) {
        case FloatingPanel::Tool::LyricAdjust:
            return lyricCommands_.lyricAdjustRequested();
        case FloatingPanel::Tool::ChangeLyric:
            return lyricCommands_.changeLyricRequested();
        case FloatingPanel::Tool::ChangePicture:
            return lyricCommands_.changePictureRequested();
        case FloatingPanel::Tool::LyricSetting:
            return lyricCommands_.changeLyricSettingRequested();
        }
    };
    // The panel lives in the view tree and gets only a weak reference to the controller, so it
    // doesn't keep that alive.
    musicPlayerView_->add<FloatingPanel>(musicPlayerView_->bounds(),
                                         Deferred<FloatingPanel::Tool>(weak(this), open));
}

void MusicPlayerController::volumeAdjustRequested() {
    musicPlayerView_->add<VolumeSheet>(musicPlayerView_->bounds());
}

void MusicPlayerController::collectOnlineSong() {
    // The answer's flag is ignored, because updateCollectButton asks the collector about whichever
    // song is current by then.
    if (const auto song = AuMusicPlayer::shared().currentMediaItem())
        toggleFavourite(song, {weak(this), [this](bool) { updateCollectButton(); }});
}

void MusicPlayerController::downloadSong(UIView &sender) {
    const auto song = AuMusicPlayer::shared().currentMediaItem();
    if (!song)
        return;
    usageAnalytics().count("cmd_times", "Click_Download_Playing", 1);
    // Observed before the request goes out, so that a quick answer isn't missed. Another tap
    // replaces this observation, so one request at most is waited for.
    downloadAddresses_ = Notices::OMMessage_GetUrlListBySongId.observe(
        [this, song, button = weak(&sender)](const UrlListAnswer &answer) {
            // The menu needs its button as an anchor, and the notice may answer for another song,
            // so both are checked. The song is passed as a copy because downloadUrlReceived clears
            // the observation, and the captured pointer may go with it.
            if (const auto anchor = button.lock(); anchor && answer.onlineSongId == song->onlineSongId())
                downloadUrlReceived(answer, MediaItemPtr(song), *anchor);
        });
    OnlineMusicManager::getInstance().requestDownloadUrl(song->onlineSongId(), true);
}

void MusicPlayerController::downloadUrlReceived(const UrlListAnswer &answer, const MediaItemPtr &song,
                                                const UIView &anchor) {
    // One answer ends the wait, or a later one for the same song would open the menu again.
    downloadAddresses_ = {};
    if (answer.url_list.isEmpty())
        return setTipsInfoText(Bundle::text("Find No Download Url"));
    auto offered = OnlineMusicInfoModel::withSongId(song->onlineSongId());
    offered.song_name = song->title();
    offered.singer_name = song->artist();
    offered.album_name = song->album();
    offered.url_info = answer.url_list;
    // The song may play without a list; the menu then gets an empty list name.
    const auto &list = AuMusicPlayer::shared().playList();
    sharedScreens().downloadQualityMenu({offered, list ? list->listName : QString(),
                                         anchor.convertRect(anchor.bounds(), view().get()), *view(), true});
}

void MusicPlayerController::shareSong(UIView &sender) {
    if (const auto song = AuMusicPlayer::shared().currentMediaItem())
        sharedScreens().share({.origin = Share::Origin::PlayingSong,
                               .song = song,
                               .snapView = view(),
                               .anchor = weak(&sender).lock()});
}

void MusicPlayerController::equalizerAdjust(UIView &sender) {
    const auto screen = sharedScreens().effects();
    if (!screen)
        return;
    // These are set before the screen is shown, in the popover as well as on the navigation stack.
    screen->themeInsensitive = true;
    screen->depth = Deepest;
    screen->transitionDirection = TransitionDirection::Vertical;
    if (DeviceDescription::sharedDeviceDescription().isPad())
        popController(screen, sender);
    else if (const auto stack = sharedNavigationController())
        stack->pushViewController(screen, true);
    screen->setEnableGesture(false);
}

void MusicPlayerController::popController(const ScreenPtr &screen, const UIView &anchor) {
    constexpr double RoomForPopover = 540;
    // Above a button at the foot it covers none of the others in its row.
    const auto place = anchor.convertRect(anchor.bounds(), view().get());
    // A button whose top is at 700 gets the popover above it, with the arrow pointing down; one at
    // 200, or at exactly 540, leaves the side to the popover.
    const auto arrows = place.top() > RoomForPopover ? Arrows(Arrow::Down) : RaPopup::AnyDirection;
    NavigationPopoverController::popoverControllerWithRootController(screen)->present(place, *view(), arrows,
                                                                                      true);
}

void MusicPlayerController::showPlayingList(UIView &sender) {
    if (DeviceDescription::sharedDeviceDescription().isPad())
        make<RaPlayListController_iPad>()->showInPopover(sender);
    else
        make<RaPlayListController>()->popUp(*view());
}

void MusicPlayerController::sleepAdjust(UIView &sender) {
    // The same button switches a running timer off at once; the screen for choosing a time opens
    // only when none runs.
    if (SleepTimer::shared().isRunning())
        SleepTimer::shared().deactivateSleepTimer();
    else if (DeviceDescription::sharedDeviceDescription().isPad())
        popController(make<SleepController>(), sender);
    else
        present(make<NBaseNavigationController>(make<SleepController>()), true);
}
