#include "effects/dsp/LimiterPair.h"

using effects::Frame;
using effects::larger;
using effects::magnitude;

void LimiterPair::Reset() {
    m_gain = effects::unity;
    m_ring = {};
    m_newPeak = Frame{};
    m_oldPeaks = {};
    m_next = 0;
}

void LimiterPair::startRound() {
    Frame peak{};
    for (std::size_t i = window - 1; i > 0; --i) {
        peak = larger(peak, magnitude(m_ring[i]));
        m_oldPeaks[i] = peak;
    }
    m_newPeak = Frame{};
}

void LimiterPair::Process(std::span<Frame> frames) {
    constexpr double attack = 0.1;
    for (auto &frame : frames) {
        m_ring[m_next] = frame;
        m_newPeak = larger(m_newPeak, magnitude(frame));
        m_next = (m_next + 1) % window;

        const Frame peak = m_limiting ? larger(m_newPeak, m_oldPeaks[m_next]) : Frame{};
        const Frame target = m_threshold / larger(peak, m_threshold);
        m_gain += (target - m_gain) * attack;
        frame = m_ring[m_next] * m_gain;

        if (m_next == 0)
            startRound();
    }
}
