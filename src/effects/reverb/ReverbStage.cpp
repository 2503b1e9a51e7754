#include "effects/reverb/ReverbStage.h"

void ReverbStage::Process(std::span<effects::Frame> frames) {
    constexpr double soundShare = 0.8;
    effects::Block answer;
    m_engine.Process(frames, answer);
    for (std::size_t i = 0; i < frames.size(); ++i)
        frames[i] = frames[i] * soundShare + answer[i];
    m_limiter.Process(frames);
}

void ReverbStage::Reset() {
    m_engine.Reset();
    m_limiter.Reset();
}
