#pragma once

#include "effects/dsp/EqBiquad.h"
#include "effects/dsp/LimiterPair.h"

// Ten bands: a shelving filter at either end and eight peaking filters between them.
class GraphicEqualizer {
public:
    static constexpr std::array Centres = {31, 62, 125, 250, 500, 1000, 2000, 4000, 8000, 16000}; // Hz
    static constexpr int HighestGain = 15; // dB, up and down
    using Gains = std::array<int, Centres.size()>;

    void Configure(int sampleRate, const Gains &gains, bool limiting);
    void Process(std::span<effects::Frame> frames);
    void Reset();

    // How far the sound is turned down beforehand to make room for the raised bands.
    static double headroom(const Gains &gains);

private:
    int sampleRate_ = 0;
    Gains gains_{};
    effects::Glide<double> headroom_{1};
    std::array<EqBiquad, Centres.size()> bands_;
    LimiterPair limiter_;
};
