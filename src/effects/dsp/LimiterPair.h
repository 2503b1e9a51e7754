#pragma once

#include "effects/dsp/Frame.h"

// A peak limiter for each channel. It holds the sound back by 255 frames, so that the gain is down before a
// loud sample leaves.
class LimiterPair {
public:
    static constexpr double standardThreshold = 31783;

    explicit LimiterPair(double threshold = standardThreshold) : m_threshold{threshold, threshold} {}

    // Switched off, it only delays.
    void setLimiting(bool limiting) { m_limiting = limiting; }
    void Reset();
    void Process(std::span<effects::Frame> frames);

private:
    void startRound();

    static constexpr std::size_t window = 256;
    const effects::Frame m_threshold;
    bool m_limiting = false;
    effects::Frame m_gain = effects::unity;

    std::array<effects::Frame, window> m_ring{};
    std::size_t m_next = 0;
    // The peak of the whole ring is the larger of two: that of the frames written since the ring last began
    // anew, and that of the older ones behind them, known for each place.
    effects::Frame m_newPeak{};
    std::array<effects::Frame, window> m_oldPeaks{};
};
