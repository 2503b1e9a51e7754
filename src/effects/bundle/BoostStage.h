#pragma once

#include "effects/dsp/EqBiquad.h"
#include "effects/dsp/LimiterPair.h"

// Bass or treble boost: a shelving filter, attenuated beforehand by about
// half of what it adds, and a limiter.
class BoostStage {
public:
    enum class Band { Bass, Treble };
    static constexpr int HighestGain = 20;

    explicit BoostStage(Band band) : band_(band) {}

    // Gains go from 0 to 20.
    void Configure(int sampleRate, int gain, bool limiting);
    void Process(std::span<effects::Frame> frames);
    void Reset();

private:
    const Band band_;
    int sampleRate_ = 0;
    int gain_ = 0;
    effects::Glide<double> input_{1};
    EqBiquad shelf_;
    LimiterPair limiter_;
};
