/*
 * Work from other threads and from the main one goes into two queues and a table of timers under
 * one lock, and is run with the lock released, so that it may hand over more. While a Qt
 * application exists, wake() and armTimer() have the Receiver bring about an event that ends in
 * turn(): one pass over a queue, the timers that are due, then arming for the next. Without an
 * application the queues just fill until a caller runs passes itself.
 */
#include "platform/core/MainThread.h"

#include "platform/core/DispatchQueue.h"

#include <QBasicTimer>
#include <QCoreApplication>
#include <QTimerEvent>
#include <algorithm>
#include <thread>

namespace {

const std::thread::id MainThreadId = std::this_thread::get_id();

Milliseconds machineTime() {
    return std::chrono::duration_cast<Milliseconds>(std::chrono::steady_clock::now().time_since_epoch());
}

} // namespace

class MainThread::Receiver : public QObject {
public:
    explicit Receiver(MainThread &thread) : thread_(thread) {}

    // Work that is handed over on the main thread itself waits for a timer: posted events that post more
    // events would starve the loop.
    void wake() {
        // A QBasicTimer can only be started on its object's own thread, so other threads post an
        // event.
        if (RunLoop::isMain())
            pass_.start(0, this);
        else
            QCoreApplication::postEvent(this, new QEvent(QEvent::User));
    }

    // Keeps the delay within the int a QBasicTimer takes. A timer 30 hours away wakes the loop
    // after 24; turn() finds nothing due and arms for the remaining 6.
    void callAfter(Milliseconds delay) {
        constexpr Milliseconds Longest = std::chrono::hours(24);
        next_.start(static_cast<int>(std::clamp(delay, Milliseconds(0), Longest).count()), Qt::PreciseTimer,
                    this);
    }
    void callOff() { next_.stop(); }

protected:
    bool event(QEvent *event) override {
        if (event->type() != QEvent::User && event->type() != QEvent::Timer)
            return QObject::event(event);
        // Basic timers repeat until they are stopped; the turn arms again what is still needed.
        if (event->type() == QEvent::Timer)
            (static_cast<QTimerEvent *>(event)->timerId() == pass_.timerId() ? pass_ : next_).stop();
        thread_.turn();
        return true;
    }

private:
    MainThread &thread_;
    QBasicTimer pass_;
    QBasicTimer next_;
};

MainThread &MainThread::instance() {
    static auto *thread = new MainThread; // threads may still hand work over while the program ends
    return *thread;
}

void MainThread::add(Work work) {
    const std::lock_guard guard(lock_);
    work_.push_back(std::move(work));
    wake();
    changed_.notify_all();
}

void MainThread::addIdle(Work work) {
    const std::lock_guard guard(lock_);
    idle_.push_back(std::move(work));
    wake();
    changed_.notify_all();
}

// The work is captured by reference: this frame stays until it is Done, or marks it Dropped under
// the lock, and the queued closure then returns without touching it. The step is shared because
// that closure may outlive the call. Work that is Running is waited for even when the application
// ends.
bool MainThread::addAndWait(Work work) {
    enum class Step { Waiting, Running, Done, Dropped };
    const auto step = std::make_shared<Step>(Step::Waiting);
    add([this, step, &work] {
        {
            const std::lock_guard guard(lock_);
            if (*step == Step::Dropped)
                return;
            *step = Step::Running;
        }
        work();
        const std::lock_guard guard(lock_);
        *step = Step::Done;
        changed_.notify_all();
    });
    std::unique_lock guard(lock_);
    changed_.wait(guard, [&] { return *step == Step::Done || (ended_ && *step == Step::Waiting); });
    if (*step == Step::Done)
        return true;
    *step = Step::Dropped;
    return false;
}

std::shared_ptr<Timer::Entry> MainThread::addTimer(Milliseconds delay, Milliseconds interval, Work work) {
    const std::lock_guard guard(lock_);
    auto timer = std::make_shared<Timer::Entry>();
    timer->work = std::move(work);
    timer->due = time() + std::max(delay, Milliseconds(0));
    timer->interval = interval;
    timer->order = ++timersMade_;
    // Sorted by due time, then by making: of two timers due at 500 with orders 7 and 8, 7 fires
    // first.
    timers_.emplace(std::pair(timer->due, timer->order), timer);
    armTimer();
    return timer;
}

// A timer whose work is running isn't in the table: erase() finds nothing, and the cleared flag
// keeps runDueTimer() from putting it back.
void MainThread::cancel(Timer::Entry &timer) {
    Work unused; // freed without the lock: what it holds may have timers of its own
    const std::lock_guard guard(lock_);
    timer.active = false;
    unused = std::move(timer.work);
    timers_.erase({timer.due, timer.order});
}

bool MainThread::isActive(const Timer::Entry &timer) {
    const std::lock_guard guard(lock_);
    return timer.active;
}

Milliseconds MainThread::now() {
    const std::lock_guard guard(lock_);
    return time();
}

QDateTime MainThread::date() {
    const std::lock_guard guard(lock_);
    return stopped_ ? stopped_->date : QDateTime::currentDateTime();
}

Milliseconds MainThread::time() const {
    return stopped_ ? stopped_->time : machineTime() + offset_;
}

bool MainThread::runPass() {
    std::unique_lock guard(lock_);
    auto &queue = work_.empty() ? idle_ : work_;
    const bool found = !queue.empty();
    // Counted at the start: if the first of three adds a fourth, that one waits for the next pass.
    // A nested loop may empty the queue early, hence the second test.
    for (auto left = queue.size(); left > 0 && !queue.empty(); --left) {
        Work work = std::move(queue.front());
        queue.pop_front();
        if (!queue.empty())
            wake(); // the work may turn a loop of its own, which goes on with the rest
        guard.unlock();
        work();
        work = {}; // without the lock: what it holds may have timers of its own
        guard.lock();
    }
    return found;
}

