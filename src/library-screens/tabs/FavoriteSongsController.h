#pragma once

#include "screen-framework/TitledTabsController.h"

// All favourite songs, and beside them those that have a file.
class FavoriteSongsController : public TitledTabsController {
public:
    FavoriteSongsController()
        : TitledTabsController("Favorite Songs", {"Online Collect", "Local Collect"}, 96) {}

protected:
    std::vector<ScreenPtr> makeTabControllers() override;
};
