#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "platform/core/Deferred.h"
#include "platform/core/Notice.h"
#include "platform/core/Timer.h"

class SleepAlertView;

namespace Notices {
inline constexpr Notice<> NotificationSleepModeSatrting{u"NotificationSleepModeSatrting"};
inline constexpr Notice<> NotificationSleepTimeChanged{u"NotificationSleepTimeChanged"}; // each second
inline constexpr Notice<> NotificationSleepModeEndded{u"NotificationSleepModeEndded"};
} // namespace Notices

// The countdown that pauses the music. It shows the warning of the last minute and answers its buttons.
class SleepTimer : public RaBaseSingleton<SleepTimer> {
public:
    void activateSleepTimer(double seconds); // in place of a running one
    void deactivateSleepTimer();
    bool isRunning() const { return sleepTimer_.isActive(); }
    static void clearStoredTime();                     // none outlives the program
    int leftSleepTime() const { return leftSeconds_; } // below 1 when none runs

private:
    friend RaBaseSingleton;
    SleepTimer() = default;

    void sleepTimeCome();
    void warn();
    void closeWarning();

    Timer sleepTimer_;
    int leftSeconds_ = 0;
    std::weak_ptr<SleepAlertView> warning_;
    Lifetime lifetime_;
};
