#pragma once

#include "screen-framework/TabBarFrameController.h"

// The sound effects: those shared for the playing song, the control panel, and the user's own. Without a
// service it opens on the control panel.
class TANMainViewController : public TabBarFrameController {
public:
    TANMainViewController() { themeInsensitive = true; }

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    NavigationItemPtr navigationBarDescription() override;

    int numberOfTabs() const override { return 3; }
    TabBarButtonDescription cellForIndex(int index) const override;
    double indicatorWidth() const override { return std::round(canvasFrame().width() / 3) - 20; }
};
