/*
 * Checks the order and the timing of work on the main loop, on timers and on dispatch queues. Main
 * loop work runs when a test turns the loop with runPending or runUntil; queue work runs on other
 * threads, and settle or sync waits for it. With a ManualClock, time moves only through advance(),
 * which makes the firing order exact.
 */
#include "platform/core/DispatchQueue.h"
#include "platform/core/ManualClock.h"

#include <gmock/gmock.h>
#include <thread>

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

TEST(MainLoop, DoesItsWorkInOrderAndNeverInsideTheCall) {
    std::vector<int> done;
    // The thread is joined at once, so 1 is queued before 2.
    std::thread([&] { RunLoop::onMain({Unowned, [&] { done.push_back(1); }}); }).join();
    // Queued ahead of 2 and 3, yet it runs after them, when nothing else is waiting.
    RunLoop::whenIdle({Unowned, [&] { done.push_back(4); }});
    RunLoop::onMain({Unowned, [&] {
                         done.push_back(2);
                         RunLoop::onMain({Unowned, [&] { done.push_back(3); }});
                         // On the main thread the work runs directly, since waiting for the loop
                         // would mean waiting for itself. The size is 2 because the 3 queued just
                         // before has not run.
                         EXPECT_TRUE(RunLoop::onMainAndWait([&] { EXPECT_EQ(done.size(), 2); }));
                     }});
    EXPECT_TRUE(done.empty());
    RunLoop::runPending();
    EXPECT_THAT(done, ElementsAre(1, 2, 3, 4));

    std::thread other([&] { EXPECT_TRUE(RunLoop::onMainAndWait([&] { done.push_back(5); })); });
    // The other thread is blocked until the loop turns, so joining it before this line would hang.
    EXPECT_TRUE(RunLoop::runUntil([&] { return done.size() == 5; }));
    other.join();
}

TEST(Clock, TurnsTimersByHand) {
    ManualClock clock(QDateTime(QDate(2015, 2, 2), QTime(23, 59, 50)));
    std::vector<std::string> fired;
    const auto note = [&](const char *name) { return [&fired, name] { fired.emplace_back(name); }; };
    const auto late = RunLoop::after(2s, note("late"));
    // The callback refers to the variable steady itself, which therefore has to live as long as
    // the timer can fire.
    Timer steady = RunLoop::every(900ms, [&] {
        fired.emplace_back("steady");
        if (fired.size() == 6)
            steady.cancel(); // from its own call
    });
    const auto now = RunLoop::after(0s, note("now"));
    auto calledOff = RunLoop::after(1s, note("never"));
    calledOff = RunLoop::after(1s, note("again")); // takes its place
    // Turning the loop isn't enough, even for a delay of zero: the clock has to be advanced.
    RunLoop::runPending();
    EXPECT_TRUE(fired.empty());

    clock.advance(1s);
    EXPECT_THAT(fired, ElementsAre("now", "steady", "again"));
    EXPECT_TRUE(steady.isActive());
    EXPECT_FALSE(now.isActive());
    // steady fires at 1.8 s, late at 2 s and steady again at 2.7 s. That is the sixth entry, where
    // it cancels itself, so the other 8.3 s add nothing.
    clock.advance(10s);
    EXPECT_THAT(fired, ElementsAre("now", "steady", "again", "steady", "late", "steady"));
    // 23:59:50 plus 11 s is one second past midnight.
    EXPECT_EQ(RunLoop::date().date().day(), 3);
}

TEST(Clock, ALongPauseIsOneFiring) {
    int fired = 0;
    const auto steady = RunLoop::every(1ms, [&] { ++fired; });
    // This test runs in real time. About 50 firings fall due during the busy loop, and they must
    // not be made up for one by one.
    const auto until = RunLoop::now() + 50ms;
    while (RunLoop::now() < until) { // the main thread is busy
    }
    RunLoop::runUntil([&] { return fired > 0; });
    EXPECT_LT(fired, 5);
}

TEST(Queues, RunSerialWorkInOrderAndWaitWhileSuspended) {
    const auto queue = DispatchQueue::serial("test");
    std::vector<int> done;
    queue.suspend();
    // Suspensions are counted: after two of them the first resume() starts nothing.
    queue.suspend();
    for (int i = 0; i < 100; ++i)
        queue.async([&, i] { done.push_back(i); });
    queue.resume();
    EXPECT_TRUE(RunLoop::settle());
    EXPECT_TRUE(done.empty());
    queue.resume();
    // The outer sync waits for the 100 numbers queued before it, so 100 comes last. The inner one
    // would wait for itself if it were queued.
    queue.sync([&] { queue.sync([&] { done.push_back(100); }); }); // within itself directly
    EXPECT_EQ(done.size(), 101);
    EXPECT_TRUE(std::is_sorted(done.begin(), done.end()));

    // Linux thread names take at most 16 bytes with the final zero.
    char name[16]; // for who debugs it
    queue.sync([&] { pthread_getname_np(pthread_self(), name, sizeof name); });
    EXPECT_STREQ(name, "test");
}

TEST(Queues, RunConcurrentWorkSideBySide) {
    for (const auto &queue : {DispatchQueue::global(), DispatchQueue::global(QueuePriority::Background),
                              DispatchQueue::concurrent("test")}) {
        std::atomic<int> present = 0;
        for (int i = 0; i < 8; ++i)
            queue.async([&] {
                ++present;
                // No task leaves before all eight run at once, so a queue with fewer threads at
                // hand would never settle.
                while (present < 8) // each waits for all the others
                    std::this_thread::yield();
            });
        EXPECT_TRUE(RunLoop::settle());
        EXPECT_EQ(present, 8);
    }
}

TEST(Queues, WaitForADelay) {
    ManualClock clock;
    std::atomic<int> done = 0;
    DispatchQueue::global().after(1s, [&] { ++done; });
    clock.advance(999ms);
    // Gives a block that started too early the time to run, or the 0 would prove nothing.
    RunLoop::settle();
    EXPECT_EQ(done, 0);
    clock.advance(1ms);
    RunLoop::settle();
    EXPECT_EQ(done, 1);
}

} // namespace
