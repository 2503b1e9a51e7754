/*
 * Builds yes-or-no questions on showAlert(): each ends in the longest askToConfirm(), which calls
 * back only for the button that goes on.
 */
#include "ui-kit/alerts/Questions.h"

#include "foundation/network/RaNetworkSwitcher.h"
#include "platform/core/Bundle.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"

void askToConfirm(const QString &title, const QString &message, Deferred<> confirmed) {
    askToConfirm(title, message, Bundle::text("Ok"), std::move(confirmed));
}

void askToConfirm(const QString &title, const QString &message, const QString &button, Deferred<> confirmed) {
    // Cancel is button 0 and the other 1; whatever else comes counts as no.
    const auto answered = [confirmed = std::move(confirmed)](int chosen) {
        if (chosen == 1)
            confirmed();
    };
    showAlert(title, message, Bundle::text("Cancel"), {button}, {Unowned, answered});
}

void askToUncollect(const QString &songTitle, Deferred<> confirmed) {
    askToConfirm({}, Bundle::text("remove from cloud favor confirm") + u':' + songTitle,
                 std::move(confirmed));
}

void askToGoOnline() {
    // The network is looked at when the answer comes, not when the question is put, as Wi-Fi may
    // have come in between.
    const auto goOnline = [] {
        if (RaNetworkSwitcher::networkState() != RaNetworkSwitcher::NetworkState::WiFi)
            RaNetworkSwitcher::shared().setOnlyWifiMode(false);
    };
    askToConfirm(Bundle::text("Alert"), Bundle::text("Wi-Fi Only Alert Message"),
                 Bundle::text("Wi-Fi Only Alert Go Online"), {Unowned, goOnline});
}
