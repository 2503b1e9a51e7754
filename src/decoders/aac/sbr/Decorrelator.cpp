/*
 * Derives a second, decorrelated signal from a mono one, slot by slot. The low bands go through a
 * chain of all-pass filters and the higher ones are merely delayed; a gain for each stereo band,
 * found from the current slot, then scales both. Peaks, averages and the filters' delay lines live
 * on between calls, so run has to be called once for each slot, in order of time.
 */
#include "decoders/aac/sbr/Decorrelator.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace decoders::aac {

namespace {

constexpr int LongDelayBegin = 30, ShortDelayBegin = 42; // bands above have a plain delay
// In slots, one for each link. No two have a common divisor, so the echoes of the links seldom
// coincide.
constexpr int Delays[] = {3, 4, 5};

// The feedback and phase rotation of each link of the all-pass chain.
struct EchoFilters {
    using Row = std::array<float, 32>;
    struct Link {
        Row feedback{}, real{}, imaginary{};
    };

    // Only the first 30 entries of each row are filled; the others stay zero.
    EchoFilters() {
        constexpr double Centres[SplitParts] = {-0.375, -0.125, 0.125, 0.375, 0.625,
                                                0.875,  1.25,   1.75,  2.25,  2.75};
        constexpr double Feedbacks[] = {0.65143906, 0.56471812, 0.48954166};
        constexpr double Turns[] = {0.43, 0.75, 0.347};
        for (int band = 0; band < LongDelayBegin; ++band) {
            const int filterBand = band - SplitParts + SplitBands;
            // The lowest bands are parts of split filter bands and have centres of their own; from
            // there on each is a whole band with its centre in the middle.
            const double centre = band < SplitParts ? Centres[band] : filterBand + 0.5;
            // Feedback weakens by 0.05 with each whole band: four above the first it is 0.8 of the
            // full value, 0.521 instead of 0.651 in the first link.
            const double decay = band < SplitParts ? 1 : std::min(1.0, 1 - 0.05 * (filterBand - SplitBands));
            const auto turn = [&](double angle, float &cosine, float &sine) {
                cosine = static_cast<float>(std::cos(-std::numbers::pi * angle * centre));
                sine = static_cast<float>(std::sin(-std::numbers::pi * angle * centre));
            };
            turn(0.39, real[band], imaginary[band]);
            for (std::size_t i = 0; i < links.size(); ++i) {
                links[i].feedback[band] = static_cast<float>(Feedbacks[i] * decay);
                turn(Turns[i], links[i].real[band], links[i].imaginary[band]);
            }
        }
    }
    Row real{}, imaginary{}; // before the first link
    std::array<Link, 3> links;
};

} // namespace

// `mono` points at the current slot within a longer run: the slots before it, down to -2 and
// -Earlier, have to be there still.
void Decorrelator::run(const HybridSlot *mono, HybridSlot &result) noexcept {
    const auto loudness = findLoudness(*mono);
    const auto echoes = echo(mono[-2]);
    std::array<float, HybridBands> gain;
    for (int band = 0; band < HybridBands; ++band)
        gain[band] = loudness[StereoBandOf[band]];
    const auto scale = [&](const float *from, int first, int last, auto &to) {
        for (int band = first; band < last; ++band)
            to[band] = gain[band] * from[band];
    };
    scale(echoes.real.data(), 0, LongDelayBegin, result.real);
    scale(echoes.imaginary.data(), 0, LongDelayBegin, result.imaginary);
    scale(mono[-Earlier].real.data(), LongDelayBegin, ShortDelayBegin, result.real);
    scale(mono[-Earlier].imaginary.data(), LongDelayBegin, ShortDelayBegin, result.imaginary);
    scale(mono[-1].real.data(), ShortDelayBegin, HybridBands, result.real);
    scale(mono[-1].imaginary.data(), ShortDelayBegin, HybridBands, result.imaginary);
}

// Transient ducking: the decorrelated signal is attenuated after an attack, which it would smear.
Decorrelator::Row Decorrelator::findLoudness(const HybridSlot &mono) noexcept {
    constexpr float Decay = 0.76592833836465f, Smoothing = 0.25f, Tolerance = 1.5f;
    Row power;
    // Also keeps the gain's division from becoming 0 / 0.
    power.fill(1e-12f); // silence
    std::array<float, HybridBands> energy;
    for (int band = 0; band < HybridBands; ++band)
        energy[band] = mono.real[band] * mono.real[band] + mono.imaginary[band] * mono.imaginary[band];
    for (int band = 0; band < HybridBands;) {
        const int parameter = StereoBandOf[band];
        float sum = 0;
        for (; band < HybridBands && StereoBandOf[band] == parameter; ++band)
            sum += energy[band];
        // Adding, not assigning, allows a stereo band to turn up in more than one run of bands.
        power[parameter] += sum;
    }
    Row gain;
    for (int i = 0; i < StereoBands; ++i) {
        // The peak follows a rise at once but falls slowly, so after an attack it stays above the
        // power and the excess grows.
        peak_[i] = std::max(Decay * peak_[i], power[i]);
        excess_[i] += Smoothing * (peak_[i] - power[i] - excess_[i]);
        power_[i] += Smoothing * (power[i] - power_[i]);
        // Never above 1. When a steady power of 1 stops, the gain holds for two slots; in the
        // third the average is 0.42 and the excess 0.33, which gives 0.42 / (1.5 * 0.33) = 0.85.
        gain[i] = power_[i] / std::max(Tolerance * excess_[i], power_[i]);
    }
    return gain;
}

// A chain of all-pass filters.
Decorrelator::Echo Decorrelator::echo(const HybridSlot &mono) noexcept {
    static const EchoFilters filters;
    // Echoes that fade out altogether would leave denormals, which are slow.
    constexpr float Floor = 1e-15f;
    Echo sound;
    for (int band = 0; band < EchoBands; ++band) {
        sound.real[band] =
            mono.real[band] * filters.real[band] - mono.imaginary[band] * filters.imaginary[band] + Floor;
        sound.imaginary[band] =
            mono.real[band] * filters.imaginary[band] + mono.imaginary[band] * filters.real[band] + Floor;
    }
    for (int i = 0; i < Links; ++i) {
        const auto &link = filters.links[i];
        // The place holds what was stored Delays[i] calls ago and is overwritten below, so the
        // buffer needs no shifting. The reference is taken before the position moves on.
        auto &delayed = echoes_[i][positions_[i]];
        positions_[i] = (positions_[i] + 1) % Delays[i];
        for (int band = 0; band < EchoBands; ++band) {
            const float feedback = link.feedback[band];
            const float real = delayed.real[band] * link.real[band] -
                               delayed.imaginary[band] * link.imaginary[band] - feedback * sound.real[band];
            const float imaginary = delayed.real[band] * link.imaginary[band] +
                                    delayed.imaginary[band] * link.real[band] -
                                    feedback * sound.imaginary[band];
            // Needs the link's input, so it comes before `sound` is replaced by the output. With a
            // feedback of 0.5 and no rotation, a single 1 comes out as -0.5, then 0.75, 0.375 and
            // so on by halves: the squares add up to 1, so the energy is kept.
            delayed.real[band] = sound.real[band] + feedback * real;
            delayed.imaginary[band] = sound.imaginary[band] + feedback * imaginary;
            sound.real[band] = real;
            sound.imaginary[band] = imaginary;
        }
    }
    return sound;
}

} // namespace decoders::aac
