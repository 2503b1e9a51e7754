/*
 * Supplies two pages: the collected lists, then a timeline opened with the kept posts.
 */
#include "library-screens/tabs/FavoriteListsController.h"

#include "screen-framework/SharedScreens.h"

std::vector<ScreenPtr> FavoriteListsController::makeTabControllers() {
    constexpr int KeptPosts = 3;
    return {sharedScreens().collectedLists(), sharedScreens().timeline({KeptPosts})};
}
