/*
 * Turns the newest samples into three smoothed loudness ratios. detect() adds them to the PCM
 * buffer, sums the spectrum's power in each band over both channels, and measures its root against
 * the band's running average. The averages and values carry over, so their pace follows the number
 * of calls, not the clock.
 */
#include "player-screens/visuals/BeatDetector.h"

#include <libprojectM/PCM.hpp>

#include <cmath>

namespace {

// In bins of 86 Hz: from the first to 260 Hz, to 2.5 kHz and to 16 kHz.
constexpr std::array<int, 4> BeatBandEdges = {1, 4, 30, 186};
constexpr int BeatMemory = 90;     // frames
constexpr double BeatFloor = 0.05; // so that hiss is no beat
constexpr double BeatCeiling = 6;
constexpr double BeatAttack = 0.7;
constexpr double BeatRelease = 0.14;

} // namespace

BeatDetector::BeatDetector() : pcm_(std::make_unique<PCM>()) {}

BeatDetector::~BeatDetector() = default;

void BeatDetector::detect(std::span<const std::int16_t, 2 * Frames> wave) {
    pcm_->addPCM16Data(wave.data(), Frames);
    std::array<double, 3> power{};
    for (const int channel : {0, 1}) {
        std::array<float, Frames> spectrum{}; // real and imaginary parts in turn
        pcm_->getPCM(spectrum.data(), Frames, channel, 1, 0, 0);
        for (std::size_t band = 0; band < power.size(); ++band)
            for (int at = 2 * BeatBandEdges[band]; at < 2 * BeatBandEdges[band + 1]; ++at)
                power[band] += spectrum[at] * spectrum[at];
    }

    // Up to 90 frames the average is a plain mean; after that a new frame weighs 1/90. Counting
    // before dividing keeps the first divisor at 1.
    heard_ = std::min(heard_ + 1, BeatMemory);
    for (std::size_t index = 0; index < power.size(); ++index) {
        auto &band = bands_[index];
        const double amplitude = std::sqrt(power[index]);
        band.average += (amplitude - band.average) / heard_;
        const double now = std::min(amplitude / (band.average + BeatFloor), BeatCeiling);
        // Rises fast and sinks slowly: a value of 1 with now at 3 becomes 2.4, and with now back
        // at 1 about 2.2.
        band.value += (now - band.value) * (now > band.value ? BeatAttack : BeatRelease);
    }
}
