/*
 * Fills the tab screen as it loads: the tab bar, then the player bar if wanted, then the
 * subclass's pages.
 */
#include "screen-framework/TitledTabsController.h"

#include "platform/core/Bundle.h"

void TitledTabsController::viewDidLoad() {
    TabBarFrameController::viewDidLoad();
    setTabBarAsDefault();
    if (foot_ == Foot::PlayerBar)
        setFooterViewAsDefault();
    auto pages = makeTabControllers();
    for (auto &page : pages) {
        // An empty screen takes a missing page's place, so that later pages keep their tabs'
        // indexes.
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
    return {Bundle::text(tabKeys_.value(index))};
}
