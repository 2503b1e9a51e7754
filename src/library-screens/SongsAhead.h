#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "platform/core/Deferred.h"
#include "platform/core/Observation.h"
#include "platform/core/Timer.h"

// Reads the list of all songs in the background, and again soon after each change to them. The library
// remembers it, so neither the screen nor the queue that asks for it next has to wait.
class SongsAhead : public RaBaseSingleton<SongsAhead> {
public:
    void read(Deferred<> done = {});

private:
    friend RaBaseSingleton;
    SongsAhead();

    Timer quiet_;
    Observation library_;
};
