/*
 * Rescales the replicated bands of one channel, envelope by envelope, so that their energies match
 * the transmitted ones, and mixes in noise and sinusoids. For each envelope the tones are marked
 * first, because both the measuring and the gain step read those marks; gains are then found from
 * the unscaled spectrum, which is overwritten in place only after that. Rows of energies and gains
 * are indexed from the first replicated band, the tone marks by absolute QMF band. Gain history,
 * tone marks, noise position and tone phase carry over between frames, so a channel's frames must
 * come in order.
 */
#include "decoders/aac/sbr/EnvelopeAdjuster.h"

#include "decoders/aac/sbr/NoiseTable.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace decoders::aac {

namespace {

constexpr int NoiseLength = NoiseTable.size() / 2;

// The table repeats its beginning at its end, so that a whole slot can be taken from anywhere.
struct NoiseRows {
    std::array<float, NoiseLength + MostSbrBands> real{}, imaginary{};
};
constexpr NoiseRows Noise = [] {
    NoiseRows rows;
    for (std::size_t i = 0; i < rows.real.size(); ++i) {
        // Real and imaginary values alternate in the table. Entry NoiseLength + 3 wraps round to
        // pair 3, which makes the repeated part.
        rows.real[i] = NoiseTable[2 * i % NoiseTable.size()];
        rows.imaginary[i] = NoiseTable[2 * i % NoiseTable.size() + 1];
    }
    return rows;
}();

} // namespace

void EnvelopeAdjuster::run(const SbrHeader &header, const FrequencyBands &bands, const SbrChannelData &data,
                           const SbrLevels &levels, QmfSlot *spectrum) noexcept {
    const auto &grid = data.grid;
    // A restart sets back only the noise position; the phase of the tones runs on.
    if (isStarting_)
        noise_ = 0;
    for (int i = 0; i < grid.envelopeCount; ++i) {
        const Envelope envelope{i, grid.envelopeStart[i], grid.envelopeStart[i + 1],
                                i == grid.transient || (i == 0 && beginsWithTransient_)};
        findTones(bands, data, envelope);
        const auto energies = findEnergies(bands, data, levels, envelope, header.interpolates, spectrum);
        const auto gains = findGains(bands, energies, envelope.isTransient, header.limiterGain);
        // The first gains after a restart fill the whole history, so smoothing can't mix in gains
        // that belong to another range. The exchange clears the flag at once, so later envelopes
        // leave the history alone.
        if (std::exchange(isStarting_, false))
            recent_.fill(gains);
        apply(gains, bands, envelope, header.isSmooth && !envelope.isTransient, spectrum);
    }
    // An index equal to the envelope count points behind the last envelope, which is where the
    // next frame begins.
    beginsWithTransient_ = grid.transient == grid.envelopeCount;
}

// A tone lies in the middle of its band. It begins with the transient, unless it was there before.
void EnvelopeAdjuster::findTones(const FrequencyBands &bands, const SbrChannelData &data,
                                 const Envelope &envelope) noexcept {
    // Taking the old marks out also clears them, so none survives from a band layout that has
    // changed. A tone counts as going on only if its middle falls on the same QMF band as before.
    const auto before = std::exchange(hasTone_, {});
    const auto &high = bands.envelope[1];
    for (int i = 0; i < high.count; ++i) {
        const int middle = (high.start[i] + high.start[i + 1]) / 2;
        hasTone_[middle] = data.hasTone[i] && (envelope.index >= data.grid.transient || before[middle]);
    }
}

