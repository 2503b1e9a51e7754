#pragma once

#include "effects/dsp/Frame.h"

// A look-ahead peak limiter for each channel. It delays the sound by 255 frames, so that the gain is down
// before a loud sample leaves.
class LimiterPair {
public:
    static constexpr double StandardThreshold = 31783;

    explicit LimiterPair(double threshold = StandardThreshold) : threshold_{threshold, threshold} {}

    // Switched off, it only delays.
    void setLimiting(bool limiting) { limiting_ = limiting; }
    void Reset();
    void Process(std::span<effects::Frame> frames);

private:
    void startRound();

    static constexpr std::size_t Window = 256;
    const effects::Frame threshold_;
    bool limiting_ = false;
    effects::Frame gain_ = effects::Unity;

    std::array<effects::Frame, Window> ring_{};
    std::size_t next_ = 0;
    // A sliding maximum. The peak of the whole ring buffer is the larger of two: that of the frames written
    // since it last wrapped, and that of the older ones behind them, known for each place.
    effects::Frame newPeak_{};
    std::array<effects::Frame, Window> oldPeaks_{};
};
