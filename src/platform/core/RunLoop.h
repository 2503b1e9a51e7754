#pragma once

#include "platform/core/Deferred.h"
#include "platform/core/Timer.h"

#include <QDateTime>
#include <functional>

// The main thread's loop. All time goes through here: timers, delayed calls, animation. Tests put a
// ManualClock in and turn it by hand.
class RunLoop {
public:
    using Work = std::function<void()>;

    static bool isMain() noexcept;

    // In order, without waiting, never before this call returns.
    static void onMain(Deferred<> work);
    // After everything else that waits on the main thread.
    static void whenIdle(Deferred<> work);
    // Waits until the main thread has done it; directly when this is the main thread. False when the
    // application ended first and the work was never begun.
    static bool onMainAndWait(Work work);

    // Timers fire on the main thread, whichever thread made them, in the order in which they fall due; a
    // delay of 0 means a later pass. One that repeats doesn't make up for firings that were missed.
    [[nodiscard]] static Timer after(Milliseconds delay, Work work);
    [[nodiscard]] static Timer every(Milliseconds interval, Work work);

    // Time that only runs forward, for measuring; and the date for the user, which may be set back.
    static Milliseconds now();
    static QDateTime date();

    // Does what waits on the main thread, and what that brings up, until nothing is left: tests turn the
    // loop with it. Timers wait for their time.
    static void runPending();
    // The same, also waiting for the dispatch queues to finish. False when they took longer than the limit.
    static bool settle(Milliseconds limit = std::chrono::minutes(2));
    // Turns the loop, timers included, until the condition holds: for what comes from outside. False when
    // that took longer than the limit.
    static bool runUntil(const std::function<bool()> &condition,
                         Milliseconds limit = std::chrono::minutes(2));
};
