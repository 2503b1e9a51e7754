#pragma once

#include "platform/core/RunLoop.h"

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <map>
#include <mutex>
#include <optional>

struct Timer::Entry {
    RunLoop::Work work;
    Milliseconds due{};
    Milliseconds interval{}; // 0: fires once
    std::uint64_t order = 0; // among those that fall due together
    bool active = true;
};

// The main thread's work queue, timers and clock, behind RunLoop. It works before the Qt
// application exists and is driven by its event loop from then on.
class MainThread {
public:
    using Work = RunLoop::Work;

    static MainThread &instance();

    void add(Work work);
    void addIdle(Work work);
    bool addAndWait(Work work);

    std::shared_ptr<Timer::Entry> addTimer(Milliseconds delay, Milliseconds interval, Work work);
    void cancel(Timer::Entry &timer);
    bool isActive(const Timer::Entry &timer);

    Milliseconds now();
    QDateTime date();

    // One pass: the work that waits at its beginning; idle work only when there was no other. False when
    // nothing waited.
    bool runPass();
    // The first timer that is due by then, unless it was made after the given number of others.
    bool runDueTimer(Milliseconds until, std::uint64_t madeBefore = UINT64_MAX);
    bool settle(Milliseconds limit);
    void turn(); // one pass and the timers that are due, as the event loop does it
    void waitForWork(Milliseconds limit);
    void queuesAreIdle();

    void stopClock(const QDateTime &date);
    void turnClock(Milliseconds to);
    void setDate(const QDateTime &date);
    void startClock();

    void applicationBegins();
    void applicationEnds();

private:
    class Receiver; // takes the calls of Qt's event loop
    struct StoppedClock {
        Milliseconds time;
        QDateTime date;
    };

    // These are called with the lock held.
    void wake();
    void armTimer();
    Milliseconds time() const;
    void turnClockTo(Milliseconds time);

    std::mutex lock_; // guards everything below
    std::condition_variable changed_;
    std::deque<Work> work_;
    std::deque<Work> idle_;
    std::map<std::pair<Milliseconds, std::uint64_t>, std::shared_ptr<Timer::Entry>> timers_;
    std::uint64_t timersMade_ = 0;
    std::optional<StoppedClock> stopped_;
    Milliseconds offset_{}; // what stopped clocks have put the time ahead by
    Receiver *receiver_ = nullptr;
    bool awake_ = false;
    bool ended_ = false;
};
