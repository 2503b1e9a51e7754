#pragma once

#include "screen-framework/TitledTabsController.h"

// The online song lists that the user has collected, and the music circle's kept posts.
class FavoriteListsController : public TitledTabsController {
public:
    FavoriteListsController()
        : TitledTabsController("Favorite Lists", {"Online SongList", "Keep Favorite Message"}, 96) {}

protected:
    std::vector<ScreenPtr> makeTabControllers() override;
};
