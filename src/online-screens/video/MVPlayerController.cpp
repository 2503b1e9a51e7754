/*
 * Drives the one shared video player and turns its callbacks into what the controls show. watch()
 * pauses the music, hands over the addresses, which begins the loading, and then presents the
 * screen, so the player may answer before the view exists. The large centre button doubles as a
 * state: while it is visible, the video waits for the user. The back buttons, Escape, the end of
 * the video and a failure lead to backFromCurrentController(), which does its work once.
 */
#include "online-screens/video/MVPlayerController.h"

#include "foundation/text/Dates.h"
#include "library/records/OnlineMusicInfoModel.h"
#include "online-screens/video/MVControlsView.h"
#include "online-screens/video/MVPlayerViews.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/RunLoop.h"
#include "platform/desktop/ScreenSaver.h"
#include "platform/ui/input/UIGestureRecognizer.h"
#include "platform/ui/views/UIActivityIndicatorView.h"
#include "platform/ui/window/Application.h"
#include "platform/ui/window/UIWindow.h"
#include "playback/device/DeviceVolume.h"
#include "playback/device/PeripheralsOfDevice.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/proxy/RaMediaPlayerProxy.h"
#include "ui-kit/alerts/RaToast.h"
#include "ui-kit/controls/RaSlider.h"
#include "video/VideoNotices.h"

namespace {

RaAVPlayer &videoPlayer() {
    return RaAVPlayer::sharedMVPlayer();
}

// Gives 0 while the duration isn't known, which also avoids dividing by zero. 30 seconds of 120
// are 0.25, and a time past the end is held at 1.
double shareOfVideo(double seconds) {
    const double duration = videoPlayer().playerItemDuration();
    return duration > 0 ? std::clamp(seconds / duration, 0.0, 1.0) : 0;
}

} // namespace

void MVPlayerController::watch(const QStringList &addresses, int selected, const QString &songName) {
    const auto *window = UIWindow::keyWindow();
    const auto root = window ? window->rootViewController() : nullptr;
    // Checked before anything is touched, so the music plays on when there is nowhere to present,
    // nothing to play or a video already on the screen.
    if (!root || addresses.isEmpty() ||
        dynamic_cast<MVPlayerController *>(root->presentedViewController().get()))
        return;
    AuMusicPlayer::sharedMusicPlayer().pause();
    const auto screen = make<MVPlayerController>();
    screen->setMVList(addresses, selected);
    screen->setSongName(songName);
    root->present(screen, true);
}

void MVPlayerController::watchVideoOf(const OnlineMusicInfoModel &song) {
    QStringList addresses;
    // Prepending turns the order round: a, b, c becomes c, b, a, and the last index, 2, selects a,
    // the song's first video. Without videos the index is -1, but watch() returns on the empty
    // list before using it.
    for (const auto &video : song.mv_list)
        addresses.prepend(video.url);
    watch(addresses, static_cast<int>(addresses.size()) - 1, song.song_name);
}

void MVPlayerController::setMVList(const QStringList &addresses, int selected) {
    addresses_ = addresses;
    if (selected < 0 || selected >= addresses.size())
        return;
    selected_ = selected;
    setupMVPlayer();
}

void MVPlayerController::setupMVPlayer() {
    // The player is shared, so this screen makes itself the delegate before loading, or the first
    // callbacks would miss it.
    videoPlayer().setPlayerDelegate(weak(this));
    videoPlayer().prepareToPlay(QUrl(addresses_[selected_]));
}

void MVPlayerController::setSongName(const QString &name) {
    // Kept because the views may not exist yet; viewDidLoad() calls this again with the stored
    // name.
    songName_ = name;
    if (controls_)
        controls_->nameLabel->setText(name);
    if (loadingView_)
        loadingView_->setMVName(name);
}

void MVPlayerController::viewDidLoad() {
    const QRectF all = view()->bounds();
    view()->setBackground(QColor(Qt::black));
    view()->setClipsToBounds(true);
    playerView_ = view()->add<MVPlayerView>(all);
    controls_ = view()->add<MVControlsView>(all);
    // Added last, it covers the controls until setupPlayerView() removes it, which is why it has a
    // back button of its own.
    loadingView_ = view()->add<RaMVLoadingView>(all);
    for (const auto &layer : view()->subviews())
        layer->setAutoresizing(Flexible::Width | Flexible::Height);
    controls_->volumeSlider->setProgress1Value(DeviceVolume::getVolume());
    setSongName(songName_);
    connectControls();
    observeDevice();
}

