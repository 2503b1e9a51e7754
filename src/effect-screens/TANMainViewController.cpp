/*
 * Puts three effect pages under tabs, chooses the one to open on, and shows a guide over them if
 * it hasn't been seen. The titles in the constructor and the screens in makeTabControllers must
 * keep the same order, and the start page is chosen by its position there.
 */
#include "effect-screens/TANMainViewController.h"

#include "effect-screens/cloud/TAEffectLibraryViewController.h"
#include "effect-screens/cloud/TANowPlayingEffectViewController.h"
#include "effect-screens/editors/TAControlPanelViewController.h"
#include "foundation/settings/NewMarkers.h"
#include "online/ServiceAddress.h"
#include "screen-framework/NBaseNavigationController.h"
#include "screen-framework/PageGuideController.h"

TANMainViewController::TANMainViewController()
    : TitledTabsController("Audio Effect", {"CloudAudioEffect", "ControlPanel", "MyEffects"}, 0, Foot::None) {
    themeInsensitive = true;
}

std::vector<ScreenPtr> TANMainViewController::makeTabControllers() {
    return {make<TANowPlayingEffectViewController>(), make<TAControlPanelViewController>(),
            make<TAEffectLibraryViewController>()};
}

void TANMainViewController::viewDidLoad() {
    TitledTabsController::viewDidLoad();
    // Tab 1 is the control panel, which stands second in makeTabControllers.
    if (!ServiceAddress::isSet(Service::CloudEffects))
        scrollToTabId(1);
}

void TANMainViewController::viewDidAppear(bool animated) {
    TitledTabsController::viewDidAppear(animated);
    markAsRead(NewMarker::SoundEffects);
    const auto stack = sharedNavigationController();
    // The guide is looked up only when there is a stack to push it on.
    if (const auto guide =
            stack ? PageGuideController::unseenGuide(PageGuideController::Guide::SoundEffects) : nullptr) {
        guide->depth = depthAbove();
        stack->pushViewController(guide, false);
    }
}

// The indicator follows the canvas width, 105 for a width of 375, so it is set anew after the base
// has taken the new frame. The tab bar may not exist yet.
void TANMainViewController::setNeedSetCanvasFrame() {
    TitledTabsController::setNeedSetCanvasFrame();
    if (tabBar())
        tabBar()->setIndicatorWidth(indicatorWidth());
}
