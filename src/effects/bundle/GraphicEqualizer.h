#pragma once

#include "effects/dsp/EqBiquad.h"
#include "effects/dsp/LimiterPair.h"

// Ten bands: a shelf at either end and eight peaks between them.
class GraphicEqualizer {
public:
    static constexpr std::array centres = {31, 62, 125, 250, 500, 1000, 2000, 4000, 8000, 16000}; // Hz
    static constexpr int highestGain = 15; // dB, up and down
    using Gains = std::array<int, centres.size()>;

    void Configure(int sampleRate, const Gains &gains, bool limiting);
    void Process(std::span<effects::Frame> frames);
    void Reset();

    // How far the sound is turned down beforehand to make room for the raised bands.
    static double headroom(const Gains &gains);

private:
    int sampleRate_ = 0;
    Gains gains_{};
    effects::Glide<double> headroom_{1};
    std::array<EqBiquad, centres.size()> bands_;
    LimiterPair limiter_;
};
