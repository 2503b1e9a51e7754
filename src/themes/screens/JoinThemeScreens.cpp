/*
 * Stores two callbacks, one with the shared screens and one with the downloader; no screen is made
 * until the first is called.
 */
#include "themes/screens/JoinThemeScreens.h"

#include "screen-framework/SharedScreens.h"
#include "themes/screens/SkinChanges.h"
#include "themes/screens/ThemeBackgroundController.h"
#include "themes/service/ThemeDownload.h"

void joinThemeScreens() {
    sharedScreens().backgrounds = [] { return make<ThemeBackgroundController>(); };
    ThemeDownload::shared().applySkin = [](const QString &name) { applySkin({name, SkinType::Downloaded}); };
}
