#pragma once

#include "platform/core/Notice.h"
#include "platform/core/Timer.h"

#include <vector>

class AuMusicPlayer;
struct PlayStatus;

// Stores which song plays and how far it has come, while it plays and at each pause: whatever ends the
// program takes a few seconds at most. Main thread.
class PlaceKeeper {
public:
    explicit PlaceKeeper(AuMusicPlayer &player);

    // Now, for an end that is foreseen.
    void store() const;

private:
    void follow(const PlayStatus &now);

    AuMusicPlayer &player_;
    Timer whilePlaying_;
    std::vector<Observation> observations_;
};
