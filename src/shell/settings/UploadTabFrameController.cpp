/*
 * Chooses between the bare upload screen and one with a help tab beside it, depending on whether
 * an address for the help page is set. Both ways pass on the same folder.
 */
#include "shell/settings/UploadTabFrameController.h"

#include "foundation/storage/StorageRoots.h"
#include "online/ServiceAddress.h"
#include "screen-framework/RaWebViewController.h"
#include "shell/settings/WifiUploadController.h"

ScreenPtr UploadTabFrameController::screenFor(const QString &folder) {
    // Settled here, so that the screens below always get a path from one of the two sources.
    const auto path = folder.isEmpty() ? documentsDirectoryPath() : folder;
    if (ServiceAddress::page(ServicePage::UploadHelp).isEmpty())
        return make<WifiUploadController>(path);
    return make<UploadTabFrameController>(path);
}

UploadTabFrameController::UploadTabFrameController(QString folder)
    : TitledTabsController("sidebarmenu wifi", {"uploadViaWifi", "uploadViaTools"}, 96, Foot::None),
      uploadPath_(std::move(folder)) {
    themeInsensitive = true;
}

std::vector<ScreenPtr> UploadTabFrameController::makeTabControllers() {
    const auto help = make<RaWebViewController>();
    // The address and limits are set before the tabs get the page.
    help->requestURLString = ServiceAddress::page(ServicePage::UploadHelp).toString();
    help->hideOpenInSafari = true;
    help->disableInnerLink = true;
    // The order must match the titles given in the constructor.
    return {make<WifiUploadController>(uploadPath_), help};
}
