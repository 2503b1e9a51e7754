#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "platform/core/RunLoop.h"

#include <QFlags>
#include <mutex>
#include <vector>

// Tasks that run at an event of the application's life cycle, which the shell reports, or periodically. Any
// thread may use it.
class RaCrantab : public RaBaseSingleton<RaCrantab> {
public:
    enum Scene { DidLaunch = 1, DidEnterBackground = 2, DidResumeActive = 4, Repeat = 8 };
    Q_DECLARE_FLAGS(Policy, Scene)
    using Block = std::function<void(const QString &notification)>;

    // Answers the task's number; -1 without a block. The block is handed the notification text. With Repeat
    // it also runs on the main thread each time the seconds have passed.
    int setCrantab(Block block, const QString &notification, Policy policy, double repeatSeconds = 0);
    void cancelCrantab(int uid); // one that is running on another thread finishes

    // Runs the scene's tasks, in the order in which they were set, before it returns.
    void doCrantabAt(Scene scene);

    double lastRunTime(int uid) const; // seconds since 2001; 0 before the first run

private:
    struct Task {
        int uid = 0;
        Policy policy;
        std::function<void()> work;
        double lastRun = 0;
        Timer timer = {};
    };
    using TaskPtr = std::shared_ptr<Task>;
    void run(const TaskPtr &task, double time);
    std::vector<TaskPtr>::const_iterator find(int uid) const; // with the lock held

    mutable std::mutex lock_; // guards what follows; no task runs under it
    std::vector<TaskPtr> tasks_;
    int nextUid_ = 0;
};
Q_DECLARE_OPERATORS_FOR_FLAGS(RaCrantab::Policy)
