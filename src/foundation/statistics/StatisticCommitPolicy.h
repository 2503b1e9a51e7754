#pragma once

#include "platform/core/RunLoop.h"

#include <optional>

// When the statistics may be sent: one upload at a time, and not too often.
class StatisticCommitPolicy {
public:
    bool canCommit() const {
        return !commitRunning_ && (!lastCommit_ || RunLoop::now() - *lastCommit_ >= std::chrono::minutes(5));
    }
    void startCommit() {
        lastCommit_ = RunLoop::now();
        commitRunning_ = true;
    }
    void endCommit() { commitRunning_ = false; }
    bool commitRunning() const { return commitRunning_; }

private:
    std::optional<Milliseconds> lastCommit_;
    bool commitRunning_ = false;
};
