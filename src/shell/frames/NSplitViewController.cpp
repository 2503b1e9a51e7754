/*
 * Keeps the pad's parts in place and passes requests on to the controllers that do the work.
 * viewDidLoad builds the column and the details, then the bars, then runs one layout and picks the
 * first page. Later layout passes recompute the frames from the view's bounds and compare the
 * orientation with the one stored by the pass before, so that rotation work runs only on a change.
 * The player bar is optional, and playerSlide_ exists only along with it, so either may be null.
 */
#include "shell/frames/NSplitViewController.h"

#include "foundation/settings/RaSetting.h"
#include "online/ServiceAddress.h"
#include "player-screens/now-playing/VisualEffectCtrlPanel.h"
#include "screen-framework/MusicPlayerSlide.h"
#include "screen-framework/NavigationPopoverController.h"
#include "screen-framework/SharedScreens.h"
#include "shell/frames/FrameNotices.h"
#include "shell/frames/MasterViewController.h"
#include "shell/frames/NDetailsContainerViewController.h"
#include "themes/ThemeManage.h"
#include "ui-kit/bars/TVNavigationBar.h"

namespace {

constexpr double PadTopBarHeight = 64;
constexpr double PadPlayerBarHeight = 76;
constexpr double WideMasterWidth = 176;
constexpr double NarrowMasterWidth = 88;

} // namespace

void NSplitViewController::init() {
    ControllerUtility::setRoot({}, weak(this));
}

void NSplitViewController::viewDidLoad() {
    const auto size = view()->bounds().size();
    // Set before the layout at the end of this setup, so that it finds no change and sends no
    // rotation. A square view counts as portrait.
    isLandscape_ = size.width() > size.height();
    skin_ = Notices::kNotificationSkinChanged.observe([this] { themeChanged(); });

    column_ = make<MasterViewController>();
    details_ = make<NDetailsContainerViewController>();
    column_->didSelectDetailView = {weak(this), [this](MasterRow row) { details_->setCurDetailViewID(row); }};
    setViewControllers(column_, details_);

    topBar_ = view()->add<TVNavigationBar>({0, 0, size.width(), PadTopBarHeight});
    playerBarView_ = sharedScreens().padPlayerBar(
        QRectF(0, size.height() - PadPlayerBarHeight, size.width(), PadPlayerBarHeight), weak(this));
    if (playerBarView_) {
        view()->addSubview(playerBarView_);
        playerSlide_ = make<MusicPlayerSlide>(weak(this), playerBarView_);
    }
    view()->setBackground(SkinColors::current().ground);
    // Has to follow the setup above: it uses column_, details_ and topBar_ without a null check.
    viewDidLayoutSubviews();

    // Without a service the online home would be an empty page.
    const auto first = ServiceAddress::isSet(Service::Recommend) ? MasterRow::Online : MasterRow::My;
    column_->setSelectedRow(first);
    details_->setCurDetailViewID(first);
}

void NSplitViewController::viewDidLayoutSubviews() {
    const auto all = view()->bounds();
    const bool wasLandscape = std::exchange(isLandscape_, all.width() > all.height());
    // In a view of 1024 x 768 the column is 176 wide and the details 848; in 768 x 1024 they are
    // 88 and 680.
    const double column = isLandscape_ ? WideMasterWidth : NarrowMasterWidth;
    column_->view()->setFrame({0, 0, column, all.height()});
    details_->view()->setFrame(all.adjusted(column, 0, 0, 0));
    topBar_->setFrame({0, 0, all.width(), PadTopBarHeight});
    if (playerBarView_) {
        // Only the top edge moves, so the bar spans the whole width, the column included. With a
        // height of 768 it runs from 692 to 768.
        playerBarView_->setFrame(all.adjusted(0, all.height() - PadPlayerBarHeight, 0, 0));
        playerSlide_->hostDidLayout();
    }
    // Runs on every pass; what follows the next check runs only when the orientation has flipped.
    column_->viewDidLayoutForRotate(isLandscape_);
    if (wasLandscape == isLandscape_)
        return;
    // The bounds don't tell which way the device is turned, so LandscapeRight stands for both
    // landscapes.
    const auto orientation = isLandscape_ ? Orientation::LandscapeRight : Orientation::Portrait;
    details_->viewDidRotate(orientation);
    if (const auto player = shownMusicPlayer())
        player->viewDidRotateTo(orientation);
    Notices::NotificationOrientationStateChanged.post();
}

// The top bar belongs to the screen that is shown, which dresses it anew by itself.
void NSplitViewController::themeChanged() {
    view()->setBackground(SkinColors::current().ground);
    if (playerBarView_)
        playerBarView_->loadThemElements();
    // While the player is shown, the status bar keeps its style through a skin change.
    if (!shownMusicPlayer())
        Application::setStatusBarStyle(currentTheme()->statusBarStyle());
}

void NSplitViewController::viewWillAppear(bool) {
    if (playerBarView_)
        playerBarView_->startPlayerBarProgressTimer();
}

void NSplitViewController::viewDidAppear(bool) {
    Application::setStatusBarStyle(currentTheme()->statusBarStyle());
    // The flag is set before the callbacks run, so hasAppeared() is already true inside
    // didFirstAppear.
    if (std::exchange(hasAppeared_, true))
        return;
    didFirstAppear();
    Notices::NotificationMainFrameAppearedFirstly.post();
}

void NSplitViewController::viewDidDisappear(bool) {
    if (playerBarView_)
        playerBarView_->stopPlayerBarProgressTimer();
}

Orientations NSplitViewController::supportedOrientations() const {
    // The limits below hold only while the player is shown.
    if (!shownMusicPlayer())
        return Orientations::all();
    if (!RaSetting::currentSettings().isLandscapeEnabled())
        return {Orientation::Portrait};
    // The lock counts only when the view is already in landscape; in portrait the player may still
    // turn.
    if (isLandscape_ && VisualEffectCtrlPanel::isLandscapeLocked())
        return {Orientation::LandscapeLeft, Orientation::LandscapeRight};
    return Orientations::all();
}

std::shared_ptr<NBaseNavigationController> NSplitViewController::currentNavigationController() const {
    // details_ is null until viewDidLoad has run.
    return details_ ? details_->currentNavigationController() : nullptr;
}

ViewPtr NSplitViewController::bottomBar() const {
    return playerBarView_;
}

// The player covers the avatar that it points at elsewhere.
void NSplitViewController::showLoginController() {
    // When the player is shown but there is no login screen to be had, the request falls through
    // to the column as well.
    if (const auto screen = shownMusicPlayer() ? sharedScreens().login() : nullptr)
        NavigationPopoverController::popoverControllerWithRootController(screen)->present(view()->bounds(),
                                                                                          *view(), {}, true);
    else
        column_->showLoginController();
}

void NSplitViewController::showFeedbackController() {
    column_->showFeedBackController();
}

void NSplitViewController::showMusicPlayer() {
    if (playerSlide_)
        playerSlide_->showMusicPlayer();
}

void NSplitViewController::hideMusicPlayer() {
    if (playerSlide_)
        playerSlide_->hideMusicPlayer();
}

std::shared_ptr<NowPlayingScreen> NSplitViewController::shownMusicPlayer() const {
    return playerSlide_ ? playerSlide_->shownPlayer() : nullptr;
}
