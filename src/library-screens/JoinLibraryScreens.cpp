/*
 * Fills the shared table of screens with functions, not with screens. Each call of one makes a new
 * controller, so registering them builds nothing yet.
 */
#include "library-screens/JoinLibraryScreens.h"

#include "library-screens/songs/NFavoriteSongsController.h"
#include "library-screens/tabs/FavoriteListsController.h"
#include "library-screens/tabs/LocalMusicController.h"
#include "screen-framework/SharedScreens.h"

void joinLibraryScreens() {
    auto &screens = sharedScreens();
    screens.localMusic = [] { return make<LocalMusicController>(); };
    screens.favoriteSongs = [] { return make<NFavoriteSongsController>(false); };
    screens.favoriteLists = [] { return make<FavoriteListsController>(); };
}