bool MainThread::runDueTimer(Milliseconds until, std::uint64_t madeBefore) {
    std::unique_lock guard(lock_);
    const auto first = timers_.begin();
    if (first == timers_.end() || first->first.first > until || first->first.second > madeBefore)
        return false;
    const auto timer = first->second;
    timers_.erase(first);
    // A timer that fires once already counts as inactive while its work runs.
    timer->active = timer->interval > Milliseconds(0);
    Work work = std::move(timer->work);
    if (stopped_)
        turnClockTo(std::max(time(), timer->due));
    guard.unlock();

    work();

    guard.lock();
    if (timer->active) {
        timer->due += timer->interval;
        // Skips missed firings but keeps the rhythm: with an interval of 100, due at 1000 and
        // finished at 1350, due becomes 1100, late is 250, and 250 - 50 + 100 leads to 1400.
        if (const auto late = time() - timer->due; late >= Milliseconds(0))
            timer->due += late - late % timer->interval + timer->interval;
        timer->work = std::move(work);
        timers_.emplace(std::pair(timer->due, timer->order), timer);
    }
    // Unlocked by hand because work is destroyed before guard: if the timer wasn't put back, work
    // still holds the closure, whose destructor may call cancel() and need the lock.
    guard.unlock();
    return true;
}

void MainThread::turn() {
    std::uint64_t made = 0;
    Milliseconds until{};
    {
        const std::lock_guard guard(lock_);
        // Cleared before the pass, so that work added from here on brings another event.
        awake_ = false;
        // Timers made during this turn get higher numbers and wait for a later one, so a delay of
        // 0 that keeps renewing itself can't hold up the loop.
        made = timersMade_;
        // With the clock stopped nothing is due this early, so timers are left to whoever turns
        // the clock.
        until = stopped_ ? Milliseconds::min() : time();
    }
    runPass();
    while (runDueTimer(until, made)) {
    }
    const std::lock_guard guard(lock_);
    // A pass serves one queue only, so idle work may be left over.
    if (!work_.empty() || !idle_.empty())
        wake();
    armTimer();
}

// One event on its way is enough for any amount of work. Without a receiver the flag stays clear,
// and applicationBegins() catches up.
void MainThread::wake() {
    if (awake_ || !receiver_)
        return;
    awake_ = true;
    receiver_->wake();
}

void MainThread::armTimer() {
    if (!receiver_)
        return;
    if (!RunLoop::isMain())
        wake(); // which arms it
    else if (timers_.empty() || stopped_)
        receiver_->callOff();
    else
        receiver_->callAfter(timers_.begin()->first.first - time());
}

bool MainThread::settle(Milliseconds limit) {
    // Measured on the machine's clock, which goes on while stopClock() holds the other.
    const auto end = std::chrono::steady_clock::now() + limit;
    while (true) {
        while (runPass()) {
        }
        std::unique_lock guard(lock_);
        if (work_.empty() && idle_.empty() && DispatchQueue::allIdle())
            return true;
        if (!changed_.wait_until(
                guard, end, [this] { return !work_.empty() || !idle_.empty() || DispatchQueue::allIdle(); }))
            return false;
    }
}

void MainThread::waitForWork(Milliseconds limit) {
    std::unique_lock guard(lock_);
    changed_.wait_for(guard, limit, [this] { return !work_.empty() || !idle_.empty(); });
}

void MainThread::queuesAreIdle() {
    // With the lock held, the notice can't fall between a waiter's check and its sleep and be
    // lost.
    const std::lock_guard guard(lock_);
    changed_.notify_all();
}

void MainThread::stopClock(const QDateTime &date) {
    const std::lock_guard guard(lock_);
    stopped_ = StoppedClock{time(), date};
    armTimer();
}

// Needs a stopped clock, as do setDate() and startClock().
void MainThread::turnClock(Milliseconds to) {
    const std::lock_guard guard(lock_);
    turnClockTo(to);
}

void MainThread::turnClockTo(Milliseconds to) {
    stopped_->date = stopped_->date.addMSecs((to - stopped_->time).count());
    stopped_->time = to;
}

void MainThread::setDate(const QDateTime &date) {
    const std::lock_guard guard(lock_);
    stopped_->date = date;
}

void MainThread::startClock() {
    const std::lock_guard guard(lock_);
    // Time goes on from where the stopped clock stands: turned to 65000 while the machine is at
    // 7000, it gives an offset of 58000.
    offset_ = stopped_->time - machineTime();
    stopped_.reset();
    armTimer();
}

void MainThread::applicationBegins() {
    const std::lock_guard guard(lock_);
    receiver_ = new Receiver(*this);
    ended_ = false;
    if (!work_.empty() || !idle_.empty())
        wake();
    armTimer();
}

void MainThread::applicationEnds() {
    std::unique_lock guard(lock_);
    ended_ = true;
    // The event this stood for goes with the receiver; left set, the flag would keep a later
    // application's receiver from being woken.
    awake_ = false;
    delete std::exchange(receiver_, nullptr);
    changed_.notify_all();
    // What other threads are writing gets done, unless something there hangs.
    changed_.wait_for(guard, std::chrono::seconds(3), [] { return DispatchQueue::allIdle(); });
}

bool RunLoop::isMain() noexcept {
    return std::this_thread::get_id() == MainThreadId;
}

static void followApplication() {
    MainThread::instance().applicationBegins();
    // Qt runs this once, when the application is destroyed, so each new application registers it
    // again.
    qAddPostRoutine([] { MainThread::instance().applicationEnds(); });
}
Q_COREAPP_STARTUP_FUNCTION(followApplication)
