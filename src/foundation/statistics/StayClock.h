#pragma once

#include "foundation/statistics/StayTimeHelper.h"
#include "platform/core/RunLoop.h"

// Measures a stay on a page, for the usage statistics.
class StayClock {
public:
    void start() { begin_ = RunLoop::now(); } // a running measurement is dropped
    [[nodiscard]] bool isRunning() const { return begin_.has_value(); }
    // Ends the measurement, if one runs.
    void report(StayTimeHelper::Page page) {
        const auto now = RunLoop::now();
        const auto stay = now - std::exchange(begin_, std::nullopt).value_or(now);
        if (const auto seconds = stay / std::chrono::seconds(1); seconds > 0)
            StayTimeHelper::accumulateStayTime(static_cast<unsigned>(seconds), page);
    }

private:
    std::optional<Milliseconds> begin_;
};
