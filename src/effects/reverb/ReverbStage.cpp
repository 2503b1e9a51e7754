/*
 * Works in place: the engine reads the dry frames before the mix overwrites them, and the limiter
 * takes the sum last.
 */
#include "effects/reverb/ReverbStage.h"

void ReverbStage::Process(std::span<effects::Frame> frames) {
    constexpr double SoundShare = 0.8;
    effects::Block answer;
    engine_.Process(frames, answer);
    for (std::size_t i = 0; i < frames.size(); ++i)
        frames[i] = frames[i] * SoundShare + answer[i];
    limiter_.Process(frames);
}

void ReverbStage::Reset() {
    engine_.Reset();
    limiter_.Reset();
}
