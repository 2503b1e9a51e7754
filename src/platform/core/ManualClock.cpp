/*
 * Holds MainThread's clock still and turns it by hand, alternating waiting work with due timers.
 */
#include "platform/core/ManualClock.h"

#include "platform/core/MainThread.h"

ManualClock::ManualClock(const QDateTime &date) {
    MainThread::instance().stopClock(date);
}

ManualClock::~ManualClock() {
    MainThread::instance().startClock();
}

void ManualClock::advance(Milliseconds time) {
    auto &thread = MainThread::instance();
    const auto until = thread.now() + time;
    do
        RunLoop::runPending();
    while (thread.runDueTimer(until));
    // The last timer leaves the clock at its own due time; this covers the rest of the span.
    thread.turnClock(until);
}

void ManualClock::setDate(const QDateTime &date) {
    MainThread::instance().setDate(date);
}
