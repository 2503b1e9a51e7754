#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>

// A thread pool that grows when no thread is free and shrinks when threads stay idle. Work may block for as
// long as it likes; how much may run at once is the caller's affair.
class WorkerPool {
public:
    enum class Yielding { No, Yes }; // to everything else that wants the processor

    explicit WorkerPool(Yielding yielding) : yielding_(yielding) {}
    void run(std::function<void()> work);

private:
    void work();

    const Yielding yielding_;
    std::mutex lock_; // guards what follows
    std::condition_variable added_;
    std::deque<std::function<void()>> waiting_;
    std::size_t free_ = 0;
};
