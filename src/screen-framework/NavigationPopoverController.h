#pragma once

#include "platform/ui/controllers/UIPopoverController.h"
#include "screen-framework/NBaseNavigationController.h"

// The stack inside a popover: its screens have the short bar, no mini player bar, and keep their size.
class NPopoverNavigationController : public NBaseNavigationController {
public:
    using NBaseNavigationController::NBaseNavigationController;

protected:
    void prePushViewController(NRaBaseViewController &screen) override;
};

// A popover with a stack of screens. Each of them reaches it as its sharedPopoverController; while it is open
// it stands in the PopoverControllerQueue.
class NavigationPopoverController : public UIPopoverController {
public:
    static constexpr QSizeF Size{320, 480};

    static std::shared_ptr<NavigationPopoverController>
    popoverControllerWithRootController(const ScreenPtr &root);
    using UIPopoverController::UIPopoverController;

    void present(const QRectF &anchor, UIView &in, Arrows arrows, bool animated) override;

protected:
    QBrush ground() const override; // the skin's, also after a change
};
