/*
 * Wraps a root screen in a stack and the stack in a popover of the same size, and queues the
 * popover when it is presented. The stack adapts each screen before its view is loaded. The ground
 * is worked out at each request from the top screen and the current skin, so it is not stored.
 */
#include "screen-framework/NavigationPopoverController.h"

#include "screen-framework/NBaseFrameController.h"
#include "themes/SkinColors.h"
#include "ui-kit/menus/PopoverControllerQueue.h"

void NPopoverNavigationController::prePushViewController(NRaBaseViewController &screen) {
    NBaseNavigationController::prePushViewController(screen);
    screen.disableScale = true;
    if (auto *framed = dynamic_cast<NBaseFrameController *>(&screen)) {
        framed->defaultHeaderStyle = NBaseFrameController::HeaderStyle::Short;
        framed->setIgnoreFooterView(true);
    }
}

std::shared_ptr<NavigationPopoverController>
NavigationPopoverController::popoverControllerWithRootController(const ScreenPtr &root) {
    const auto stack = make<NPopoverNavigationController>(root);
    stack->setCanvasSize(Size);
    auto popover = make<NavigationPopoverController>(stack);
    popover->setContentSize(Size);
    root->setSharedPopoverController(popover);
    return popover;
}

void NavigationPopoverController::present(const QRectF &anchor, UIView &in, Arrows arrows, bool animated) {
    UIPopoverController::present(anchor, in, arrows, animated);
    // The queue is handed a shared pointer, so the popover must already be owned by one, as make
    // provides.
    PopoverControllerQueue::shared().appendPopoverController(weak(this).lock());
}

QBrush NavigationPopoverController::ground() const {
    const auto stack = std::dynamic_pointer_cast<NBaseNavigationController>(content());
    const bool staysWhite = stack && stack->topViewController()->themeInsensitive;
    return staysWhite ? QColor(Qt::white) : SkinColors::current().ground;
}
