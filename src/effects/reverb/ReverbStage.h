#pragma once

#include "effects/dsp/LimiterPair.h"
#include "effects/reverb/ReverbEngine.h"

// The sound, a little softer, with the room's answer to it.
class ReverbStage {
public:
    void Configure(int sampleRate, const ReverbSettings &settings, bool limiting) {
        engine_.Configure(sampleRate, settings);
        limiter_.setLimiting(limiting);
    }
    void Process(std::span<effects::Frame> frames); // at most effects::blockFrames at a time
    void Reset();

private:
    ReverbEngine engine_;
    LimiterPair limiter_{effects::loudest};
};
