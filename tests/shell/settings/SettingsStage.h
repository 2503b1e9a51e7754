#pragma once

#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/Bundle.h"
#include "platform/net/Reachability.h"
#include "shell/settings/JoinSettingsScreens.h"
#include "support/Stage.h"
#include "themes/screens/JoinThemeScreens.h"

#include <QDesktopServices>
#include <QTextBrowser>

// A phone for the settings and about screens. What they ask the desktop to open is only noted.
class SettingsStage : public testing::Test, protected Stage {
protected:
    SettingsStage() : Stage(Idiom::Phone) {
        Bundle::setLanguage("zh-Hans");
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
        joinSettingsScreens();
        joinThemeScreens();
        // The handler must be a method that Qt knows by name; a signal with an address will do.
        QObject::connect(&desktop_, &QTextBrowser::anchorClicked,
                         [this](const QUrl &url) { opened.append(url); });
        for (const auto *scheme : Schemes)
            QDesktopServices::setUrlHandler(scheme, &desktop_, "anchorClicked");
    }
    ~SettingsStage() override {
        for (const auto *scheme : Schemes)
            QDesktopServices::unsetUrlHandler(scheme);
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    }

    void tap(const char *textKey) {
        hand.tap(Bundle::text(textKey));
        settle();
    }
    void goBack() {
        hand.tap({22, 42});
        settle();
    }
    bool sees(const char *textKey) { return hand.sees(Bundle::text(textKey)); }
    bool comesToSee(const char *textKey) {
        return RunLoop::runUntil([&] { return sees(textKey); });
    }
    static QVariant stored(const char *key) { return sharedSettingsDictionary()->value(key); }

    QList<QUrl> opened;

private:
    static constexpr std::array Schemes = {"http", "https", "mailto", "weixin", "file"};
    QTextBrowser desktop_;
};
