#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

// Calls the render callback in a loop, for outputs that have no device to do so.
class RenderThread {
public:
    ~RenderThread() { stop(); }

    // Each call answers how long to wait before the next one.
    void start(std::function<std::chrono::nanoseconds()> step);
    void stop(); // after the present call

private:
    std::mutex lock_; // guards stopped_
    std::condition_variable stopAsked_;
    bool stopped_ = false;
    std::thread thread_;
};
