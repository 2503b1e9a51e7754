/*
 * Puts the skin screens under three tabs and picks the one to start with. The last tab lists what
 * is on the device, so it is useful without a service address.
 */
#include "themes/screens/ThemeController.h"

#include "foundation/settings/NewMarkers.h"
#include "foundation/statistics/collectors/SidebarStatCollector.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "themes/screens/ServiceSkinsController.h"
#include "themes/screens/ThemeMineController.h"
#include "ui-kit/alerts/RaToast.h"

ThemeController::ThemeController()
    : TitledTabsController("sidebarmenu skin", {"Theme Tab Recommend", "Theme Tab Rank", "Theme Tab Mine"},
                           90, Foot::None) {}

// The order must match the titles given to the constructor, and the device's own skins must stay
// last for viewDidLoad.
std::vector<ScreenPtr> ThemeController::makeTabControllers() {
    return {make<ThemeRecommendController>(), make<ThemeRankController>(), make<ThemeMineController>()};
}

void ThemeController::viewDidLoad() {
    TitledTabsController::viewDidLoad();
    if (!ServiceAddress::isSet(Service::Skins))
        scrollToTabId(numberOfTabs() - 1);
    SidebarStatCollector::showSkinTheme();
}

void ThemeController::viewDidAppear(bool animated) {
    TitledTabsController::viewDidAppear(animated);
    markAsRead(NewMarker::Skins);
    // The flag is cleared once the message is shown, so it does not return at the next appearance.
    if (ThemeSettings::skinUpdateDelete()) {
        RaToast::showWithText(Bundle::text("Has Delete Incompatibal Skin"));
        ThemeSettings::setSkinUpdateDelete(false);
    }
}
