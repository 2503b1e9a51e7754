/*
 * Fills the shared table of screens with functions that build them, so other code can open a
 * screen without knowing its class. Nothing is built here: a function makes its screen anew when
 * it is called.
 */
#include "shell/settings/JoinSettingsScreens.h"

#include "lyrics/LyricServices.h"
#include "screen-framework/SharedScreens.h"
#include "shell/settings/AboutController.h"
#include "shell/settings/ClientUpdate.h"
#include "shell/settings/FeedbackController.h"
#include "shell/settings/IndividualController.h"
#include "shell/settings/IndividualDetailController.h"
#include "shell/settings/UploadTabFrameController.h"

void joinSettingsScreens() {
    auto &screens = sharedScreens();
    screens.settings = [] { return make<IndividualController>(); };
    // Leads straight to one detail page, past the list of settings.
    screens.downloadSetting = [] {
        return make<IndividualDetailController>(DetailSettingType::DownloadSong);
    };
    screens.about = [] { return make<AboutController>(); };
    screens.feedback = [] { return make<FeedbackController>(); };
    // Wrapped because a default argument doesn't belong to a function's type; the next entry takes
    // the function itself, with the caller's folder.
    screens.wifiUpload = [] { return UploadTabFrameController::screenFor(); };
    screens.wifiUploadInto = UploadTabFrameController::screenFor;

    lyricServices().checkClientUpdate = [] {
        ClientUpdate::sharedClientUpdate().checkClientUpdate(ClientUpdate::Occasion::LyricSearch);
    };
}
