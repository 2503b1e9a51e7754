/*
 * Shapes the sound with ten filters in a row, each working on the output of the one before. The
 * sound is turned down beforehand to make room for raised bands, and a limiter comes last.
 * Configure() compares new settings with the old: a new sample rate takes effect at once, while
 * new gains glide in.
 */
#include "effects/bundle/GraphicEqualizer.h"

#include "effects/bundle/ShelfFilters.h"
#include "effects/dsp/SampleRate.h"

#include <algorithm>

namespace {

// At 22050 Hz, for example, the 16000 Hz band ends up at 8000 Hz.
effects::BiquadCoefficients bandFilter(std::size_t band, int sampleRate, int gain) {
    // Below 44100 Hz the upper bands would lie above the Nyquist frequency: there all bands move down.
    const double corner = effects::cornerOf(GraphicEqualizer::Centres[band], std::max(sampleRate, 44100));
    const std::size_t last = GraphicEqualizer::Centres.size() - 1;
    if (band == 0)
        return effects::lowShelf(corner, gain);
    if (band == last)
        return effects::highShelf(corner, gain);
    // Falls from 2.8125 for band 1 to 0.625 for band 8, so higher bands are broader.
    const double quality = static_cast<double>(last + 1 - band) * 0.3125;
    return effects::peak(corner, quality, gain);
}

} // namespace

// Only raised bands count; lowered ones earn nothing back. Gains of 3 dB in the two lowest and two
// highest bands take off 0.8 + 1 + 0.3 + 0.1 = 2.2 dB, a factor of about 0.78. The result never
// falls below 0.1, which is 20 dB down.
double GraphicEqualizer::headroom(const Gains &gains) {
    constexpr std::array Weights = {4.0, 5.0, 5.0, 4.5, 5.0, 3.5, 2.0, 1.5, 1.5, 0.5};
    double decibels = 0;
    for (std::size_t band = 0; band < gains.size(); ++band)
        decibels -= std::max(gains[band], 0) * Weights[band] / HighestGain;
    return std::max(effects::amplitude(decibels), 0.1);
}

void GraphicEqualizer::Configure(int sampleRate, const Gains &gains, bool limiting) {
    limiter_.setLimiting(limiting);
    // The stored rate starts at 0, so the first call takes this path and sets every filter.
    const bool newRate = sampleRate != sampleRate_;
    for (std::size_t band = 0; band < gains.size(); ++band) {
        if (newRate)
            bands_[band].set(bandFilter(band, sampleRate, gains[band]));
        else if (gains[band] != gains_[band])
            bands_[band].moveTo(bandFilter(band, sampleRate, gains[band]),
                                effects::settlingFrames(sampleRate));
    }
    if (newRate) {
        headroom_.jumpTo(headroom(gains));
        limiter_.Reset();
    } else if (gains != gains_) {
        headroom_.moveTo(headroom(gains), effects::settlingFrames(sampleRate));
    }
    // Stored last, because the comparisons above need the old values.
    sampleRate_ = sampleRate;
    gains_ = gains;
}

void GraphicEqualizer::Process(std::span<effects::Frame> frames) {
    for (auto &frame : frames)
        frame *= headroom_.next();
    for (auto &band : bands_)
        band.Process(frames);
    limiter_.Process(frames);
}

void GraphicEqualizer::Reset() {
    for (auto &band : bands_)
        band.Reset();
    limiter_.Reset();
}
