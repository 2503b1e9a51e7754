/*
 * Fills a tabbed screen with the list of downloaded songs and the download tasks. The base class
 * gets the titles in the constructor and the screens from makeTabControllers, and the two must
 * agree in order.
 */
#include "downloads/screens/SongsDownloadController.h"

#include "downloads/screens/DownloadController.h"
#include "foundation/device/DeviceFacts.h"
#include "library-screens/songs/NSongsController.h"
#include "library/lists/ListManager.h"

SongsDownloadController::SongsDownloadController()
    : TitledTabsController(deviceFacts().isPad ? "Download" : "My Download", {"Downloaded", "Downloading"},
                           96) {}

std::vector<ScreenPtr> SongsDownloadController::makeTabControllers() {
    const auto downloaded =
        ListManager::sharedListManager().permanentListByPermanentListType(PermanentList::WebMusic);
    return {make<NSongsController>(downloaded), make<DownloadController>()};
}

// Starts from the base's item and only empties its left side on the pad.
NavigationItemPtr SongsDownloadController::navigationBarDescription() {
    const auto item = TitledTabsController::navigationBarDescription();
    if (deviceFacts().isPad)
        item->setLeftButtonItems({});
    return item;
}
