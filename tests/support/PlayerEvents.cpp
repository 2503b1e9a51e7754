/*
 * Collects a player's events under a lock and lets a test wait for them in order. waitFor moves
 * seen_ past each event it looks at, matching or not, so a later wait can't return an earlier one.
 * all and codesOf work on a copy of the whole list and leave seen_ alone.
 */
#include "support/PlayerEvents.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

RaPlayerEvent PlayerEvents::waitFor(RaPlayerEventCode code) {
    std::unique_lock guard(lock_);
    for (;; ++seen_) {
        // The 20 seconds start anew for each further event; they don't limit the whole wait.
        if (!news_.wait_for(guard, 20s, [this] { return seen_ < events_.size(); })) {
            ADD_FAILURE() << "no event " << static_cast<int>(code);
            return {};
        }
        if (events_[seen_].code == code)
            return events_[seen_++];
    }
}

std::vector<RaPlayerEvent> PlayerEvents::all() const {
    const std::lock_guard guard(lock_);
    return events_;
}

std::vector<RaPlayerEventCode> PlayerEvents::codesOf(std::uint32_t source) const {
    std::vector<RaPlayerEventCode> codes;
    for (const RaPlayerEvent &event : all())
        if (event.source == source)
            codes.push_back(event.code);
    return codes;
}

void PlayerEvents::PlayerNotifdEdaru(const RaPlayerEvent &event) {
    const std::lock_guard guard(lock_);
    events_.push_back(event);
    news_.notify_all();
}
