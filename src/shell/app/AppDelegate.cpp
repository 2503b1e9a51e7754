/*
 * Starts the application in two stages. The first sets up what the screens depend on, shows the
 * window with its root controller and posts the launch notices; the second waits for the root
 * frame's first appearance and an idle main loop, then starts the remaining services. Separately,
 * the last played list returns to the player once the songs are read, unless something is already
 * in it. Deferred work is tied to lifetime_ and observers are kept in observations_, so that the
 * end of the application can cut both off.
 */
#include "shell/app/AppDelegate.h"

#include "downloads/DownloadQueue.h"
#include "effect-settings/JoinEffectSettings.h"
#include "foundation/device/DeviceDescription.h"
#include "foundation/device/DeviceState.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/network/RaNetWorkBenchmark.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/statistics/collectors/SingleStatCollector.h"
#include "foundation/storage/LocalStorageSynchronizer.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "library-screens/SongsAhead.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "online/OnlineMusicManager.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/DispatchQueue.h"
#include "platform/ui/drawing/PicturesAhead.h"
#include "platform/ui/window/Application.h"
#include "platform/ui/window/StatusBar.h"
#include "playback/device/DeviceVolume.h"
#include "playback/device/PeripheralsOfDevice.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/LastPlaybackLocation.h"
#include "playback/queue/SplashSound.h"
#include "player-screens/bars/SleepTimer.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/MusicPlayerSlide.h"
#include "shell/app/AppPrompts.h"
#include "shell/app/AppWindow.h"
#include "shell/app/LostDownloads.h"
#include "shell/app/OutsideClients.h"
#include "shell/app/PlaybackWatch.h"
#include "shell/app/ShakeDetector.h"
#include "shell/app/SplashController.h"
#include "shell/app/SplashService.h"
#include "shell/frames/FrameNotices.h"
#include "shell/frames/NMainFrameController.h"
#include "shell/frames/NRaNavigationController.h"
#include "shell/frames/NSplitViewController.h"
#include "shell/settings/ClientUpdate.h"
#include "themes/ThemeManage.h"

namespace {

// Either hook may be unset, so each is tested on its own. The configuration is refreshed after the
// start, and again whenever the application comes to the foreground.
void startAnalytics() {
    const auto &clients = outsideClients();
    if (clients.startAnalytics)
        clients.startAnalytics({.key = ServiceConfiguration::value(QStringLiteral("analytics.key")),
                                .channel = GeneralParameter::sharedParameter().channelNumber()});
    if (clients.refreshAnalyticsConfiguration)
        clients.refreshAnalyticsConfiguration();
}

ScreenPtr splashOfToday() {
    // A null path means that there is no splash to show, and the navigation controller gets a null
    // screen.
    const QString picture = SplashController::splashPictureFilePath();
    return picture.isNull() ? nullptr : make<SplashController>(picture);
}

// It slides in smoothly the first time too.
void preparePlayer(const UIWindow &window) {
    const auto player = ControllerUtility::musicPlayerController();
    // A player that is already in a window has its size and must not be laid out again under the
    // user. Otherwise the view gets the window's bounds first, because the pictures are drawn
    // ahead for that size.
    if (!player || player->view()->window())
        return;
    player->view()->setFrame(window.bounds());
    drawPicturesAhead(*player->view());
}

} // namespace

AppDelegate::AppDelegate()
    : shake_(std::make_unique<ShakeDetector>()), lostDownloads_(std::make_unique<LostDownloads>()) {}

AppDelegate::~AppDelegate() {
    // Lets the root controller go while the delegate's other members still exist; they are
    // destroyed only after this body.
    if (window_)
        window_->setRootViewController(nullptr);
}

void AppDelegate::didFinishLaunching() {
    // The songs are read while the window is being built. The last list can only be looked up once
    // they are there, so its return hangs on this callback rather than on a fixed place in the
    // start.
    SongsAhead::shared().read({lifetime_, [this] { checkSplashThenGotoLastPlay(); }});
    observations_.push_back( // there may have been nothing to go back to
        Notices::LibraryRescued.observe([this] { checkSplashThenGotoLastPlay(); }));
    GeneralParameter::sharedParameter();
    startAnalytics();
    RaNetworkSwitcher::shared();
    RaSetting::currentSettings();
    prepareEffectSettings(); // the splash's sound or an address may play before the second stage
    LastPlaybackLocation::sharedLastPlaybackLocation().readFromSettingFile();

    const bool isPad = DeviceDescription::sharedDeviceDescription().isPad();
    // The pad starts in landscape at 1024 by 768, other devices in portrait at 320 by 568.
    window_ = make<AppWindow>(isPad ? QRectF(0, 0, 1024, 768) : QRectF(0, 0, 320, 568));
    playback_ = std::make_unique<PlaybackWatch>(*window_);
    // Needs playback_, which the observers use without a test, and must come before the notices
    // posted at the end of this method.
    observeLifecycle();
    observations_.push_back(
        Notices::NotificationMainFrameAppearedFirstly.observe([this] { watchHeadset(); }));

    window_->makeKeyAndVisible(); // first, so that the screens are laid out for its real size
    initViewControllers();
    window_->composer().makeFrame();

    // The second notice reaches applicationDidBecomeActive(), which takes the state from Launching
    // to Active and enables the push client.
    Notices::DidFinishLaunching.post();
    Notices::DidBecomeActive.post();
}

