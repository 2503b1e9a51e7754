/*
 * Holds the skin's pages and, while the effect is on, the effect view over them, and feeds both
 * from the lyric and picture kept in its own members. viewDidLoad builds the views and reads the
 * skin before the observers are added and the first content is loaded. Appearing and disappearing
 * both go through setThere, and applyShownState derives the screen light, the rotations and the
 * timer from the flags. Turning the screen leads through viewDidLayoutSubviews, which shows or
 * hides the effect button and can end the effect.
 */
#include "player-screens/now-playing/MusicPlayerController.h"

#include "foundation/application/AppUtil.h"
#include "foundation/device/DeviceDescription.h"
#include "foundation/settings/RaSetting.h"
#include "pictures/PictureManager.h"
#include "platform/ui/controls/UIButton.h"
#include "playback/player/AuMusicPlayer.h"
#include "player-screens/now-playing/MusicPlayerPortraitView.h"
#include "player-screens/now-playing/MusicPlayerShowEffect.h"
#include "player-screens/now-playing/PageView.h"
#include "player-screens/now-playing/VisualEffectCtrlPanel.h"
#include "screen-framework/ControllerUtility.h"
#include "themes/ThemeManage.h"
#include "ui-kit/menus/PopoverControllerQueue.h"

std::shared_ptr<MusicPlayerController> MusicPlayerController::sharedMusicPlayerController() {
    // Null when no player screen is registered or when it is of another class, so callers have to
    // check.
    return std::dynamic_pointer_cast<MusicPlayerController>(ControllerUtility::musicPlayerController());
}

MusicPlayerController::~MusicPlayerController() {
    // A screen that left in the normal way has already released the light in setThere; this covers
    // one destroyed while still shown.
    if (isThere_)
        AppUtil::setLyricLightAlwaysOn(false);
}

void MusicPlayerController::init() {
    NowPlayingScreen::init();
    // Asking for the view makes it load now, so the observers are in place before the screen is
    // first shown.
    view();
}

void MusicPlayerController::viewDidLoad() {
    musicPlayerView_ = view()->add<MusicPlayerPortraitView>(view()->bounds(), weak(this));
    musicPlayerView_->setAutoresizing(Flexible::Width | Flexible::Height);
    showVisualEffectButton_ = musicPlayerView_->add<UIButton>({0, 0, 60, 60});
    showVisualEffectButton_->setBackgroundImage(UIImage::named("visualeffect_btn"));
    showVisualEffectButton_->setShowsTouch(true);
    showVisualEffectButton_->addTarget(weak(this), [this](UIControl &) { showVisualEffect(); });
    parseSkin();
    NowPlayingScreen::viewDidLoad();
    addObservers();
    reloadSubViews();
    loadLyricAndPicture();
}

void MusicPlayerController::parseSkin() {
    const auto panel = ThemeManage::shared().parseMusiePanel();
    hasDarkStatusBar_ = panel.statusBarStyle == Application::StatusBarStyle::Dark;
    musicPlayerView_->setSkinObjects(panel);
    // This has to follow setSkinObjects, because gestureTargetView prefers the main view and takes
    // the whole player view only if there is none.
    if (const auto slide = gestureForSuper())
        gestureTargetView()->addGestureRecognizer(slide);
}

void MusicPlayerController::reloadViewsForThemeChanged() {
    parseSkin();
    // The skin's views start without content, so they get the lyric and picture kept here. With no
    // direction the picture appears without a slide.
    musicPlayerView_->setLyricData(lyricData_);
    musicPlayerView_->setAlbumCover(picture_, PictureDirection::None);
    reloadSubViews();
    if (isThere_)
        applyStatusBar();
    // The new skin may show it larger.
    lastLoadPictureFilePath_.clear();
    PictureManager::shared().loadPictureWithMediaItem(AuMusicPlayer::shared().currentMediaItem());
}

std::vector<MusicPlayerView *> MusicPlayerController::playerViews() const {
    // The effect view must stay last: viewOnShow takes the last entry as the one in sight.
    if (musicPlayerEffect_)
        return {musicPlayerView_.get(), musicPlayerEffect_.get()};
    return {musicPlayerView_.get()};
}

MusicPlayerView &MusicPlayerController::viewOnShow() const {
    return *playerViews().back();
}

bool MusicPlayerController::isLying() const {
    return musicPlayerView_->bounds().width() > musicPlayerView_->bounds().height();
}

void MusicPlayerController::viewDidLayoutSubviews() {
    const double width = view()->bounds().width();
    showVisualEffectButton_->setCenter(DeviceDescription::sharedDeviceDescription().isPad()
                                           ? QPointF(width - 44, 56)
                                           : QPointF(width - 34, 46));
    // The button should be hidden exactly when the screen is upright, so equal values mean that it
    // is out of date. After a turn to landscape both are true and it is shown; later layouts find
    // false and true and skip the block.
    if (showVisualEffectButton_->hidden() == isLying()) {
        showVisualEffectButton_->setHidden(!isLying());
        musicPlayerView_->dismissRaToast();
        applyStatusBar();
    }
    // Turning upright ends the effect, unless the landscape lock is on.
    if (!isLying() && !VisualEffectCtrlPanel::isLandscapeLocked())
        stopVisualEffect();
}

