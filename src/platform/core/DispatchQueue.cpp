/*
 * Runs work on the main thread or on pooled worker threads. The State of a queue holds its work in
 * order and occupies at most "width" workers, each of which takes work from the front until
 * nothing waits or the queue is suspended. A count common to these queues tells the main thread
 * when the last work is done; suspend takes the waiting work out of it and resume puts it back.
 */
#include "platform/core/DispatchQueue.h"

#include "platform/core/MainThread.h"
#include "platform/core/WorkerPool.h"

#include <atomic>
#include <pthread.h>

namespace {

// So much work of one queue may run, or block, side by side.
constexpr int WidthOfConcurrent = 16;
// Linux allows 16 with the closing null and refuses a longer name altogether.
constexpr qsizetype LongestThreadName = 15; // bytes

std::atomic<int> unfinished = 0; // in all queues but what waits in suspended ones

void finished(int count) {
    // fetch_sub returns the old value, so just the call that reaches zero reports it. Without the
    // first test, suspending an empty queue would report it too.
    if (count > 0 && unfinished.fetch_sub(count) == count)
        MainThread::instance().queuesAreIdle();
}

WorkerPool &pool(QueuePriority priority) {
    static auto *usual = new WorkerPool(WorkerPool::Yielding::No); // both outlive the end of main
    static auto *yielding = new WorkerPool(WorkerPool::Yielding::Yes);
    return priority == QueuePriority::Low || priority == QueuePriority::Background ? *yielding : *usual;
}

} // namespace

struct DispatchQueue::State : std::enable_shared_from_this<State> {
    enum class Kind { Main, Global, Private };

    State(Kind k, const QString &l, int w, QueuePriority p)
        : kind(k), label(l.toUtf8().left(LongestThreadName)), width(w), threads(pool(p)) {}

    const Kind kind;
    const QByteArray label;
    const int width;
    WorkerPool &threads;

    std::mutex lock; // guards what follows
    std::deque<Work> waiting;
    int running = 0;
    int suspended = 0;

    static thread_local const State *current;

    void add(Work work) {
        const std::lock_guard guard(lock);
        waiting.push_back(std::move(work));
        if (suspended == 0) {
            // Counted under the lock, before a worker can take the work and count it as finished.
            ++unfinished;
            startWorkers(1);
        }
    }

    void startWorkers(std::size_t wanted) {
        for (; wanted > 0 && running < width; --wanted) {
            ++running;
            // The worker holds the state, which therefore outlives the last handle.
            threads.run([self = shared_from_this()] { self->work(); });
        }
    }

    void work() {
        const auto *before = std::exchange(current, this);
        pthread_setname_np(pthread_self(), label.constData());
        std::unique_lock guard(lock);
        while (suspended == 0 && !waiting.empty()) {
            auto next = std::move(waiting.front());
            waiting.pop_front();
            guard.unlock();
            next();
            // Lets go of all that the work holds before it counts as done, and outside the lock,
            // since a destructor may submit again.
            next = nullptr;
            finished(1);
            guard.lock();
        }
        // Still under the lock that saw the queue empty, so work added next finds the place free
        // and starts a worker.
        --running;
        current = before;
    }
};

thread_local const DispatchQueue::State *DispatchQueue::State::current = nullptr;

DispatchQueue DispatchQueue::main() {
    static const DispatchQueue queue(
        std::make_shared<State>(State::Kind::Main, QStringLiteral("main"), 1, QueuePriority::Default));
    return queue;
}

DispatchQueue DispatchQueue::global(QueuePriority priority) {
    const auto make = [](const char *label, QueuePriority p) {
        return DispatchQueue(
            std::make_shared<State>(State::Kind::Global, QString::fromLatin1(label), WidthOfConcurrent, p));
    };
    static const DispatchQueue high = make("high", QueuePriority::High);
    static const DispatchQueue usual = make("default", QueuePriority::Default);
    static const DispatchQueue low = make("low", QueuePriority::Low);
    static const DispatchQueue background = make("background", QueuePriority::Background);
    switch (priority) {
    case QueuePriority::High:
        return high;
    case QueuePriority::Low:
        return low;
    case QueuePriority::Background:
        return background;
    case QueuePriority::Default:
        break;
    }
    return usual;
}

DispatchQueue DispatchQueue::serial(const QString &label) {
    return DispatchQueue(std::make_shared<State>(State::Kind::Private, label, 1, QueuePriority::Default));
}

DispatchQueue DispatchQueue::concurrent(const QString &label) {
    return DispatchQueue(
        std::make_shared<State>(State::Kind::Private, label, WidthOfConcurrent, QueuePriority::Default));
}

void DispatchQueue::async(Work work) const {
    if (state_->kind == State::Kind::Main)
        RunLoop::onMain({Unowned, std::move(work)});
    else
        state_->add(std::move(work));
}

void DispatchQueue::sync(Work work) const {
    if (state_->kind == State::Kind::Main) {
        RunLoop::onMainAndWait(std::move(work));
        return;
    }
    // A serial queue that waited here for itself would wait forever, as its one worker is the
    // waiting thread.
    if (state_->kind == State::Kind::Global || State::current == state_.get()) {
        work();
        return;
    }
    std::mutex lock;
    std::condition_variable done;
    bool isDone = false;
    state_->add([&] {
        work();
        // Notifies under the lock: otherwise the waiting thread could wake, return and destroy the
        // condition while it is still in use.
        const std::lock_guard guard(lock);
        isDone = true;
        done.notify_one();
    });
    std::unique_lock guard(lock);
    done.wait(guard, [&] { return isDone; });
}

void DispatchQueue::after(Milliseconds delay, Work work) const {
    MainThread::instance().addTimer(
        delay, Milliseconds(0), [queue = *this, work = std::move(work)] { queue.async(work); });
}

void DispatchQueue::suspend() const {
    if (state_->kind != State::Kind::Private)
        return;
    const std::lock_guard guard(state_->lock);
    // Only the first suspend changes the count. With one running and three waiting it drops by
    // three; the running one finishes as usual.
    if (state_->suspended++ == 0)
        finished(static_cast<int>(state_->waiting.size()));
}

void DispatchQueue::resume() const {
    const std::lock_guard guard(state_->lock);
    if (state_->suspended == 0 || --state_->suspended > 0)
        return;
    unfinished += static_cast<int>(state_->waiting.size());
    // Asks for a worker for each waiting work, but startWorkers stops at the width: of 20 in an
    // idle concurrent queue, 16 start at once.
    state_->startWorkers(state_->waiting.size());
}

bool DispatchQueue::allIdle() {
    return unfinished == 0;
}
