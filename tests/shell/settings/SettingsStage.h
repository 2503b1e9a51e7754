/*
 * Gives a test a Chinese-language phone on Wi-Fi, with the settings and theme screens joined,
 * before its body runs. Texts are named by key and looked up in that language; tap and goBack let
 * the screen settle before they return.
 */
#pragma once

#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/Bundle.h"
#include "platform/net/Reachability.h"
#include "shell/settings/JoinSettingsScreens.h"
#include "support/OpenedAddresses.h"
#include "support/Stage.h"
#include "themes/screens/JoinThemeScreens.h"

// A phone for the settings and about screens. What they ask the desktop to open is only noted.
class SettingsStage : public testing::Test, protected Stage {
protected:
    SettingsStage() : Stage(Idiom::Phone) {
        Bundle::setLanguage("zh-Hans");
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
        joinSettingsScreens();
        joinThemeScreens();
    }
    // The pretended network is shared by the whole process, so a test that changed it must not
    // hand it on to the next.
    ~SettingsStage() override { Reachability::pretend(NetworkStatus::ReachableViaWiFi); }

    void tap(const char *textKey) {
        hand.tap(Bundle::text(textKey));
        settle();
    }
    void goBack() {
        // Aims at a fixed point of the phone's layout, not at a button it has found.
        hand.tap({22, 42});
        settle();
    }
    bool sees(const char *textKey) { return hand.sees(Bundle::text(textKey)); }
    bool comesToSee(const char *textKey) {
        return RunLoop::runUntil([&] { return sees(textKey); });
    }
    static QVariant stored(const char *key) { return sharedSettingsDictionary()->value(key); }

    OpenedAddresses opened;
};
