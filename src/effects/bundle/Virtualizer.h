#pragma once

#include "effects/dsp/EqBiquad.h"
#include "effects/dsp/LimiterPair.h"

// Widens the stereo picture: the sides are raised over the middle, and a short cross-wise echo adds a room.
class Virtualizer {
public:
    // `strength` goes from 0, which changes nothing, to 1.
    void Configure(int sampleRate, double strength, bool limiting);
    void Process(std::span<effects::Frame> frames); // at most effects::blockFrames at a time
    void Reset();

private:
    void addEcho(std::span<effects::Frame> frames);

    int m_sampleRate = 0;
    double m_strength = 0;

    EqBiquad m_middleAndSide;
    EqBiquad m_echoFilter;
    EqBiquad m_tone;

    std::array<effects::Frame, 512> m_echo{};
    std::size_t m_echoLength = 1;
    std::size_t m_echoPlace = 0;

    effects::Glide<double> m_widened;
    effects::Glide<double> m_plain;
    effects::Glide<double> m_lift;
    LimiterPair m_limiter;
};
