#pragma once

#include "effects/dsp/Frame.h"

// A peak limiter for each channel. It holds the sound back by 255 frames, so that the gain is down before a
// loud sample leaves.
class LimiterPair {
public:
    static constexpr double standardThreshold = 31783;

    explicit LimiterPair(double threshold = standardThreshold) : threshold_{threshold, threshold} {}

    // Switched off, it only delays.
    void setLimiting(bool limiting) { limiting_ = limiting; }
    void Reset();
    void Process(std::span<effects::Frame> frames);

private:
    void startRound();

    static constexpr std::size_t window = 256;
    const effects::Frame threshold_;
    bool limiting_ = false;
    effects::Frame gain_ = effects::unity;

    std::array<effects::Frame, window> ring_{};
    std::size_t next_ = 0;
    // The peak of the whole ring is the larger of two: that of the frames written since the ring last began
    // anew, and that of the older ones behind them, known for each place.
    effects::Frame newPeak_{};
    std::array<effects::Frame, window> oldPeaks_{};
};
