#pragma once

#include "platform/core/RunLoop.h"

// Stops the time of RunLoop for as long as it lives; a test then turns it by hand, on the main thread.
class ManualClock {
public:
    // Not the machine's date: a minute or an hour that happens to end in a test would change its course.
    explicit ManualClock(const QDateTime &date = QDateTime(QDate(2015, 2, 2), QTime(9, 0)));
    ~ManualClock();
    ManualClock(const ManualClock &) = delete;
    ManualClock &operator=(const ManualClock &) = delete;

    // Runs every timer that falls due until then, in order, and what the main thread has waiting in between.
    void advance(Milliseconds time);
    // Another date on the user's clock; timers don't notice.
    void setDate(const QDateTime &date);
};