void MVPlayerController::connectControls() {
    const auto onTap = [this](UIButton &button, std::function<void()> action) {
        button.addTarget(
            weak(this),
            [this, action](UIControl &) {
                // A tap restarts the countdown, so the bars stay while they are used. It comes
                // before the action so that leaving can still cancel it.
                setupTimer();
                action();
            });
    };
    onTap(
        *controls_->backButton, [this] { backFromCurrentController(); });
    onTap(
        loadingView_->returnButton(), [this] { backFromCurrentController(); });
    onTap(
        *controls_->playButton, [this] { playOrPause(); });
    onTap(
        *controls_->centerPlayButton, [this] { playOrPause(); });
    onTap(
        *controls_->qualityButton, [this] { showQualityMenu(); });
    onTap(
        *controls_->volumeButton, [this] { controls_->toggleVolumePanel(); });
    playerView_->addGestureRecognizer(make<UIGestureRecognizer>(
        UIGestureRecognizer::Tap, weak(this),
        [this](UIGestureRecognizer &) { showToolBar(!controls_->showsBars()); }));

    // The first function only writes the time that belongs to the slider's position; seeking is
    // left to the second.
    controls_->playbackSlider->addTarget(
        weak(this),
        [this](double share) {
            setupTimer();
            controls_->progressLabel->setText(
                FormatOutputTime::formatDisplayString(share * videoPlayer().playerItemDuration()));
        },
        [](double share) { videoPlayer().seekToTime(share * videoPlayer().playerItemDuration()); });
    controls_->volumeSlider->addTarget(
        weak(this),
        [this](double volume) {
            setupTimer();
            DeviceVolume::setVolume(static_cast<float>(volume));
        },
        nullptr);
}

void MVPlayerController::observeDevice() {
    DeviceVolume::shared().addListener();
    device_.push_back(Notices::hardwareVolumeChangedByUser.observe(
        [this](float volume) { controls_->volumeSlider->setProgress1Value(volume); }));
    // Each of these pauses the video and shows the centre button, and nothing resumes it until the
    // user does.
    for (const auto &interruption :
         {Notices::WillResignActive, Notices::DidEnterBackground, Notices::HeadsetRemovedNotification})
        device_.push_back(interruption.observe([this] { waitForUser(); }));
    device_.push_back(Notices::NewCallingNotification.observe([this](bool isCalling) {
        if (isCalling) {
            // A second notice of the same call finds the video already paused; with a plain
            // assignment it would wipe out the true from the first.
            wasPlayingBeforeCall_ |= videoPlayer().isPlaying();
            waitForUser();
        } else if (std::exchange(wasPlayingBeforeCall_, false)) {
            // The exchange has cleared the flag, so a video that was paused before the call stays
            // paused, and a repeated end of the call starts nothing.
            videoPlayer().play();
        }
    }));
}

void MVPlayerController::viewWillAppear(bool) {
    Application::setStatusBarStyle(Application::StatusBarStyle::Light);
    if (loadingView_)
        loadingView_->loadingIndicator().startAnimating();
}

void MVPlayerController::viewDidAppear(bool) {
    hasAppeared_ = true;
}

void MVPlayerController::setupPlayerView(RaAVPlayer &player) {
    // Asking for the view loads it if it isn't there yet; the lines below need playerView_ and
    // controls_.
    view();
    playerView_->setPlayer(player);
    Notices::MVPlayerStatusChangedNotification.post(true);
    controls_->durationLabel->setText(FormatOutputTime::formatDisplayString(player.playerItemDuration()));
    playerPlaybackProgress(0);
    if (loadingView_)
        std::exchange(loadingView_, nullptr)->removeFromSuperview();
}

void MVPlayerController::playerReadyToPlay() {
    controls_->durationLabel->setText(
        FormatOutputTime::formatDisplayString(videoPlayer().playerItemDuration()));
    playUnlessUnseen();
    setupTimer();
}

// Runs when the video is ready and after each load in between. If the application is inactive or
// the centre button is visible, it stays paused, so a pause by the user or an interruption
// outlasts the loading.
void MVPlayerController::playUnlessUnseen() {
    controls_->loadingIndicator->stopAnimating();
    if (Application::isActive() && controls_->centerPlayButton->hidden())
        videoPlayer().play();
    else
        waitForUser();
}

void MVPlayerController::waitForUser() {
    videoPlayer().pause();
    controls_->loadingIndicator->stopAnimating();
    controls_->centerPlayButton->setHidden(false);
}

void MVPlayerController::playOrPause() {
    if (videoPlayer().isPlaying())
        return waitForUser();
    // The button has to go before playing, since playUnlessUnseen() would otherwise take the video
    // as still waiting.
    controls_->centerPlayButton->setHidden(true);
    videoPlayer().play();
}

