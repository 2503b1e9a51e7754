#pragma once

#include "platform/core/Deferred.h"
#include "platform/core/Observation.h"

#include <QString>

class UIAlertView;

class RaAlertRemindDelegate {
public:
    virtual ~RaAlertRemindDelegate() = default;
    // 0 is the cancel button, 1 the alternative.
    virtual void didExitWithButtonIndex(UIAlertView &alert, int button, int type) = 0;
};

// As a member, lets any object answer with an alert when a request is refused for want of Wi-Fi. Warnings
// that come while the alert is open add nothing.
class AlertRemind {
public:
    static constexpr int Enabled = 1;

    AlertRemind() = default;
    AlertRemind(AlertRemind &&) = delete;

    QString alertTitle;
    QString alertContent;
    QString alertCancelButton;      // null: the usual word
    QString alertAlternativeButton; // null: no second button
    std::weak_ptr<RaAlertRemindDelegate> alertRemindDelegate;
    int alertRemindType = 0;

    void enableAlertRemind(); // listens while the type is Enabled, and stops with any other
    void showRemind();
    std::shared_ptr<UIAlertView> remindView() const { return remindView_.lock(); }
    void clear(); // forgets the texts and an open alert, and stops listening

private:
    std::weak_ptr<UIAlertView> remindView_;
    Observation warning_;
    Lifetime answer_;
};
