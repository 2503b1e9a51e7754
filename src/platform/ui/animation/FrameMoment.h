#pragma once

#include "platform/core/RunLoop.h"

#include <optional>
#include <utility>

// A frame shows one moment, however long it takes to make and to paint: all that moves is where it was then.
class FrameMoment {
public:
    explicit FrameMoment(Milliseconds time) : outer_(std::exchange(held_, time)) {}
    FrameMoment(const FrameMoment &) = delete;
    FrameMoment &operator=(const FrameMoment &) = delete;
    ~FrameMoment() { held_ = outer_; }

    // Of the frame that is being made or painted, if any.
    static Milliseconds now() { return held_.value_or(RunLoop::now()); }

private:
    static inline std::optional<Milliseconds> held_;
    std::optional<Milliseconds> outer_;
};
