#include "platform/audio/RenderThread.h"

#include <algorithm>

namespace {
// A thread that was held up hurries to keep the pace, but not after a long time.
constexpr auto MostMadeUp = std::chrono::milliseconds(100);
} // namespace

void RenderThread::start(std::function<std::chrono::nanoseconds()> step) {
    stop();
    stopped_ = false;
    thread_ = std::thread([this, step = std::move(step)] {
        auto next = std::chrono::steady_clock::now();
        std::unique_lock guard(lock_);
        while (!stopped_) {
            guard.unlock();
            const auto pause = step();
            next = std::max(next + pause, std::chrono::steady_clock::now() - MostMadeUp);
            guard.lock();
            if (pause.count() > 0) // even a wait that is over at once is a system call
                stopAsked_.wait_until(guard, next, [this] { return stopped_; });
        }
    });
}

void RenderThread::stop() {
    {
        const std::lock_guard guard(lock_);
        stopped_ = true;
    }
    stopAsked_.notify_all();
    if (thread_.joinable())
        thread_.join();
}
