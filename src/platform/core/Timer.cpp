/*
 * Passes a handle's requests on to the MainThread; a handle without an entry is inactive, and
 * cancelling it does nothing.
 */
#include "platform/core/Timer.h"

#include "platform/core/MainThread.h"

Timer &Timer::operator=(Timer &&other) noexcept {
    if (this != &other) {
        cancel();
        entry_ = std::move(other.entry_);
    }
    return *this;
}

void Timer::cancel() {
    // entry_ is emptied before the call, so a cancel from within it finds nothing left to do.
    if (const auto entry = std::exchange(entry_, nullptr))
        MainThread::instance().cancel(*entry);
}

bool Timer::isActive() const {
    return entry_ && MainThread::instance().isActive(*entry_);
}
