#pragma once

#include "screen-framework/TitledTabsController.h"

// The skins under three tabs: recommended, popular, and those on this device. Without a service it opens on
// the last.
class ThemeController : public TitledTabsController {
public:
    ThemeController();

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;

protected:
    std::vector<ScreenPtr> makeTabControllers() override;
};