void AppDelegate::initViewControllers() {
    setStatusBarStyle(1);
    // Whichever root frame is built gets this same callback, so the second stage doesn't depend on
    // the device.
    const Deferred<> secondStage{lifetime_, [this] { executeDelayedLanunching(); }};
    if (DeviceDescription::sharedDeviceDescription().isPad()) {
        const auto split = make<NSplitViewController>();
        split->didFirstAppear = secondStage;
        window_->setRootViewController(split);
    } else {
        const auto frame = make<NMainFrameController>();
        frame->nonInbuilt = true;
        frame->didFirstAppear = secondStage;
        const auto stack = make<NRaNavigationController>(frame);
        stack->makeSplash = splashOfToday;
        window_->setRootViewController(stack);
    }
}

// Only a splash that really sounds holds the last list back; the player asks for it when that is over.
void AppDelegate::checkSplashThenGotoLastPlay() {
    // Whatever is in the player by now stays, be it the splash's sound or a song that was started
    // meanwhile.
    if (!AuMusicPlayer::sharedMusicPlayer().currentMediaItem())
        gotoSongsListPlayedRecently();
}

void AppDelegate::gotoSongsListPlayedRecently() {
    auto &player = AuMusicPlayer::sharedMusicPlayer();
    // The result has three cases. Without a list or songs the player is left alone, apart from a
    // splash sound that has to stop. With a list but no song the list is loaded and nothing is
    // prepared. With both, the song is also prepared at the time where it was left.
    const LastPlayed last = lastPlayedList();
    if (isSplashSound(player.playCollection().mediaItemAtIndex(0)) && !last.song)
        player.stop(); // nothing takes its place
    if (!last.list || last.songs.isEmpty())
        return;
    player.setPlayerList(last.list, last.songs);
    if (last.song)
        player.preparePlayMediaItem(last.song, last.song->startPlayAtTime());
}

void AppDelegate::executeDelayedLanunching() {
    // The window is tested first, so a call that comes too early doesn't use up the flag and a
    // later one still works. The work itself waits for an idle loop, to keep it out of the frame's
    // appearance.
    if (window_ && !std::exchange(isSecondStageSent_, true))
        RunLoop::whenIdle({lifetime_, [this] { finishLaunching(); }});
}

// The services belong to the main thread, and do their slow work on threads of their own.
void AppDelegate::finishLaunching() {
    SingleStatCollector::collectIssueForStartup();
    // Asked directly for a rescue that happened before this stage; the observer added next catches
    // later ones.
    AppPrompts::tellOfRescuedLibrary();
    observations_.push_back(Notices::LibraryRescued.observe(&AppPrompts::tellOfRescuedLibrary));
    observations_.push_back(Notices::SongsOutOfReach.observe(
        [](const QMap<QString, int> &songs) { AppPrompts::shared().tellOfSongsOutOfReach(songs); }));
    lostDownloads_->look();
    // The result is unused: the call is there to bring the manager into being, as is the next one.
    SongsSynchronizationManager::sharedSynchronizedManager();
    OnlineMusicManager::getInstance();
    LocalStorageSynchronizer::synchroniseLocalStorage();
    DispatchQueue::global().async([] { ThemeManage::checkTheme(); });

    DeviceVolume::shared().addListener();
    DeviceState::shared().startDeviceState();
    DownloadQueue::sharedDownloadQueue().resumeWhenAppBecameActive();

    // Waits for another idle turn, so that drawing the player doesn't lengthen this stage.
    RunLoop::whenIdle({lifetime_, [this] { preparePlayer(*window_); }});
    postAppFinishLanunching();
    RaNetWorkBenchmark::shared().enableLog(true);
    if (!DeviceDescription::sharedDeviceDescription().isPad()) // for the next start: the pad shows none
        SplashService::shared().requestSplash();
}

void AppDelegate::postAppFinishLanunching() {
    shakeEnable(RaSetting::currentSettings().isShakeSwitchEnabled());
    // The timer is kept in a member so that applicationWillTerminate() can cancel the check within
    // its 1.5 seconds.
    updateCheck_ = RunLoop::after(std::chrono::milliseconds(1500), [] {
        ClientUpdate::sharedClientUpdate().checkClientUpdate(ClientUpdate::Occasion::StartUp);
    });
    SleepTimer::clearStoredTime();
}

void AppDelegate::watchHeadset() {
    RunLoop::whenIdle({lifetime_,
                       [this] {
                           auto &device = PeripheralsOfDevice::shared();
                           // The observer is in place before listening begins, so a change
                           // reported right at the start isn't missed. The callback reads the
                           // state anew and ignores the unplugging.
                           headset_ = device.observeKey(
                               QStringLiteral("isHeadsetPlugged"),
                               [](const KeyChange &) {
                                   if (PeripheralsOfDevice::shared().isHeadsetPlugged())
                                       AppPrompts::showHeadsetTipOnce();
                               });
                           device.addHeadSetListen();
                       }});
}

void AppDelegate::shakeEnable(bool enabled) {
    shake_->setEnabled(enabled);
}

bool AppDelegate::statusBarHidden() {
    auto *window = UIWindow::keyWindow();
    // Without a key window the bar counts as hidden.
    return !window || window->statusBar().alpha() == 0;
}

void AppDelegate::setStatusBarStyle(int style) {
    using enum Application::StatusBarStyle;
    Application::setStatusBarHidden(false, false);
    Application::setStatusBarStyle(style == 0 ? Dark : Light);
}
