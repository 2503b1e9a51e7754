/*
 * Fills in the functions and facts that lower parts of the program use without knowing who
 * provides them. joinServices() does what playback without a window needs; joinFloors() describes
 * the device, runs joinServices(), opens the database and then joins the screens. The order
 * matters: the directories must stand before the database is opened, and the database must be open
 * before the account and the downloads are joined.
 */
#include "shell/app/Floors.h"

#include "account/AccountServices.h"
#include "account/JoinAccount.h"
#include "account/screens/JoinAccountScreens.h"
#include "circle/JoinCircleScreens.h"
#include "downloads/JoinDownloads.h"
#include "downloads/screens/JoinDownloadScreens.h"
#include "effect-screens/JoinEffectScreens.h"
#include "effect-settings/JoinEffectSettings.h"
#include "foundation/FoundationServices.h"
#include "foundation/application/RaLog.h"
#include "foundation/device/DeviceFacts.h"
#include "foundation/network/NetworkRules.h"
#include "foundation/storage/StorageRoots.h"
#include "library-screens/JoinLibraryScreens.h"
#include "library/lists/ListManager.h"
#include "look/JoinLook.h"
#include "lyrics/JoinLyrics.h"
#include "online-screens/JoinOnlineScreens.h"
#include "online/JoinOnline.h"
#include "pictures/JoinPictures.h"
#include "platform/desktop/ScreenSaver.h"
#include "platform/ui/drawing/Text.h"
#include "playback/PlaybackServices.h"
#include "player-screens/JoinPlayerScreens.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/JoinScreenFramework.h"
#include "sharing/JoinSharing.h"
#include "shell/app/AppDelegate.h"
#include "shell/settings/JoinSettingsScreens.h"
#include "themes/screens/JoinThemeScreens.h"
#include "ui-kit/JoinUiKit.h"
#include "ui-kit/alerts/RaActivityIndicator.h"

namespace {

void describeDevice(Idiom idiom) {
    auto &device = deviceFacts();
    // Only the phone is written here; for the pad, the values that DeviceFacts starts with stay.
    if (idiom == Idiom::Phone) {
        device.isPad = false;
        device.model = QStringLiteral("iPhone6,1");
        device.screenPixels = {640, 1136};
    }
    device.textWidth = [](const QString &text, double size) {
        return textSize(text, systemFont(size)).width();
    };
}

void joinApplication() {
    // The delegate is looked up when the function is called, not while the parts are being joined.
    playbackServices().gotoSongsListPlayedRecently = [] {
        AppDelegate::sharedAppDelegate().gotoSongsListPlayedRecently();
    };
    auto &account = accountServices();
    account.popLoginController = ControllerUtility::popLoginController;
    account.showActivity = RaActivityIndicator::showWithText;
    account.hideActivity = RaActivityIndicator::dismiss;
}

} // namespace

void joinServices() {
    setupStorageDirectories(); // before the settings are written or the database is opened
    RaLog::shared();           // notes this start, and the warnings from now on
    joinOnline();
    joinLyrics();
    joinPictures();
    joinEffectSettings();
    // One handler serves both signals, and the event bound in front tells it which one came.
    // bind_front() copies tell, so the reference needn't outlive this call.
    deviceFacts().watchScreen = [](const DeviceFacts::ScreenHandler &tell) {
        return ScreenSaver::watch(std::bind_front(tell, DeviceFacts::ScreenEvent::Blanked),
                                  std::bind_front(tell, DeviceFacts::ScreenEvent::Locked));
    };
    foundationServices().keepScreenLit = std::bind_front(ScreenSaver::stayAwake, AwakeFor::Lyrics);
    applyNetworkRules();
}

void joinFloors(Idiom idiom) {
    // First, so that whatever reads the device's facts while it joins finds those of the chosen
    // layout.
    describeDevice(idiom);
    joinServices();
    ListManager::sharedListManager().ensureDBExecutable();
    joinAccount();
    joinDownloads();
    joinLook();
    joinUiKit();
    joinScreenFramework();
    joinLibraryScreens();
    joinPlayerScreens();
    joinOnlineScreens();
    joinDownloadScreens();
    joinSettingsScreens();
    joinThemeScreens();
    joinEffectScreens();
    joinAccountScreens();
    joinCircleScreens();
    joinSharing();
    joinApplication();
}
