/*
 * Follows the window between active, inactive and background, and measures the time spent in the
 * background and playing there. Notices drive the handlers; appState_ tells a return from the
 * background from a mere change of focus, while becomeActive_ decides whether playback changes are
 * counted. Going into the background, terminating and the emergency save share saveState().
 */
#include "account/RaUser.h"
#include "account/favourites/FavouritesSync.h"
#include "account/favourites/ListCollector.h"
#include "account/favourites/SongsCollector.h"
#include "foundation/application/AppUtil.h"
#include "foundation/application/RaCrantab.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "foundation/statistics/StayTimeHelper.h"
#include "foundation/storage/RaSerialization.h"
#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/desktop/LocalNotice.h"
#include "playback/device/DeviceVolume.h"
#include "playback/device/PeripheralsOfDevice.h"
#include "playback/player/AuMusicPlayer.h"
#include "player-screens/lock-screen/LockedScreenInfo.h"
#include "player-screens/visuals/RaSceneOwner.h"
#include "shell/app/APNS_iGetui.h"
#include "shell/app/AppDelegate.h"
#include "shell/app/PlaybackWatch.h"

// The statistics, the downloads, the caches and the pending favourites observe these notices themselves.
void AppDelegate::observeLifecycle() {
    observations_.push_back(Notices::WillResignActive.observe([this] {
        becomeActive_ = false;
        RaSceneOwner::shared().onEnterBackground();
        playback_->rememberPlace();
    }));
    observations_.push_back(Notices::DidEnterBackground.observe([this] { applicationDidEnterBackground(); }));
    observations_.push_back(
        Notices::WillEnterForeground.observe([this] { applicationWillEnterForeground(); }));
    observations_.push_back(Notices::DidBecomeActive.observe([this] { applicationDidBecomeActive(); }));
    observations_.push_back(Notices::PlayStatusChanged.observe([this] { playbackStatusChanged(); }));
}

void AppDelegate::applicationDidEnterBackground() {
    appState_ = State::Background;
    inBackground_.start();
    // Covers a song that was playing already; one that starts later is caught by
    // playbackStatusChanged().
    if (AuMusicPlayer::sharedMusicPlayer().isPlaying())
        playsInBackground_.start();
    LockedScreenInfo::sharedInstance().startShowBackgroundStateLyicOnHomeScreen();
    APNS_iGetui::shared().disable();
    saveState();
}

void AppDelegate::applicationWillEnterForeground() {
    if (const auto &refresh = outsideClients().refreshAnalyticsConfiguration)
        refresh();
    inBackground_.report(StayTimeHelper::Page::Background);
    // A pause in the background has been reported by playbackStatusChanged(), so only a song that
    // still plays is reported here.
    if (AuMusicPlayer::sharedMusicPlayer().isPlaying())
        playsInBackground_.report(StayTimeHelper::Page::BackgroundPlay);
    playsInBackground_ = {}; // a song that has failed or ended meanwhile left it behind
    LockedScreenInfo::sharedInstance().stopShowBackgroundStateLyicOnHomeScreen();
    FavouritesSync::shared().pull();
}

void AppDelegate::applicationDidBecomeActive() {
    // At the first activation the old state is Launching, and after a brief loss of focus it is
    // still Active; both skip this block.
    if (std::exchange(appState_, State::Active) == State::Background) {
        RaCrantab::shared().doCrantabAt(RaCrantab::DidResumeActive);
        LocalNotice::withdrawAll(); // the user has seen them
    }
    becomeActive_ = true;
    if (!RaNetworkSwitcher::shared().warnning())
        RaUser::updateCurrentUserInfo();
    APNS_iGetui::shared().enable();
    RaSceneOwner::shared().onEnterForground();
}

void AppDelegate::applicationWillTerminate() {
    // Null before the first stage and after a first call, so a repeated call does nothing.
    if (!playback_)
        return;
    // Work still waiting for an idle loop is tied to the old lifetime, and must not run into the
    // shutdown.
    lifetime_ = {};
    updateCheck_.cancel();
    // The observers go before playback_ is reset, because the one for WillResignActive uses it.
    // With them gone, stopping the player below can't come back into this class either.
    observations_.clear();
    // The place is noted while the player still has its song; stop() comes only after everything
    // is saved.
    playback_->rememberPlace();
    playback_.reset();
    saveState(); // a window is closed without going into the background first
    sharedSettingsDictionary()->save();
    AuMusicPlayer::sharedMusicPlayer().stop();
    Notices::WillTerminate.post();

    APNS_iGetui::shared().disable();
    LocalNotice::withdrawAll();
    AppUtil::setLyricLightAlwaysOn(false);
    shakeEnable(false);
    headset_.end();
    PeripheralsOfDevice::shared().removeHeadsetListen();
    DeviceVolume::shared().removeListener();
    RaSceneOwner::shared().onEnterBackground();
    // Comes last because it waits: by now the local state is saved and the listeners are off.
    FavouritesSync::shared().sendLastChangesAndWait();
}

void AppDelegate::saveAtOnce() {
    // May be called before the first stage or after the end, when there is no place to note.
    if (playback_)
        playback_->rememberPlace();
    saveState();
    sharedSettingsDictionary()->save();
}

void AppDelegate::saveState() {
    ListCollector::defaultCollector().save();
    SongsCollector::sharedSongsCollector().save();
    RaUser::currentActiveUser().saveUserInfo();
    // The same job runs at termination, so its name doesn't mean that the window is in the
    // background.
    RaCrantab::shared().doCrantabAt(RaCrantab::DidEnterBackground);
    RaSerialization::synchronize();
}

void AppDelegate::playbackStatusChanged() {
    // Counting begins when the window loses focus, not only in the background.
    if (becomeActive_)
        return;
    const PlaybackStatus status = AuMusicPlayer::sharedMusicPlayer().playbackStatus();
    // Pausing closes one stretch and playing opens the next. A repeated Playing leaves the running
    // clock alone, so the time already counted isn't lost.
    if (status == PlaybackStatus::Idle || status == PlaybackStatus::Paused)
        playsInBackground_.report(StayTimeHelper::Page::BackgroundPlay);
    else if (status == PlaybackStatus::Playing && !playsInBackground_.isRunning())
        playsInBackground_.start();
}
