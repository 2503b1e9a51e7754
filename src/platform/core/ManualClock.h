#pragma once

#include "platform/core/RunLoop.h"

// Stops the time of RunLoop for as long as it lives; a test then turns it by hand, on the main thread.
class ManualClock {
public:
    explicit ManualClock(const QDateTime &date = QDateTime::currentDateTime());
    ~ManualClock();
    ManualClock(const ManualClock &) = delete;
    ManualClock &operator=(const ManualClock &) = delete;

    // Runs every timer that falls due until then, in order, and what the main thread has waiting in between.
    void advance(Milliseconds time);
    // Another date on the user's clock; timers don't notice.
    void setDate(const QDateTime &date);
};
