#pragma once

#include "engine/core/RaResult.h"

// What the elements of the pipeline tell the play control, on the play thread.
class IRaElementObserver {
public:
    // All that there was to play has been heard. The reason is RaKErrNone at the end of the song or of its
    // play range, else what cut it short.
    virtual void EndOfStream(RaResult reason) = 0;

    enum class Notice {
        DurationFinal,
        DnsResolved,
        ServerConnected,
        HeaderReceived,
        BufferingStarted,
        ServerMissed,
        DataMissing, // again and again, until more of a network song comes
    };
    virtual void ElementNotify(Notice notice) = 0;
    // The media library gives no more of the song: RaKErrSourceInterrupted or RaKErrAccessFailed.
    virtual void ElementException(RaResult error) = 0;

protected:
    ~IRaElementObserver() = default;
};
