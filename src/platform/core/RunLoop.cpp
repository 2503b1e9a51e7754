/*
 * A static front for the one MainThread: calls are passed on to its queues, timers and clock, with
 * the cases settled here that it doesn't handle itself.
 */
#include "platform/core/RunLoop.h"

#include "platform/core/MainThread.h"

#include <QCoreApplication>

void RunLoop::onMain(Deferred<> work) {
    MainThread::instance().add(std::move(work));
}

void RunLoop::whenIdle(Deferred<> work) {
    MainThread::instance().addIdle(std::move(work));
}

bool RunLoop::onMainAndWait(Work work) {
    if (!isMain())
        return MainThread::instance().addAndWait(std::move(work));
    // Queued instead, the work would wait for the very thread that is waiting for it.
    work();
    return true;
}

Timer RunLoop::after(Milliseconds delay, Work work) {
    return Timer(MainThread::instance().addTimer(delay, Milliseconds(0), std::move(work)));
}

Timer RunLoop::every(Milliseconds interval, Work work) {
    // An interval of 0 would make addTimer() treat it as a timer that fires once.
    interval = std::max(interval, Milliseconds(1));
    return Timer(MainThread::instance().addTimer(interval, interval, std::move(work)));
}

Milliseconds RunLoop::now() {
    return MainThread::instance().now();
}

QDateTime RunLoop::date() {
    return MainThread::instance().date();
}

void RunLoop::runPending() {
    while (MainThread::instance().runPass()) {
    }
}

bool RunLoop::settle(Milliseconds limit) {
    return MainThread::instance().settle(limit);
}

bool RunLoop::runUntil(const std::function<bool()> &condition, Milliseconds limit) {
    const auto end = std::chrono::steady_clock::now() + limit;
    // The condition is asked before the limit, so one that already holds gives true even with a
    // limit of 0.
    while (!condition()) {
        if (std::chrono::steady_clock::now() >= end)
            return false;
        // Processing events reaches turn() through the receiver; without an application it is
        // called directly.
        if (QCoreApplication::instance())
            QCoreApplication::processEvents();
        else
            MainThread::instance().turn();
        MainThread::instance().waitForWork(Milliseconds(5)); // the condition may change without any
    }
    return true;
}
