/*
 * Runs the phone's root stack: what covers the main frame at the start, the short messages about
 * downloads, and rotation. Covers are pushed without animation, each above the last. Landscape is
 * worked out from the shape of the canvas at layout, and only a change of it is passed on, first
 * to the stack and then to a player shown on the top screen.
 */
#include "shell/frames/NRaNavigationController.h"

#include "downloads/DownloadQueue.h"
#include "foundation/settings/GuideFlags.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/text/Format.h"
#include "platform/core/Bundle.h"
#include "player-screens/now-playing/VisualEffectCtrlPanel.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/PageGuideController.h"
#include "screen-framework/PlayerViews.h"
#include "shell/frames/NMainFrameController.h"
#include "shell/frames/SideBarGuideViewController.h"
#include "ui-kit/alerts/RaToast.h"

void NRaNavigationController::init() {
    NBaseNavigationController::init();
    ControllerUtility::setRoot(weak(this), {});
}

void NRaNavigationController::viewDidLoad() {
    NBaseNavigationController::viewDidLoad();
    // Taken before the first comparison in viewDidLayoutSubviews(), so that a start in landscape
    // is not reported as a rotation.
    isLandscape_ = canvasSize().width() > canvasSize().height();
    // This must come before the other covers, while the main frame is still on top. It also puts
    // the side bar's guide below them, so it is seen after the first-run guide or the splash is
    // gone.
    if (const auto mainFrame = std::dynamic_pointer_cast<NMainFrameController>(topViewController());
        mainFrame && !hasSeenGuide(GuideFlag::SideBar))
        cover(make<SideBarGuideViewController>(mainFrame));
    if (const auto guide = PageGuideController::unseenGuide(PageGuideController::Guide::FirstRun))
        cover(guide);
    else if (makeSplash)
        cover(makeSplash());

    downloads_.push_back(Notices::NewTaskInDownloadQueue.observe(
        [] { RaToast::showWithText(Bundle::text(QStringLiteral("This task is in Download Queue"))); }));
    downloads_.push_back(Notices::NewDownloadSongCount.observe([](int count) {
        RaToast::showWithText(
            stringWithFormat(Bundle::text(QStringLiteral("Add Download Task")), {QString::number(count)}));
    }));
}

// Null is let through because makeSplash() may give none. The depth has to be read from the top
// screen before the push, which makes the new screen the top one.
void NRaNavigationController::cover(const ScreenPtr &screen) {
    if (!screen)
        return;
    screen->depth = topViewController()->depthAbove();
    pushViewController(screen, false);
}

// Only the now-playing screen is made for landscape. But the window can be given any shape, and then all
// screens fill it.
void NRaNavigationController::viewDidLayoutSubviews() {
    NBaseNavigationController::viewDidLayoutSubviews();
    // Equal sides count as portrait: 800 by 800 gives false, 1200 by 800 true. Resizing from 1200
    // by 800 to 1000 by 800 therefore tells no one.
    const bool wasLandscape = std::exchange(isLandscape_, canvasSize().width() > canvasSize().height());
    if (wasLandscape == isLandscape_)
        return;
    const auto orientation = isLandscape_ ? Orientation::LandscapeRight : Orientation::Portrait;
    viewDidRotateTo(orientation);
    const auto host = std::dynamic_pointer_cast<NBaseFrameController>(topViewController());
    const auto player = host ? host->shownMusicPlayer() : nullptr;
    if (player) {
        // The host is laid out first, so that the player turns within the new size and not the old
        // one.
        host->view()->layoutIfNeeded();
        player->viewDidRotateTo(orientation);
    }
}

// The top screen and the user's setting must both allow landscape, or portrait alone is left.
Orientations NRaNavigationController::supportedOrientations() const {
    if (!topViewController()->canRotate() || !RaSetting::currentSettings().isLandscapeEnabled())
        return {Orientation::Portrait};
    // The lock holds only while the canvas is in landscape: portrait is then left out, but turning
    // between the two landscape sides still works. In portrait the lock changes nothing.
    if (isLandscape_ && VisualEffectCtrlPanel::isLandscapeLocked())
        return {Orientation::LandscapeLeft, Orientation::LandscapeRight};
    return {Orientation::Portrait, Orientation::LandscapeLeft, Orientation::LandscapeRight};
}
