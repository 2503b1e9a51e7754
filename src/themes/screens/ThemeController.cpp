#include "themes/screens/ThemeController.h"

#include "foundation/settings/NewMarkers.h"
#include "foundation/statistics/collectors/SidebarStatCollector.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "themes/screens/ServiceSkinsController.h"
#include "themes/screens/ThemeMineController.h"
#include "ui-kit/alerts/RaToast.h"

namespace {
constexpr std::array SkinTabTitles = {"Theme Tab Recommend", "Theme Tab Rank", "Theme Tab Mine"};
} // namespace

void ThemeController::viewDidLoad() {
    TabBarFrameController::viewDidLoad();
    setTabBarAsDefault();
    setViewControllers(
        {make<ThemeRecommendController>(), make<ThemeRankController>(), make<ThemeMineController>()});
    for (const auto &page : viewControllers())
        page->depth = depth;
    if (!ServiceAddress::isSet(Service::Skins))
        scrollToTabId(numberOfTabs() - 1);
    SidebarStatCollector::showSkinTheme();
}

void ThemeController::viewDidAppear(bool animated) {
    TabBarFrameController::viewDidAppear(animated);
    markAsRead(NewMarker::Skins);
    if (ThemeSettings::skinUpdateDelete()) {
        RaToast::showWithText(Bundle::text("Has Delete Incompatibal Skin"));
        ThemeSettings::setSkinUpdateDelete(false);
    }
}

NavigationItemPtr ThemeController::navigationBarDescription() {
    return defaultNavigationDescription(Bundle::text("sidebarmenu skin"));
}

int ThemeController::numberOfTabs() const {
    return static_cast<int>(SkinTabTitles.size());
}

TabBarButtonDescription ThemeController::cellForIndex(int index) const {
    return {Bundle::text(SkinTabTitles.at(static_cast<std::size_t>(index)))};
}
