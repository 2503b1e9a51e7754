#include "engine/core/CRaActive.h"

namespace {
thread_local CRaActiveScheduler *currentScheduler = nullptr;
}

CRaActive::~CRaActive() {
    Leave();
}

void CRaActive::SetActive() {
    if (scheduler) {
        const std::lock_guard guard(scheduler->lock);
        scheduler->putIntoWaiting(*this);
        scheduler->somethingToDo.notify_one();
    }
}

void CRaActive::SetActiveAfter(std::chrono::milliseconds delay) {
    if (scheduler) {
        const std::lock_guard guard(scheduler->lock);
        due = std::chrono::steady_clock::now() + delay;
    }
}

bool CRaActive::IsActive() const {
    if (!scheduler) {
        return false;
    }
    const std::lock_guard guard(scheduler->lock);
    return active;
}

void CRaActive::Cancel() {
    if (scheduler) {
        const std::lock_guard guard(scheduler->lock);
        scheduler->takeFromWaiting(*this);
    }
}

void CRaActive::Leave() {
    if (!scheduler) {
        return;
    }
    const std::lock_guard guard(scheduler->lock);
    scheduler->takeFromWaiting(*this);
    CRaActive **place = &scheduler->members;
    while (*place != this) {
        place = &(*place)->nextMember;
    }
    *place = nextMember;
    scheduler = nullptr;
}

CRaActiveScheduler::~CRaActiveScheduler() {
    if (currentScheduler == this) {
        currentScheduler = nullptr;
    }
}

void CRaActiveScheduler::Install() {
    currentScheduler = this;
}

CRaActiveScheduler *CRaActiveScheduler::Current() {
    return currentScheduler;
}

bool CRaActiveScheduler::Add(CRaActive &object) {
    CRaActiveScheduler *scheduler = currentScheduler;
    if (!scheduler || object.scheduler) {
        return false;
    }
    const std::lock_guard guard(scheduler->lock);
    object.scheduler = scheduler;
    object.nextMember = scheduler->members;
    scheduler->members = &object;
    return true;
}

void CRaActiveScheduler::Start() {
    std::unique_lock guard(lock);
    for (;;) {
        waitForWork(guard);
        if (stopped) {
            return;
        }
        CRaActive *next = waiting;
        takeFromWaiting(*next);
        guard.unlock();
        next->Run();
        guard.lock();
    }
}

void CRaActiveScheduler::waitForWork(std::unique_lock<std::mutex> &guard) {
    for (;;) {
        const auto now = std::chrono::steady_clock::now();
        std::optional<std::chrono::steady_clock::time_point> nextDue;
        for (CRaActive *member = members; member; member = member->nextMember) {
            if (member->due && *member->due <= now) {
                putIntoWaiting(*member);
            } else if (member->due && (!nextDue || *member->due < *nextDue)) {
                nextDue = member->due;
            }
        }
        if (waiting || stopped) {
            return;
        }
        if (nextDue) {
            somethingToDo.wait_until(guard, *nextDue);
        } else {
            somethingToDo.wait(guard);
        }
    }
}

void CRaActiveScheduler::Stop() {
    const std::lock_guard guard(lock);
    stopped = true;
    somethingToDo.notify_one();
}

void CRaActiveScheduler::putIntoWaiting(CRaActive &object) {
    object.due.reset();
    if (object.active) {
        return;
    }
    object.active = true;
    CRaActive **place = &waiting;
    while (*place && (*place)->priority >= object.priority) {
        place = &(*place)->nextWaiting;
    }
    object.nextWaiting = *place;
    *place = &object;
}

void CRaActiveScheduler::takeFromWaiting(CRaActive &object) {
    object.due.reset();
    if (!object.active) {
        return;
    }
    CRaActive **place = &waiting;
    while (*place != &object) {
        place = &(*place)->nextWaiting;
    }
    *place = object.nextWaiting;
    object.active = false;
}
