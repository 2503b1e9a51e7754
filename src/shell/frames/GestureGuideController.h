#pragma once

#include "foundation/settings/GuideFlags.h"
#include "screen-framework/NRaBaseViewController.h"

// A dark overlay that teaches one swipe with a hand, an arrow and a line of text. That swipe closes it, and
// it counts as seen when it is gone.
class GestureGuideController : public NRaBaseViewController {
public:
    explicit GestureGuideController(GuideFlag guide) : guide_(guide) {}
    ~GestureGuideController() override { markGuideAsSeen(guide_); }

    void viewDidLoad() override;
    void viewDidDisappear(bool) override { std::exchange(operationBlock, nullptr)(); }

private:
    GuideFlag guide_;
};
