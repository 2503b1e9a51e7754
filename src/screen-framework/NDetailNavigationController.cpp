/*
 * Prepares each screen of the detail column before its view is loaded and then places it: the root
 * fills the canvas, and a pushed screen gives up 32 at the left.
 */
#include "screen-framework/NDetailNavigationController.h"

#include "screen-framework/ControllerUtility.h"
#include "screen-framework/NBaseFrameController.h"

namespace {

constexpr double StripWidth = 32;

} // namespace

void NDetailNavigationController::prePushViewController(NRaBaseViewController &screen) {
    NBaseNavigationController::prePushViewController(screen);
    screen.disableScale = true;
    auto *base = dynamic_cast<NBaseFrameController *>(&screen);
    const auto split = ControllerUtility::splitViewController();
    if (!base || !split)
        return;
    base->isClosable = &screen != rootViewController().get();
    base->setNavigationBar(split->topBar());
    base->setIgnoreHeaderView(true);
    base->setIgnoreFooterView(true);
    base->setContentInsets(ControllerUtility::sharedInsets());
}

QRectF NDetailNavigationController::canvasFrameOf(const NRaBaseViewController &screen) const {
    // In a canvas 700 wide a pushed screen gets x 32 and width 668, as only the left edge moves.
    const double strip = &screen == rootViewController().get() ? 0 : StripWidth;
    return NBaseNavigationController::canvasFrameOf(screen).adjusted(strip, 0, 0, 0);
}
