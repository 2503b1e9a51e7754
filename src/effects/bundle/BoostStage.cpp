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
    constexpr double Frequency = 4000;
    if (2 * Frequency >= sampleRate)
        return {}; // nothing of the shelf is left below the Nyquist frequency
    const double a = effects::amplitude(0.618 * gain / 2);
    const double angle = 2 * std::numbers::pi * Frequency / sampleRate;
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
    limiter_.setLimiting(limiting);
    if (sampleRate == sampleRate_ && gain == gain_)
        return;
    const auto shelf = band_ == Band::Bass ? bassShelf(sampleRate, gain) : trebleShelf(sampleRate, gain);
    const double input = effects::amplitude(gain * (band_ == Band::Bass ? -0.25 : -0.1));
    if (sampleRate == sampleRate_) {
        shelf_.moveTo(shelf, effects::settlingFrames(sampleRate));
        input_.moveTo(input, effects::settlingFrames(sampleRate));
    } else {
        shelf_.set(shelf);
        input_.jumpTo(input);
        limiter_.Reset();
    }
    sampleRate_ = sampleRate;
    gain_ = gain;
}

void BoostStage::Process(std::span<effects::Frame> frames) {
    for (auto &frame : frames)
        frame *= input_.next();
    shelf_.Process(frames);
    limiter_.Process(frames);
}

void BoostStage::Reset() {
    shelf_.Reset();
    limiter_.Reset();
}