void MVPlayerController::playerDidPlay() {
    ScreenSaver::stayAwake(AwakeFor::Video, true);
    controls_->centerPlayButton->setHidden(true);
    controls_->loadingIndicator->stopAnimating();
    controls_->playButton->setImage(UIImage::named("Pause"));
}

void MVPlayerController::playerDidPause() {
    ScreenSaver::stayAwake(AwakeFor::Video, false);
    controls_->playButton->setImage(UIImage::named("播放键"));
}

// Pauses without showing the centre button, unlike waitForUser(), so that playerAssetLoadFinish()
// can go on by itself.
void MVPlayerController::playerAssetLoading() {
    videoPlayer().pause();
    controls_->loadingIndicator->startAnimating();
}

void MVPlayerController::playerPlaybackProgress(double seconds) {
    // While the user moves the slider, reports from the player would pull it back.
    if (controls_->playbackSlider->isMovingPosition())
        return;
    controls_->progressLabel->setText(FormatOutputTime::formatDisplayString(seconds));
    controls_->playbackSlider->setProgress1Value(shareOfVideo(seconds));
}

void MVPlayerController::playerLoadProgress(float seconds) {
    controls_->playbackSlider->setProgress2Value(shareOfVideo(seconds));
}

void MVPlayerController::playerDidFail(const VideoError &error) {
    RaToast::showWithText(error.description);
    // A screen that is still on its way in isn't dismissed at once; it leaves a second later.
    if (hasAppeared_)
        backFromCurrentController();
    else
        leaving_ = RunLoop::after(std::chrono::seconds(1), [this] { backFromCurrentController(); });
}

void MVPlayerController::showToolBar(bool shows) {
    controls_->setShowsBars(shows);
    Application::setStatusBarHidden(!shows, true);
    if (shows)
        setupTimer();
    else
        hidingBars_.cancel();
}

// Replaces the countdown that is running, so the four seconds count from the latest use. After
// leaving none is begun, as it would hide the status bar again.
void MVPlayerController::setupTimer() {
    if (!hasLeft_)
        hidingBars_ = RunLoop::after(
            std::chrono::seconds(4), [this] { showToolBar(false); });
}

void MVPlayerController::showQualityMenu() {
    constexpr double Width = 128, Row = 48;
    const auto menu = make<ContextMenu>({}, view(), ContextMenu::Style::List);
    menu->setDelegate(weak(this));
    menu->setRowHeight(Row);
    // Three qualities give a height of 3 * 48 + 20 = 164, at the right edge below the quality
    // button.
    menu->setVisbleFrame({view()->bounds().width() - Width, 46, Width, Row * numberOfMenuItems(*menu) + 20});
    menu->setContentInset({2, 18, 2, 2});
    menu->setBackgroundImage(UIImage::named("bkg_menu_drop_down"));
    menu->show();
}

std::optional<MenuItemDescription> MVPlayerController::descriptionAtIndex(ContextMenu &, int index) {
    return MenuItemDescription{.title = songName_,
                               .command = index,
                               .state = index == selected_ ? MenuItemState::Marked : MenuItemState::Normal};
}

void MVPlayerController::handleCommand(ContextMenu &, int command) {
    // Choosing the current quality changes nothing, and a menu that outlives the screen must not
    // start the player again.
    if (command == ContextMenu::NoCommand || command == selected_ || hasLeft_)
        return;
    videoPlayer().stop();
    selected_ = command;
    playerPlaybackProgress(0);
    playerLoadProgress(0);
    setupMVPlayer();
    // Hidden even if the old quality was paused, because playUnlessUnseen() starts the new one
    // only without this button. It plays from the beginning.
    controls_->centerPlayButton->setHidden(true);
    controls_->loadingIndicator->startAnimating();
}

bool MVPlayerController::escapePressed() {
    backFromCurrentController();
    return true;
}

void MVPlayerController::backFromCurrentController() {
    // Stopping or dismissing may lead back here, and the user may tap twice; only the first call
    // gets past this line.
    if (std::exchange(hasLeft_, true))
        return;
    videoPlayer().stop();
    ScreenSaver::stayAwake(AwakeFor::Video, false);
    hidingBars_.cancel();
    // Ends the observations, so a headset or call notice can't act on the shared player once this
    // screen has left.
    device_.clear();
    Notices::MVPlayerStatusChangedNotification.post(false);
    Application::setStatusBarHidden(false, true);
    dismiss(true);
}
