/*
 * Supplies two pages of the same class that differ only in their flag.
 */
#include "library-screens/tabs/FavoriteSongsController.h"

#include "library-screens/songs/NFavoriteSongsController.h"

std::vector<ScreenPtr> FavoriteSongsController::makeTabControllers() {
    return {make<NFavoriteSongsController>(false), make<NFavoriteSongsController>(true)};
}
