#pragma once

#include "screen-framework/NBaseNavigationController.h"

// A stack in the pad's detail column. Its screens share the root's top bar and player bar, and those that are
// pushed leave a strip of the first one to be seen at the left.
class NDetailNavigationController : public NBaseNavigationController {
public:
    using NBaseNavigationController::NBaseNavigationController;

protected:
    void prePushViewController(NRaBaseViewController &screen) override;
    QRectF canvasFrameOf(const NRaBaseViewController &screen) const override;
};
