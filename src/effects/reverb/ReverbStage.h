#pragma once

#include "effects/dsp/LimiterPair.h"
#include "effects/reverb/ReverbEngine.h"

// The sound, a little softer, with the room's answer to it.
class ReverbStage {
public:
    void Configure(int sampleRate, const ReverbSettings &settings, bool limiting) {
        m_engine.Configure(sampleRate, settings);
        m_limiter.setLimiting(limiting);
    }
    void Process(std::span<effects::Frame> frames); // at most effects::blockFrames at a time
    void Reset();

private:
    ReverbEngine m_engine;
    LimiterPair m_limiter{effects::loudest};
};
