/*
 * Collects the player's events under a lock and lets a test wait for them in order. The player's
 * callback appends and wakes the waiter, which goes through the list from where the last wait
 * ended. Events that a wait skips can't be waited for later, but all() and codesOf() still show
 * them.
 */
#include "PlayerEvents.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

RaPlayerEvent PlayerEvents::waitFor(RaPlayerEventCode code) {
    std::unique_lock guard(lock);
    for (;; ++seen) {
        // The 20 seconds begin anew with each event, and running out of them fails the test.
        if (!news.wait_for(guard, 20s, [this] { return seen < events.size(); })) {
            ADD_FAILURE() << "no event " << static_cast<int>(code);
            return {};
        }
        if (events[seen].code == code)
            return events[seen++];
    }
}

std::vector<RaPlayerEvent> PlayerEvents::all() const {
    const std::lock_guard guard(lock);
    return events;
}

std::vector<RaPlayerEventCode> PlayerEvents::codesOf(std::uint32_t source) const {
    std::vector<RaPlayerEventCode> codes;
    // all() returns a copy and has released the lock by then.
    for (const RaPlayerEvent &event : all())
        if (event.source == source)
            codes.push_back(event.code);
    return codes;
}

void PlayerEvents::PlayerNotifdEdaru(const RaPlayerEvent &event) {
    const std::lock_guard guard(lock);
    events.push_back(event);
    news.notify_all();
}
