#pragma once

#include "screen-framework/TabBarFrameController.h"

// The skins under three tabs: recommended, popular, and those on this device. Without a service it opens on
// the last.
class ThemeController : public TabBarFrameController {
public:
    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    NavigationItemPtr navigationBarDescription() override;

    int numberOfTabs() const override;
    TabBarButtonDescription cellForIndex(int index) const override;
    double indicatorWidth() const override { return 90; }
};
