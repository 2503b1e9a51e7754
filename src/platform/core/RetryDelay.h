#pragma once

#include "platform/core/RunLoop.h"

// How long to wait for a service that doesn't answer: twice as long each time, and short again after it has
// answered for a while.
class RetryDelay {
public:
    [[nodiscard]] Milliseconds next() {
        const bool isFirst = RunLoop::now() - end_ > delay_;
        delay_ = isFirst ? Shortest : std::min(2 * delay_, Longest);
        end_ = RunLoop::now() + delay_;
        return delay_;
    }

private:
    static constexpr Milliseconds Shortest = std::chrono::seconds(5);
    static constexpr Milliseconds Longest = std::chrono::minutes(1);

    Milliseconds delay_{-1};
    Milliseconds end_{};
};
