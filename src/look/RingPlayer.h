#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "platform/core/Timer.h"

class AudioOutput;

// Plays a short sound beside the music, on an output of its own that is open only as long. Main thread.
class RingPlayer : public RaBaseSingleton<RingPlayer> {
public:
    ~RingPlayer() override;

    // A plain WAV file of 16 bits; it cuts the sound before it short. False when it can't be played.
    bool play(const QString &path);

private:
    friend RaBaseSingleton;
    RingPlayer();

    std::unique_ptr<AudioOutput> output_;
    Timer closing_;
};
