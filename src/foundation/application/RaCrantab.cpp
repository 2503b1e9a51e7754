/*
 * Keeps a list of tasks and runs them by scene or by timer. Both ways end in run, which checks
 * under the lock that the task is still listed, notes the time, and calls it with the lock
 * released.
 */
#include "foundation/application/RaCrantab.h"

#include "foundation/text/Dates.h"

#include <algorithm>

namespace {

double currentTime() {
    return static_cast<double>(millisecondsSince2001(RunLoop::date())) / 1000;
}

} // namespace

int RaCrantab::setCrantab(Block block, const QString &notification, Policy policy, double repeatSeconds) {
    if (!block)
        return -1;
    const auto task = std::make_shared<Task>();
    task->policy = policy;
    task->work = [block = std::move(block), notification] { block(notification); };

    const std::lock_guard guard(lock_);
    task->uid = nextUid_++;
    tasks_.push_back(task);
    // The task owns its timer, so the callback holds it weakly; a strong pointer would keep both
    // alive for ever. 2.5 seconds become 2500 milliseconds.
    if (policy & Repeat)
        task->timer = RunLoop::every(Milliseconds(static_cast<qint64>(repeatSeconds * 1000)),
                                     [this, weak = std::weak_ptr(task)] {
                                         if (const auto due = weak.lock())
                                             run(due, currentTime());
                                     });
    return task->uid;
}

void RaCrantab::cancelCrantab(int uid) {
    // Declared before the guard because locals are destroyed in reverse order: the lock is
    // released first.
    TaskPtr cancelled; // destroyed outside the lock, which its captures may take
    const std::lock_guard guard(lock_);
    const auto found = find(uid);
    if (found == tasks_.end())
        return;
    cancelled = *found;
    tasks_.erase(found);
}

void RaCrantab::doCrantabAt(Scene scene) {
    if (scene == Repeat)
        return;
    // Works on a copy, so tasks can set or cancel others while the loop runs. One that is added
    // meanwhile waits for the next time.
    std::vector<TaskPtr> tasks;
    {
        const std::lock_guard guard(lock_);
        std::copy_if(tasks_.begin(), tasks_.end(), std::back_inserter(tasks),
                     [&](const TaskPtr &task) { return task->policy & scene; });
    }
    const auto time = currentTime();
    for (const auto &task : tasks)
        run(task, time);
}

void RaCrantab::run(const TaskPtr &task, double time) {
    {
        const std::lock_guard guard(lock_);
        if (std::find(tasks_.begin(), tasks_.end(), task) == tasks_.end())
            return; // cancelled by one that ran before it
        task->lastRun = time;
    }
    // The mutex isn't recursive, so a task that calls back into this class would deadlock if it
    // were still held.
    task->work();
}

double RaCrantab::lastRunTime(int uid) const {
    const std::lock_guard guard(lock_);
    const auto found = find(uid);
    return found == tasks_.end() ? 0 : (*found)->lastRun;
}

std::vector<RaCrantab::TaskPtr>::const_iterator RaCrantab::find(int uid) const {
    return std::find_if(
        tasks_.begin(), tasks_.end(), [&](const TaskPtr &task) { return task->uid == uid; });
}
