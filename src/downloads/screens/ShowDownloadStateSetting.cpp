/*
 * Asks the user to open the download setting when the connection is cellular and downloads are set
 * to Wi-Fi only. The condition is tested first, so callers may ask at any time. The way to the
 * setting is handed along as the action of the question, and it picks its presentation by the
 * navigation it finds.
 */
#include "downloads/screens/ShowDownloadStateSetting.h"

#include "foundation/network/GeneralParameter.h"
#include "foundation/settings/RaSetting.h"
#include "platform/core/Bundle.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/NavigationPopoverController.h"
#include "screen-framework/SharedScreens.h"
#include "ui-kit/alerts/Questions.h"
#include "ui-kit/bars/TVNavigationBar.h"
#include "ui-kit/menus/RaPopup.h"

namespace {

// Does nothing when no setting screen is to be had, or when neither kind of navigation exists.
void openDownloadSetting() {
    const auto screen = sharedScreens().downloadSetting();
    if (!screen)
        return;
    screen->themeInsensitive = true;
    if (const auto phone = ControllerUtility::navigationController()) {
        phone->topViewController()->push(screen);
    } else if (const auto pad = ControllerUtility::splitViewController()) {
        // The popover hangs on the whole top bar, so it needs no particular button.
        const auto bar = pad->topBar();
        NavigationPopoverController::popoverControllerWithRootController(screen)->present(
            bar->bounds(), *bar, RaPopup::AnyDirection, true);
    }
}

} // namespace

bool downloadsWaitForWiFi() {
    return GeneralParameter::sharedParameter().isCellular() &&
           RaSetting::currentSettings().downLoadSong() == DownloadMode::WiFi;
}

void showChangeDownloadSettingAlertView() {
    if (downloadsWaitForWiFi())
        askToConfirm(Bundle::text("Can not download In Cellar"),
                     Bundle::text("Can not download In Cellar Note"), Bundle::text("Setting"),
                     {Unowned, openDownloadSetting});
}
