/*
 * Runs a thread's loop of turns over two lists linked through the objects themselves: the members,
 * and those of them that wait for a turn. A request puts its object into the waiting list under
 * the scheduler's lock and wakes the loop, which takes out the first one and runs it with the lock
 * released. Install must come before Add on the same thread, as Add finds the scheduler through a
 * thread-local pointer.
 */
#include "engine/core/CRaActive.h"

namespace {
thread_local CRaActiveScheduler *currentScheduler = nullptr;
}

CRaActive::~CRaActive() {
    Leave();
}

void CRaActive::SetActive() {
    if (scheduler_) {
        const std::lock_guard guard(scheduler_->lock_);
        scheduler_->putIntoWaiting(*this);
        scheduler_->somethingToDo_.notify_one();
    }
}

// Wakes nobody: the loop sees the new time when it next goes through the members. That is why the
// call belongs on the loop's own thread.
void CRaActive::SetActiveAfter(std::chrono::milliseconds delay) {
    if (scheduler_) {
        const std::lock_guard guard(scheduler_->lock_);
        due_ = std::chrono::steady_clock::now() + delay;
    }
}

bool CRaActive::IsActive() const {
    if (!scheduler_)
        return false;
    const std::lock_guard guard(scheduler_->lock_);
    return active_;
}

void CRaActive::Cancel() {
    if (scheduler_) {
        const std::lock_guard guard(scheduler_->lock_);
        scheduler_->takeFromWaiting(*this);
    }
}

void CRaActive::Leave() {
    if (!scheduler_)
        return;
    const std::lock_guard guard(scheduler_->lock_);
    scheduler_->takeFromWaiting(*this);
    // Follows the links rather than the objects, so that the first member is unlinked like the
    // others.
    CRaActive **place = &scheduler_->members_;
    while (*place != this)
        place = &(*place)->nextMember_;
    *place = nextMember_;
    scheduler_ = nullptr;
}

CRaActiveScheduler::~CRaActiveScheduler() {
    if (currentScheduler == this)
        currentScheduler = nullptr;
}

void CRaActiveScheduler::Install() {
    currentScheduler = this;
}

CRaActiveScheduler *CRaActiveScheduler::Current() {
    return currentScheduler;
}

bool CRaActiveScheduler::Add(CRaActive &object) {
    CRaActiveScheduler *scheduler = currentScheduler;
    if (!scheduler || object.scheduler_)
        return false;
    const std::lock_guard guard(scheduler->lock_);
    object.scheduler_ = scheduler;
    object.nextMember_ = scheduler->members_;
    scheduler->members_ = &object;
    return true;
}

void CRaActiveScheduler::Start() {
    std::unique_lock guard(lock_);
    for (;;) {
        waitForWork(guard);
        if (stopped_)
            return;
        CRaActive *next = waiting_;
        // Taken out before its turn, so that a SetActive during Run asks for another one.
        takeFromWaiting(*next);
        // Run may need this lock through SetActive, Cancel or Leave, and the mutex isn't
        // recursive. After Run, next isn't touched again.
        guard.unlock();
        next->Run();
        guard.lock();
    }
}

void CRaActiveScheduler::waitForWork(std::unique_lock<std::mutex> &guard) {
    for (;;) {
        const auto now = std::chrono::steady_clock::now();
        std::optional<std::chrono::steady_clock::time_point> nextDue;
        // Those whose time has come join the waiting list; the earliest of the remaining times
        // limits the sleep.
        for (CRaActive *member = members_; member; member = member->nextMember_)
            if (member->due_ && *member->due_ <= now)
                putIntoWaiting(*member);
            else if (member->due_ && (!nextDue || *member->due_ < *nextDue))
                nextDue = member->due_;
        // Tested under the lock that the wait gives up, so that no request is missed in between.
        // After any wake-up, everything is looked at afresh.
        if (waiting_ || stopped_)
            return;
        if (nextDue)
            somethingToDo_.wait_until(guard, *nextDue);
        else
            somethingToDo_.wait(guard);
    }
}

void CRaActiveScheduler::Stop() {
    const std::lock_guard guard(lock_);
    stopped_ = true;
    somethingToDo_.notify_one();
}

// An object that already waits keeps its one place, and a delay still running is dropped in favour
// of that turn.
void CRaActiveScheduler::putIntoWaiting(CRaActive &object) {
    object.due_.reset();
    if (object.active_)
        return;
    object.active_ = true;
    CRaActive **place = &waiting_;
    // Passes equal priorities too, which keeps them in the order of asking: a 5 goes behind 7 and
    // 5, but before 3.
    while (*place && (*place)->priority_ >= object.priority_)
        place = &(*place)->nextWaiting_;
    object.nextWaiting_ = *place;
    *place = &object;
}

void CRaActiveScheduler::takeFromWaiting(CRaActive &object) {
    object.due_.reset();
    if (!object.active_)
        return;
    CRaActive **place = &waiting_;
    while (*place != &object)
        place = &(*place)->nextWaiting_;
    *place = object.nextWaiting_;
    object.active_ = false;
}
