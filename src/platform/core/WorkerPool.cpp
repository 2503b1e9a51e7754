#include "platform/core/WorkerPool.h"

#include <chrono>
#include <malloc.h>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

namespace {

// After a burst of work: glibc would keep what its tables and pictures took. The sanitizers have a heap of
// their own, and glibc's is never made ready for several threads there.
void releaseFreedMemory() {
#if defined(__GLIBC__) && !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
    malloc_trim(0);
#endif
}

} // namespace

void WorkerPool::run(std::function<void()> work) {
    const std::lock_guard guard(lock_);
    waiting_.push_back(std::move(work));
    if (waiting_.size() > free_)
        std::thread([this] { this->work(); }).detach();
    else
        added_.notify_one();
}

void WorkerPool::work() {
    if (yielding_ == Yielding::Yes)
        setpriority(PRIO_PROCESS, static_cast<id_t>(gettid()), 10);

    std::unique_lock guard(lock_);
    while (true) {
        if (waiting_.empty()) {
            ++free_;
            const bool found =
                added_.wait_for(guard, std::chrono::seconds(10), [this] { return !waiting_.empty(); });
            --free_;
            if (!found) {
                guard.unlock();
                return releaseFreedMemory();
            }
        }
        auto next = std::move(waiting_.front());
        waiting_.pop_front();
        guard.unlock();
        next();
        next = nullptr; // what it held goes before the thread is free again
        guard.lock();
    }
}
