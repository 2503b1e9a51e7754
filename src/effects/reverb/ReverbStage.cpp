#include "effects/reverb/ReverbStage.h"

void ReverbStage::Process(std::span<effects::Frame> frames) {
    constexpr double soundShare = 0.8;
    effects::Block answer;
    engine_.Process(frames, answer);
    for (std::size_t i = 0; i < frames.size(); ++i)
        frames[i] = frames[i] * soundShare + answer[i];
    limiter_.Process(frames);
}

void ReverbStage::Reset() {
    engine_.Reset();
    limiter_.Reset();
}
