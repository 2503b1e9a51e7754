#pragma once

#include <chrono>
#include <memory>

using Milliseconds = std::chrono::milliseconds;

// A call that waits for its time. It is called off when the handle goes or takes on another timer, which the
// call itself may do too.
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
