#pragma once

#include <chrono>
#include <memory>

using Milliseconds = std::chrono::milliseconds;

// The handle of a scheduled call, which is cancelled when the handle is destroyed or assigned another timer,
// which the call itself may do too.
class Timer {
public:
    struct Entry;

    Timer() = default;
    explicit Timer(std::shared_ptr<Entry> entry) : entry_(std::move(entry)) {}
    Timer(Timer &&other) noexcept = default;
    Timer &operator=(Timer &&other) noexcept;
    ~Timer() { cancel(); }

    void cancel();
    // Still to fire (again).
    [[nodiscard]] bool isActive() const;

private:
    std::shared_ptr<Entry> entry_;
};
