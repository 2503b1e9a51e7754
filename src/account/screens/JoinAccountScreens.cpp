/*
 * Puts factories for three account screens into the shared table, so that other code can open them
 * without their classes; each call makes a new screen.
 */
#include "account/screens/JoinAccountScreens.h"

#include "account/screens/ListsCollectorController.h"
#include "account/screens/LoginController.h"
#include "account/screens/UserSettingController.h"
#include "screen-framework/SharedScreens.h"

void joinAccountScreens() {
    auto &screens = sharedScreens();
    screens.login = [] { return make<LoginController>(); };
    screens.userSetting = [] { return make<UserSettingController>(); };
    screens.collectedLists = [] { return make<ListsCollectorController>(); };
}
