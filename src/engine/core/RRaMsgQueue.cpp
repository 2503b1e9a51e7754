#include "engine/core/RRaMsgQueue.h"

#include <algorithm>
#include <utility>

RRaMsgQueue::~RRaMsgQueue() {
    Unbind();
}

void RRaMsgQueue::SendMsg(RaMsg message) {
    bool handled = false;
    std::unique_lock guard(lock);
    if (closed) {
        return;
    }
    const auto firstPosted = std::ranges::find(pending, nullptr, &Entry::handled);
    pending.insert(firstPosted, {std::move(message), &handled});
    SetActive();
    someHandled.wait(guard, [&] { return handled; });
}

void RRaMsgQueue::PostMsg(RaMsg message) {
    const std::lock_guard guard(lock);
    if (closed) {
        return;
    }
    pending.push_back({std::move(message), nullptr});
    SetActive();
}

void RRaMsgQueue::Flush() {
    const std::lock_guard guard(lock);
    dropAll();
}

void RRaMsgQueue::Bind(IRaMsgHandle &messageHandler) {
    const std::lock_guard guard(lock);
    handler = &messageHandler;
    CRaActiveScheduler::Add(*this);
    if (!pending.empty()) {
        SetActive();
    }
}

void RRaMsgQueue::Unbind() {
    const std::lock_guard guard(lock);
    closed = true;
    handler = nullptr;
    dropAll();
    Leave();
}

void RRaMsgQueue::Run() {
    std::unique_lock guard(lock);
    if (pending.empty()) {
        return;
    }
    const Entry entry = std::move(pending.front());
    pending.pop_front();
    IRaMsgHandle *const receiver = handler;
    guard.unlock();
    receiver->HandleMsg(entry.message);
    guard.lock();
    if (entry.handled) {
        *entry.handled = true;
        someHandled.notify_all();
    }
    if (!pending.empty()) {
        SetActive();
    }
}

void RRaMsgQueue::dropAll() {
    for (const Entry &entry : pending) {
        if (entry.handled) {
            *entry.handled = true;
        }
    }
    pending.clear();
    someHandled.notify_all();
}
