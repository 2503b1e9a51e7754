#pragma once

#include "screen-framework/NBaseFrameController.h"

class EffectKnob;
class UIButton;

// Knobs for bass, treble, surround and balance, and the limiter's button.
class StrengthEffectController : public NBaseFrameController {
public:
    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;

protected:
    void setNeedSetContentInset() override;

private:
    void setNewTransform(); // shows the values in force
    void voltageLimiterButtonWasTapped();

    std::vector<std::shared_ptr<EffectKnob>> knobs_;
    std::shared_ptr<UIButton> voltageLimiterButton_;
    ViewPtr voltageLimiterLabel_;
    Observation effectChanged_;
};
