#include "effects/bundle/BoostStage.h"

#include "effects/bundle/ShelfFilters.h"
#include "effects/dsp/SampleRate.h"

using effects::BiquadCoefficients;

namespace {

BiquadCoefficients bassShelf(int sampleRate, int gain) {
    const int decibels = gain * 12 / 15; // in whole steps
    return effects::lowShelf(effects::cornerOf(140, sampleRate), decibels);
}

BiquadCoefficients trebleShelf(int sampleRate, int gain) {
    constexpr double frequency = 4000;
    if (2 * frequency >= sampleRate)
        return {}; // nothing of the shelf is left below half the sample rate
    const double a = effects::amplitude(0.618 * gain / 2);
    const double angle = 2 * std::numbers::pi * frequency / sampleRate;
    const double cosine = std::cos(angle);
    const double slope = std::sin(angle) * std::sqrt(2 * a);
    const double scale = (a + 1) - (a - 1) * cosine + slope;
    return {.b0 = a * ((a + 1) + (a - 1) * cosine + slope) / scale,
            .b1 = -2 * a * ((a - 1) + (a + 1) * cosine) / scale,
            .b2 = a * ((a + 1) + (a - 1) * cosine - slope) / scale,
            .a1 = 2 * ((a - 1) - (a + 1) * cosine) / scale,
            .a2 = ((a + 1) - (a - 1) * cosine - slope) / scale};
}

} // namespace

void BoostStage::Configure(int sampleRate, int gain, bool limiting) {
    m_limiter.setLimiting(limiting);
    if (sampleRate == m_sampleRate && gain == m_gain)
        return;
    const auto shelf = m_band == Band::Bass ? bassShelf(sampleRate, gain) : trebleShelf(sampleRate, gain);
    const double input = effects::amplitude(gain * (m_band == Band::Bass ? -0.25 : -0.1));
    if (sampleRate == m_sampleRate) {
        m_shelf.moveTo(shelf, effects::settlingFrames(sampleRate));
        m_input.moveTo(input, effects::settlingFrames(sampleRate));
    } else {
        m_shelf.set(shelf);
        m_input.jumpTo(input);
        m_limiter.Reset();
    }
    m_sampleRate = sampleRate;
    m_gain = gain;
}

void BoostStage::Process(std::span<effects::Frame> frames) {
    for (auto &frame : frames)
        frame *= m_input.next();
    m_shelf.Process(frames);
    m_limiter.Process(frames);
}

void BoostStage::Reset() {
    m_shelf.Reset();
    m_limiter.Reset();
}