EnvelopeAdjuster::Energies EnvelopeAdjuster::findEnergies(const FrequencyBands &bands,
                                                          const SbrChannelData &data, const SbrLevels &levels,
                                                          const Envelope &envelope, bool interpolates,
                                                          const QmfSlot *spectrum) const noexcept {
    Energies energies;
    auto &copied = energies.copied;
    for (int slot = envelope.start; slot < envelope.end; ++slot) {
        const float *real = &spectrum[slot].real[bands.first];
        const float *imaginary = &spectrum[slot].imaginary[bands.first];
        for (int i = 0; i < bands.count; ++i)
            copied[i] += real[i] * real[i] + imaginary[i] * imaginary[i];
    }
    const auto slots = static_cast<float>(envelope.end - envelope.start);
    // Means per slot make envelopes of different lengths comparable with the transmitted values.
    for (float &energy : copied)
        energy /= slots;

    const auto forEachBand = [&](const BandBorders &borders, auto set) {
        for (int band = 0; band < borders.count; ++band)
            set(band, borders.start[band] - bands.first, borders.start[band + 1] - bands.first);
    };
    forEachBand(bands.envelope[data.grid.hasHighResolution[envelope.index]], [&](int band, int start,
                                                                                 int end) {
        const auto *tones = hasTone_.begin() + bands.first;
        const bool hasTone = std::find(tones + start, tones + end, true) != tones + end;
        std::fill(energies.isBesideTone.begin() + start, energies.isBesideTone.begin() + end, hasTone);
        std::fill(energies.wanted.begin() + start, energies.wanted.begin() + end,
                  levels.envelope[envelope.index][band]);
        // Without interpolation all subbands of an envelope band share one mean, and so the same
        // measured energy: 1 and 3 both become 2. With it, each subband is brought to the wanted
        // energy by itself.
        if (!interpolates) {
            const float sum = std::accumulate(copied.begin() + start, copied.begin() + end, 0.0f);
            std::fill(copied.begin() + start, copied.begin() + end, sum / static_cast<float>(end - start));
        }
    });
    const bool isSecondFloor = data.grid.noiseCount > 1 && envelope.start >= data.grid.noiseStart[1];
    forEachBand(bands.noise, [&](int band, int start, int end) {
        // The level is the ratio of noise to the rest. A level of 3 gives noise a share of 0.75
        // and leaves 0.25.
        const float level = levels.noise[isSecondFloor][band];
        std::fill(energies.noiseShare.begin() + start, energies.noiseShare.begin() + end,
                  level / (1 + level));
    });
    return energies;
}

// The limiter: no band is amplified much more than its neighbours,
// and a common boost makes up for the lost energy.
EnvelopeAdjuster::Gains EnvelopeAdjuster::findGains(const FrequencyBands &bands, const Energies &energies,
                                                    bool isTransient, int limiterGain) const noexcept {
    // These are squared amplitudes, as everything in this method is an energy until the final
    // square root.
    constexpr float LimiterGains[] = {0.70795f * 0.70795f, 1, 1.41254f * 1.41254f, 1e10f};
    constexpr float Silence = 1e-12f, MostGain = 1e10f, MostBoost = 1.584893192f * 1.584893192f;
    const auto &[wanted, copied, noiseShare, isBesideTone] = energies;
    Gains gains;
    for (int band = 0; band < bands.limiter.count; ++band) {
        const int start = bands.limiter.start[band] - bands.first;
        const int end = bands.limiter.start[band + 1] - bands.first;
        // Starting from a tiny value instead of 0 keeps the quotients below finite when a whole
        // limiter band is silent.
        const float wantedSum = std::accumulate(wanted.begin() + start, wanted.begin() + end, Silence);
        const float copiedSum = std::accumulate(copied.begin() + start, copied.begin() + end, Silence);
        const float most = std::min(wantedSum / copiedSum * LimiterGains[limiterGain], MostGain);
        float sum = Silence;
        for (int i = start; i < end; ++i) {
            const float rest = 1 - noiseShare[i];
            const bool hasTone = hasTone_[bands.first + i];
            // The added 1 bounds the gain for silent bands. Wanted 8 over copied 3 gives 2; with a
            // noise share of 0.5, no tone and no transient, the copy then gets gain 1 and the
            // noise energy 4.
            float gain = wanted[i] / (1 + copied[i]);
            gain *= isBesideTone[i] ? noiseShare[i] : isTransient ? 1 : rest;
            const float limited = std::min(gain, most);
            gains.copied[i] = limited;
            gains.tone[i] = hasTone ? wanted[i] * rest : 0;
            // Where the limiter cuts the copy, the noise shrinks by the same factor, so their
            // proportion stays: gain 4 against a limit of 1 leaves a quarter of both.
            gains.noise[i] = wanted[i] * noiseShare[i] * (gain > most ? most / gain : 1);
            // Noise is counted only where apply will really add it, that is, neither on a tone nor
            // in a transient. Both places must agree, or the boost would be wrong.
            sum += copied[i] * limited + gains.tone[i] + (hasTone || isTransient ? 0 : gains.noise[i]);
        }
        // If 10 is wanted and 5 was reached, everything in this limiter band is doubled in energy.
        // The boost can't exceed about 2.51.
        const float boost = std::min(wantedSum / sum, MostBoost);
        for (auto *row : {&gains.copied, &gains.noise, &gains.tone})
            for (int i = start; i < end; ++i)
                (*row)[i] = std::sqrt((*row)[i] * boost);
    }
    return gains;
}

