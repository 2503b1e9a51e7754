/*
 * Turns a Wi-Fi warning into an alert and passes the chosen button to the delegate.
 */
#include "ui-kit/alerts/AlertRemind.h"

#include "foundation/network/RaNetworkSwitcher.h"
#include "platform/core/Bundle.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"

void AlertRemind::enableAlertRemind() {
    // The old observation goes first, so that enabling twice still leaves one.
    warning_ = {};
    if (alertRemindType == Enabled)
        warning_ = Notices::NotificationWillTriggerNoWIFIWarning.observe([this] { showRemind(); });
}

void AlertRemind::showRemind() {
    if (!remindView_.expired())
        return;
    if (alertCancelButton.isNull())
        alertCancelButton = Bundle::text("Cancel");
    const auto answered = [this](int button) {
        // Emptied before the delegate hears, so that it can show a new alert from its answer; the
        // local pointer keeps this one alive during the call.
        const auto alert = std::exchange(remindView_, {}).lock();
        if (const auto delegate = alertRemindDelegate.lock())
            delegate->didExitWithButtonIndex(*alert, button, alertRemindType);
    };
    remindView_ =
        showAlert(alertTitle, alertContent, alertCancelButton,
                  alertAlternativeButton.isNull() ? QStringList() : QStringList(alertAlternativeButton),
                  {answer_, answered});
}

void AlertRemind::clear() {
    remindView_ = {};
    answer_ = {};
    alertTitle = alertContent = alertCancelButton = alertAlternativeButton = QString();
    alertRemindType = 0;
    // The type is 0 by now, so this only ends the listening.
    enableAlertRemind();
}
