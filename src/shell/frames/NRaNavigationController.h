#pragma once

#include "platform/core/Observation.h"
#include "screen-framework/NBaseNavigationController.h"

// The phone's root, the stack over the main frame:
//     make<NRaNavigationController>(make<NMainFrameController>())
// When its view loads it covers the main frame with the guides that are due, or with the splash. It names
// itself to ControllerUtility.
class NRaNavigationController : public NBaseNavigationController {
public:
    using NBaseNavigationController::NBaseNavigationController;
    // Asked once, unless the first-run guide is shown. Null: there is no splash.
    std::function<ScreenPtr()> makeSplash;
    void init() override;

    void viewDidLoad() override;
    void viewDidLayoutSubviews() override;
    bool shouldAutorotate() const override { return topViewController()->canRotate(); }
    Orientations supportedOrientations() const override;

private:
    void cover(const ScreenPtr &screen);

    std::vector<Observation> downloads_;
    bool isLandscape_ = false; // at the last layout
};
