#pragma once

#include "ui-kit/alerts/RaUIAlertViewController.h"

// Counts the sleep timer's last minute down, and offers more time.
class SleepAlertView : public RaUIAlertViewController {
public:
    enum Button { Delay = 0, Ok = 1 };

    SleepAlertView();
    void setTimeLeft(int seconds); // below 1 it closes, as with Ok
};
