#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "platform/core/Deferred.h"
#include "platform/core/Notice.h"
#include "platform/core/Timer.h"

// Brings the favourite songs and collected lists of all the user's devices together while the program runs.
// What the service has is asked for every few minutes and when the network returns. Main thread.
class FavouritesSync : public RaBaseSingleton<FavouritesSync> {
public:
    void pull(); // at once, for a screen that shows them; a log-in pulls by itself

    // Before the session ends, or the program: the service hears what has been changed last. It tells when
    // that is done, at the latest after two seconds; whatever failed stays stored.
    void sendLastChanges(const Deferred<> &done);
    void sendLastChangesAndWait(); // and whatever waits for them is done too

private:
    friend RaBaseSingleton;
    FavouritesSync();

    void pullAfter(Milliseconds time);
    void answered();
    void tellAll();

    Timer nextPull_;
    std::vector<Deferred<>> waiting_; // for the last changes to be sent
    int unanswered_ = 0;
    Timer patience_;
    std::vector<Observation> observations_;
    Lifetime lifetime_;
};
