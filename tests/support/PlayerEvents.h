#pragma once

#include "engine/control/IRaMediaPlayer.h"

#include <condition_variable>
#include <mutex>
#include <vector>

// Listens to a player.
class PlayerEvents final : public IRaMediaPlayerObserver {
public:
    // The first event of this code since the last one waited for.
    RaPlayerEvent waitFor(RaPlayerEventCode code);
    std::vector<RaPlayerEvent> all() const;
    std::vector<RaPlayerEventCode> codesOf(std::uint32_t source) const;

private:
    void PlayerNotifdEdaru(const RaPlayerEvent &event) override;

    mutable std::mutex lock_; // guards what is below
    std::condition_variable news_;
    std::vector<RaPlayerEvent> events_;
    std::size_t seen_ = 0;
};
