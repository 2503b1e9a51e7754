#pragma once

#include "screen-framework/TitledTabsController.h"

// Where the equalizer's preset is chosen: among the most wanted ones, or among all.
class TANEqualizerPickerViewController : public TitledTabsController {
public:
    TANEqualizerPickerViewController();

    void viewDidLoad() override;

protected:
    std::vector<ScreenPtr> makeTabControllers() override;
};

// The classic screen of the effects: presets, environments and knobs side by side.
class NAudioEffectController : public TitledTabsController {
public:
    NAudioEffectController();

    void viewDidAppear(bool animated) override;

protected:
    std::vector<ScreenPtr> makeTabControllers() override;
};