void EnvelopeAdjuster::apply(const Gains &gains, const FrequencyBands &bands, const Envelope &envelope,
                             bool isSmooth, QmfSlot *spectrum) noexcept {
    constexpr float Smoothing[Remembered] = {0.33333333f, 0.30150283f, 0.21816949f, 0.11516383f, 0.03183050f};
    for (int slot = envelope.start; slot < envelope.end; ++slot) {
        // The history is written even when nothing is smoothed, since a later envelope may look
        // back on these slots.
        latest_ = (latest_ + 1) % Remembered;
        recent_[latest_] = gains;
        Row gain = gains.copied, noise = gains.noise;
        // From the fifth slot on, all remembered gains are those of this envelope, and as the
        // weights add up to 1, averaging would change nothing.
        if (isSmooth && slot - envelope.start < Remembered - 1) {
            gain = noise = {};
            for (int age = 0; age < Remembered; ++age) {
                const auto &recent = recent_[(latest_ + Remembered - age) % Remembered];
                for (int i = 0; i < MostSbrBands; ++i) {
                    gain[i] += Smoothing[age] * recent.copied[i];
                    noise[i] += Smoothing[age] * recent.noise[i];
                }
            }
        }
        // This comes after the smoothing, so that noise remembered from earlier slots can't slip
        // into a transient or onto a tone.
        for (int i = 0; i < MostSbrBands; ++i)
            noise[i] = gains.tone[i] == 0 && !envelope.isTransient ? noise[i] : 0;

        float *real = &spectrum[slot].real[bands.first], *imaginary = &spectrum[slot].imaginary[bands.first];
        const float *noiseReal = &Noise.real[noise_ + 1], *noiseImaginary = &Noise.imaginary[noise_ + 1];
        for (int i = 0; i < bands.count; ++i) {
            real[i] = real[i] * gain[i] + noiseReal[i] * noise[i];
            imaginary[i] = imaginary[i] * gain[i] + noiseImaginary[i] * noise[i];
        }
        // Tones turn by a quarter each slot, every other band the opposite way.
        for (int i = 0; i < bands.count; ++i) {
            // Phases 0 to 3 add the tone to the real part, the imaginary part, the negative real
            // and the negative imaginary part, with the imaginary sign swapped in odd bands. The
            // parity is that of the absolute QMF band.
            const float tone = phase_ < 2 ? gains.tone[i] : -gains.tone[i];
            if (phase_ % 2 == 0)
                real[i] += tone;
            else
                imaginary[i] += (bands.first + i) % 2 == 0 ? tone : -tone;
        }
        // Each slot goes on in the table where the last one stopped, across envelopes and frames
        // too.
        noise_ = (noise_ + bands.count) % NoiseLength;
        phase_ = (phase_ + 1) % 4;
    }
}

} // namespace decoders::aac
