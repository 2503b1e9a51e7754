/*
 * Builds the screens whose tabs are words. viewDidLoad() sets up the frame, asks the subclass for
 * its pages through makeTabControllers() and hands them on, and the subclasses' page lists follow
 * below. Pages and tab keys are matched by position alone, so both must keep the same order.
 */
#include "library-screens/tabs/TitledTabsController.h"

#include "library-screens/songs/NFavoriteSongsController.h"
#include "library-screens/tabs/FavoriteListsController.h"
#include "library-screens/tabs/FavoriteSongsController.h"
#include "library-screens/tabs/LocalMusicController.h"
#include "library-screens/tabs/NArtistsController.h"
#include "library-screens/tabs/UserListsController.h"
#include "library/lists/ListManager.h"
#include "platform/core/Bundle.h"
#include "screen-framework/SharedScreens.h"

void TitledTabsController::viewDidLoad() {
    TabBarFrameController::viewDidLoad();
    setTabBarAsDefault();
    setFooterViewAsDefault();
    auto pages = makeTabControllers();
    for (auto &page : pages) {
        // A null page becomes an empty screen, so that the pages after it keep their tabs.
        if (!page)
            page = make<NBaseFrameController>();
        page->depth = depth;
    }
    setViewControllers(std::move(pages));
}

NavigationItemPtr TitledTabsController::navigationBarDescription() {
    return defaultNavigationDescription(Bundle::text(titleKey_));
}

TabBarButtonDescription TitledTabsController::cellForIndex(int index) const {
    // An index outside the list gives an empty key instead of failing.
    return {Bundle::text(tabKeys_.value(index))};
}

std::vector<ScreenPtr> LocalMusicController::makeTabControllers() {
    const auto songs = ListManager::shared().permanentListByPermanentListType(PermanentList::AllSong);
    // Set before the songs page is made from this list.
    if (songs)
        songs->hasOnlyLocal = true;
    return {make<NSongsController>(songs), make<NArtistsController>(), make<NAlbumsController>(),
            make<CustomSongListsController>(), make<FoldersController>()};
}

void LocalMusicController::viewDidAppear(bool animated) {
    TitledTabsController::viewDidAppear(animated);
    // The exchange returns the former value, so only the first appearance gets past here.
    if (std::exchange(hasAppeared_, true))
        return;
    // Pages that were opened within these 100 milliseconds are loaded already and are passed over.
    preparing_ = RunLoop::after(Milliseconds(100), [this] {
        for (const auto &page : viewControllers())
            if (!page->viewInfoLoaded())
                page->initViewInfos();
    });
}

std::vector<ScreenPtr> FavoriteSongsController::makeTabControllers() {
    return {make<NFavoriteSongsController>(false), make<NFavoriteSongsController>(true)};
}

std::vector<ScreenPtr> FavoriteListsController::makeTabControllers() {
    constexpr int KeptPosts = 3;
    return {sharedScreens().collectedLists(), sharedScreens().timeline({KeptPosts})};
}
