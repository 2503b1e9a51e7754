#pragma once

#include "effects/dsp/EqBiquad.h"
#include "effects/dsp/LimiterPair.h"

// Widens the stereo image: the side signal is raised over the mid, and a short cross-fed delay adds ambience.
class Virtualizer {
public:
    // `strength` goes from 0, which changes nothing, to 1.
    void Configure(int sampleRate, double strength, bool limiting);
    void Process(std::span<effects::Frame> frames); // at most effects::BlockFrames at a time
    void Reset();

private:
    void addEcho(std::span<effects::Frame> frames);

    int sampleRate_ = 0;
    double strength_ = 0;

    EqBiquad middleAndSide_;
    EqBiquad echoFilter_;
    EqBiquad tone_;

    std::array<effects::Frame, 512> echo_{};
    std::size_t echoLength_ = 1;
    std::size_t echoPlace_ = 0;

    effects::Glide<double> widened_;
    effects::Glide<double> plain_;
    effects::Glide<double> lift_;
    LimiterPair limiter_;
};
