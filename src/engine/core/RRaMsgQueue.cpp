/*
 * Keeps messages in one list, sent ones ahead of posted ones, and handles one at each turn. A
 * sender sleeps until the flag on its own stack is set, by Run after the handling or by dropAll.
 * The queue's lock is taken before the scheduler's; the scheduler calls Run without its own, so
 * the two can't block each other.
 */
#include "engine/core/RRaMsgQueue.h"

#include <algorithm>
#include <utility>

RRaMsgQueue::~RRaMsgQueue() {
    // Needed here, while the lock and the list still exist; the base's destructor runs after they
    // are gone.
    Unbind();
}

void RRaMsgQueue::SendMsg(RaMsg message) {
    bool handled = false;
    std::unique_lock guard(lock_);
    if (closed_)
        return;
    const auto firstPosted = std::ranges::find(pending_, nullptr, &Entry::handled);
    pending_.insert(firstPosted, {std::move(message), &handled});
    SetActive();
    someHandled_.wait(guard, [&] { return handled; });
}

void RRaMsgQueue::PostMsg(RaMsg message) {
    const std::lock_guard guard(lock_);
    if (closed_)
        return;
    pending_.push_back({std::move(message), nullptr});
    SetActive();
}

void RRaMsgQueue::Flush() {
    const std::lock_guard guard(lock_);
    dropAll();
}

void RRaMsgQueue::Bind(IRaMsgHandle &messageHandler) {
    const std::lock_guard guard(lock_);
    handler_ = &messageHandler;
    CRaActiveScheduler::Add(*this);
    // Without a scheduler SetActive did nothing, so the turn for earlier messages is asked for
    // now.
    if (!pending_.empty())
        SetActive();
}

void RRaMsgQueue::Unbind() {
    const std::lock_guard guard(lock_);
    closed_ = true;
    handler_ = nullptr;
    dropAll();
    Leave();
}

void RRaMsgQueue::Run() {
    std::unique_lock guard(lock_);
    // Flush empties the list but leaves the turn asked for.
    if (pending_.empty())
        return;
    const Entry entry = std::move(pending_.front());
    pending_.pop_front();
    IRaMsgHandle *const receiver = handler_;
    guard.unlock();
    receiver->HandleMsg(entry.message);
    guard.lock();
    if (entry.handled) {
        *entry.handled = true;
        someHandled_.notify_all();
    }
    if (!pending_.empty())
        SetActive();
}

void RRaMsgQueue::dropAll() {
    for (const Entry &entry : pending_)
        if (entry.handled)
            *entry.handled = true;
    pending_.clear();
    someHandled_.notify_all();
}
