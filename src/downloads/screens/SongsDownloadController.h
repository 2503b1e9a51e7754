#pragma once

#include "screen-framework/TitledTabsController.h"

// The user's downloads under two tabs: the songs that have arrived, and the tasks that are left.
class SongsDownloadController : public TitledTabsController {
public:
    SongsDownloadController();
    NavigationItemPtr navigationBarDescription() override;

protected:
    std::vector<ScreenPtr> makeTabControllers() override;
};