bool MusicPlayerController::shouldAutorotate() const {
    return RaSetting::currentSettings().isLandscapeEnabled() &&
           !(isLying() && VisualEffectCtrlPanel::isLandscapeLocked());
}

Orientations MusicPlayerController::supportedOrientations() const {
    return {Orientation::Portrait, Orientation::LandscapeLeft, Orientation::LandscapeRight};
}

void MusicPlayerController::viewWillAppear(bool) {
    reloadSubViews();
}

void MusicPlayerController::viewDidAppear(bool) {
    setThere(true);
    PictureManager::shared().loadPictureWithMediaItem(AuMusicPlayer::shared().currentMediaItem());
}

void MusicPlayerController::viewWillDisappear(bool) {
    setThere(false);
}

void MusicPlayerController::setThere(bool there) {
    if (std::exchange(isThere_, there) == there)
        return; // it leaves before it has arrived
    pictureDirection_ = PictureDirection::None;
    // Addresses that arrive after this no longer start anything on a screen that has come or gone
    // in between.
    downloadAddresses_ = {};
    // Time is counted for one view at once. showVisualEffect and stopVisualEffect hand the
    // counting over between the two, so it has to be the view in sight that is started or stopped
    // here.
    viewOnShow().accumulateTime(there);
    applyStatusBar();
    applyShownState();
}

void MusicPlayerController::applyShownState() {
    AppUtil::setLyricLightAlwaysOn(isThere_ && isActive_);
    if (musicPlayerEffect_)
        musicPlayerEffect_->setOnScreen(isThere_);
    updateRotations();
    updatePosition();
    timerScheduled();
    updateTimer();
}

void MusicPlayerController::applyStatusBar() {
    using Application::StatusBarStyle;
    const bool isPad = DeviceDescription::sharedDeviceDescription().isPad();
    // A screen that is away brings the bar back, whatever its shape. The style below is set only
    // while it is there, so that it doesn't override the next screen's.
    Application::setStatusBarHidden(isThere_ && (bShowEffect() || (isLying() && !isPad)), false);
    if (isThere_)
        Application::setStatusBarStyle(hasDarkStatusBar_ ? StatusBarStyle::Dark : StatusBarStyle::Light);
}

void MusicPlayerController::showVisualEffect() {
    if (musicPlayerEffect_)
        return;
    Notices::NotificationOrientationStateChanged.post();
    PopoverControllerQueue::shared().clearPopoverControllers();
    musicPlayerView_->accumulateTime(false);
    musicPlayerView_->setHidden(true);
    // From here on bShowEffect is true and playerViews includes the effect, which is why the
    // subviews and the status bar are refreshed only at the end.
    musicPlayerEffect_ = view()->add<MusicPlayerShowEffect>(view()->bounds(), weak(this));
    musicPlayerEffect_->setAutoresizing(Flexible::Width | Flexible::Height);
    if (curViewName() == PlayerPage::Lyric)
        musicPlayerEffect_->showEffectLeft();
    else
        musicPlayerEffect_->showEffectTop();
    musicPlayerEffect_->setLyricData(lyricData_);
    musicPlayerEffect_->setAlbumCover(picture_, PictureDirection::None);
    musicPlayerEffect_->accumulateTime(true);
    reloadSubViews();
    applyStatusBar();
}

void MusicPlayerController::stopVisualEffect() {
    // The member is emptied first, so the updates below see only the pages and a second call
    // returns at once.
    const auto effect = std::exchange(musicPlayerEffect_, nullptr);
    if (!effect)
        return;
    effect->accumulateTime(false);
    effect->setOnScreen(false);
    effect->removeFromSuperview();
    musicPlayerView_->setHidden(false);
    // The effect can also end while the screen is away; the pages then start counting in setThere
    // on the return.
    if (isThere_)
        musicPlayerView_->accumulateTime(true);
    updatePosition();
    applyStatusBar();
}

ViewPtr MusicPlayerController::gestureTargetView() {
    const auto &main = musicPlayerView_->mainView();
    return main ? ViewPtr(main) : musicPlayerView_;
}

void MusicPlayerController::gestureBegan() {
    // The pages hold still while the screen itself is being dragged, and gestureEnd has to give
    // the scrolling back.
    musicPlayerView_->setScrollEnable(false);
}

void MusicPlayerController::gestureEnd() {
    musicPlayerView_->setScrollEnable(true);
}

UIView &MusicPlayerController::musicPlayerView() {
    return *musicPlayerView_;
}

PlayerPage MusicPlayerController::curViewName() const {
    return musicPlayerView_->curViewName();
}

void MusicPlayerController::redrawLyrics(int time) {
    // The pages under the effect are redrawn too, so they are right when it ends.
    for (auto *one : playerViews())
        one->setCurPlayingTime(time, true);
}

void MusicPlayerController::applyLyricSettings(const LyricSettings &settings) {
    musicPlayerView_->setLyricSettings(settings);
}

void MusicPlayerController::setTipsInfoText(const QString &text) {
    musicPlayerView_->setTipsInfoText(text);
}
