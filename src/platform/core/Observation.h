#pragma once

#include <functional>
#include <utility>

// Something that is being observed: it is told for as long as the owner keeps this handle. A handler that is
// running on another thread when the handle goes finishes its call.
class Observation {
public:
    Observation() = default;
    explicit Observation(std::function<void()> end) : end_(std::move(end)) {}
    Observation(Observation &&other) noexcept : end_(std::exchange(other.end_, nullptr)) {}
    Observation &operator=(Observation &&other) noexcept {
        if (this != &other) {
            end();
            end_ = std::exchange(other.end_, nullptr);
        }
        return *this;
    }
    ~Observation() { end(); }

    void end() {
        if (const auto finish = std::exchange(end_, nullptr))
            finish();
    }
    explicit operator bool() const noexcept { return end_ != nullptr; }

private:
    std::function<void()> end_;
};
