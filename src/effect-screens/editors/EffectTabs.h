#pragma once

#include "screen-framework/TabBarFrameController.h"

// Where the equalizer's preset is chosen: among the most wanted ones, or among all.
class TANEqualizerPickerViewController : public TabBarFrameController {
public:
    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;
    int numberOfTabs() const override { return 2; }
    TabBarButtonDescription cellForIndex(int index) const override;
};

// The classic screen of the effects: presets, environments and knobs side by side.
class NAudioEffectController : public TabBarFrameController {
public:
    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    NavigationItemPtr navigationBarDescription() override;
    int numberOfTabs() const override { return 3; }
    TabBarButtonDescription cellForIndex(int index) const override;
    double indicatorWidth() const override { return 80; }
};
