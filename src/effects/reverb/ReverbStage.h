#pragma once

#include "effects/dsp/LimiterPair.h"
#include "effects/reverb/ReverbEngine.h"

// Mixes the dry signal, a little attenuated, with the wet one.
class ReverbStage {
public:
    void Configure(int sampleRate, const ReverbSettings &settings, bool limiting) {
        engine_.Configure(sampleRate, settings);
        limiter_.setLimiting(limiting);
    }
    void Process(std::span<effects::Frame> frames); // at most effects::BlockFrames at a time
    void Reset();

private:
    ReverbEngine engine_;
    LimiterPair limiter_{effects::Loudest};
};
