#include "engine/core/CRaActive.h"

namespace {
thread_local CRaActiveScheduler *currentScheduler = nullptr;
}

CRaActive::~CRaActive() {
    if (scheduler) {
        scheduler->remove(*this);
    }
}

void CRaActive::SetActive() {
    if (!scheduler) {
        return;
    }
    const std::lock_guard guard(scheduler->lock);
    if (active) {
        return;
    }
    active = true;
    CRaActive **place = &scheduler->waiting;
    while (*place && (*place)->priority >= priority) {
        place = &(*place)->nextWaiting;
    }
    nextWaiting = *place;
    *place = this;
    scheduler->somethingToDo.notify_one();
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
    DoCancel();
}

CRaActiveScheduler::~CRaActiveScheduler() {
    for (CRaActive *member = members; member; member = member->nextMember) {
        member->scheduler = nullptr;
    }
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
        somethingToDo.wait(guard, [this] { return waiting || stopped; });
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

void CRaActiveScheduler::Stop() {
    std::unique_lock guard(lock);
    stopped = true;
    while (CRaActive *member = members) {
        takeFromWaiting(*member);
        members = member->nextMember;
        member->scheduler = nullptr;
        guard.unlock();
        member->DoCancel();
        guard.lock();
    }
}

void CRaActiveScheduler::remove(CRaActive &object) {
    const std::lock_guard guard(lock);
    takeFromWaiting(object);
    CRaActive **place = &members;
    while (*place && *place != &object) {
        place = &(*place)->nextMember;
    }
    if (*place) {
        *place = object.nextMember;
    }
}

void CRaActiveScheduler::takeFromWaiting(CRaActive &object) {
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
