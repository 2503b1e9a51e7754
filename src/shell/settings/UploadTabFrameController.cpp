#include "shell/settings/UploadTabFrameController.h"

#include "foundation/storage/StorageRoots.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "screen-framework/RaWebViewController.h"
#include "shell/settings/WifiUploadController.h"

ScreenPtr UploadTabFrameController::screenFor(const QString &folder) {
    const auto path = folder.isEmpty() ? documentsDirectoryPath() : folder;
    if (ServiceAddress::page(ServicePage::UploadHelp).isEmpty())
        return make<WifiUploadController>(path);
    return make<UploadTabFrameController>(path);
}

UploadTabFrameController::UploadTabFrameController(QString folder) : uploadPath_(std::move(folder)) {
    themeInsensitive = true;
}

void UploadTabFrameController::viewDidLoad() {
    TabBarFrameController::viewDidLoad();
    setTabBarAsDefault();
    const auto upload = make<WifiUploadController>(uploadPath_);
    const auto help = make<RaWebViewController>();
    help->requestURLString = ServiceAddress::page(ServicePage::UploadHelp).toString();
    help->hideOpenInSafari = true;
    help->disableInnerLink = true;
    upload->depth = help->depth = depth;
    setViewControllers({upload, help});
}

NavigationItemPtr UploadTabFrameController::navigationBarDescription() {
    return defaultNavigationDescription(Bundle::text("sidebarmenu wifi"));
}

TabBarButtonDescription UploadTabFrameController::cellForIndex(int index) const {
    return {Bundle::text(index == 0 ? "uploadViaWifi" : "uploadViaTools")};
}
