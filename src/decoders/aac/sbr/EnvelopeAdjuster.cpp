#include "decoders/aac/sbr/EnvelopeAdjuster.h"

#include "decoders/aac/sbr/NoiseTable.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace decoders::aac {

namespace {

constexpr int NoiseLength = NoiseTable.size() / 2;

// The table goes on at its beginning, so that a whole slot can be taken from anywhere.
struct NoiseRows {
    std::array<float, NoiseLength + MostSbrBands> real{}, imaginary{};
};
constexpr NoiseRows Noise = [] {
    NoiseRows rows;
    for (std::size_t i = 0; i < rows.real.size(); ++i) {
        rows.real[i] = NoiseTable[2 * i % NoiseTable.size()];
        rows.imaginary[i] = NoiseTable[2 * i % NoiseTable.size() + 1];
    }
    return rows;
}();

} // namespace

void EnvelopeAdjuster::run(const SbrHeader &header, const FrequencyBands &bands, const SbrChannelData &data,
                           const SbrLevels &levels, QmfSlot *spectrum) noexcept {
    const auto &grid = data.grid;
    if (m_isStarting)
        m_noise = 0;
    for (int i = 0; i < grid.envelopeCount; ++i) {
        const Envelope envelope{i, grid.envelopeStart[i], grid.envelopeStart[i + 1],
                                i == grid.transient || (i == 0 && m_beginsWithTransient)};
        findTones(bands, data, envelope);
        const auto gains = findGains(header, bands, data, levels, envelope, spectrum);
        if (std::exchange(m_isStarting, false))
            m_recent.fill(gains);
        apply(gains, header.isSmooth && !envelope.isTransient, bands, envelope, spectrum);
    }
    m_beginsWithTransient = grid.transient == grid.envelopeCount;
}

// A tone lies in the middle of its band. It begins with the transient, unless it was there before.
void EnvelopeAdjuster::findTones(const FrequencyBands &bands, const SbrChannelData &data,
                                 const Envelope &envelope) noexcept {
    const auto before = std::exchange(m_hasTone, {});
    const auto &high = bands.envelope[1];
    for (int i = 0; i < high.count; ++i) {
        const int middle = (high.start[i] + high.start[i + 1]) / 2;
        m_hasTone[middle] = data.hasTone[i] && (envelope.index >= data.grid.transient || before[middle]);
    }
}

EnvelopeAdjuster::Gains EnvelopeAdjuster::findGains(const SbrHeader &header, const FrequencyBands &bands,
                                                    const SbrChannelData &data, const SbrLevels &levels,
                                                    const Envelope &envelope,
                                                    const QmfSlot *spectrum) const noexcept {
    const int first = bands.first;
    const bool *tones = &m_hasTone[first];
    // All of these are energies, by band of the filters.
    Row wanted, copied{}, noiseShare;
    std::array<bool, MostSbrBands> isBesideTone;

    for (int slot = envelope.start; slot < envelope.end; ++slot) {
        const float *real = &spectrum[slot].real[first], *imaginary = &spectrum[slot].imaginary[first];
        for (int i = 0; i < bands.count; ++i)
            copied[i] += real[i] * real[i] + imaginary[i] * imaginary[i];
    }
    const float perSlot = 1 / static_cast<float>(envelope.end - envelope.start);
    const auto &borders = bands.envelope[data.grid.hasHighResolution[envelope.index]];
    for (int band = 0; band < borders.count; ++band) {
        const int start = borders.start[band] - first, end = borders.start[band + 1] - first;
        const bool hasTone = std::find(tones + start, tones + end, true) != tones + end;
        float sum = 0;
        for (int i = start; i < end; ++i) {
            wanted[i] = levels.envelope[envelope.index][band];
            isBesideTone[i] = hasTone;
            copied[i] *= perSlot;
            sum += copied[i];
        }
        if (!header.interpolates)
            std::fill(&copied[start], &copied[0] + end, sum / static_cast<float>(end - start));
    }
    const int floor = data.grid.noiseCount > 1 && envelope.start >= data.grid.noiseStart[1];
    for (int band = 0; band < bands.noise.count; ++band) {
        const float level = levels.noise[floor][band];
        std::fill(&noiseShare[bands.noise.start[band] - first],
                  &noiseShare[0] + bands.noise.start[band + 1] - first, level / (1 + level));
    }

    Gains gains;
    for (int band = 0; band < bands.limiter.count; ++band) {
        const int start = bands.limiter.start[band] - first, end = bands.limiter.start[band + 1] - first;
        constexpr float MostGains[] = {0.70795f * 0.70795f, 1, 1.41254f * 1.41254f, 1e10f};
        constexpr float Silence = 1e-12f, MostGain = 1e10f, MostBoost = 1.584893192f * 1.584893192f;
        float wantedSum = Silence, copiedSum = Silence, resultSum = Silence;
        for (int i = start; i < end; ++i) {
            wantedSum += wanted[i];
            copiedSum += copied[i];
        }
        const float most = std::min(wantedSum / copiedSum * MostGains[header.limiterGain], MostGain);
        for (int i = start; i < end; ++i) {
            const float rest = 1 - noiseShare[i];
            gains.tone[i] = tones[i] ? wanted[i] * rest : 0;
            gains.noise[i] = wanted[i] * noiseShare[i];
            float &gain = gains.copied[i];
            gain = wanted[i] / (1 + copied[i]);
            gain *= isBesideTone[i] ? noiseShare[i] : envelope.isTransient ? 1 : rest;
            if (gain > most) {
                gains.noise[i] *= most / gain;
                gain = most;
            }
            resultSum += copied[i] * gain + gains.tone[i];
            if (!tones[i] && !envelope.isTransient)
                resultSum += gains.noise[i];
        }
        const float boost = std::min(wantedSum / resultSum, MostBoost);
        for (int i = start; i < end; ++i) {
            for (auto *row : {&gains.copied, &gains.noise, &gains.tone})
                (*row)[i] = std::sqrt((*row)[i] * boost);
        }
    }
    return gains;
}

void EnvelopeAdjuster::apply(const Gains &gains, bool isSmooth, const FrequencyBands &bands,
                             const Envelope &envelope, QmfSlot *spectrum) noexcept {
    constexpr float Smoothing[Remembered] = {0.33333333f, 0.30150283f, 0.21816949f, 0.11516383f, 0.03183050f};
    for (int slot = envelope.start; slot < envelope.end; ++slot) {
        m_latest = (m_latest + 1) % Remembered;
        m_recent[m_latest] = gains;
        Row gain = gains.copied, noise = gains.noise;
        if (isSmooth && slot - envelope.start < Remembered - 1) {
            gain = noise = {};
            for (int age = 0; age < Remembered; ++age) {
                const auto &recent = m_recent[(m_latest + Remembered - age) % Remembered];
                for (int i = 0; i < MostSbrBands; ++i) {
                    gain[i] += Smoothing[age] * recent.copied[i];
                    noise[i] += Smoothing[age] * recent.noise[i];
                }
            }
        }

        for (int i = 0; i < MostSbrBands; ++i)
            noise[i] = gains.tone[i] == 0 && !envelope.isTransient ? noise[i] : 0;

        float *real = &spectrum[slot].real[bands.first], *imaginary = &spectrum[slot].imaginary[bands.first];
        const float *noiseReal = &Noise.real[m_noise + 1], *noiseImaginary = &Noise.imaginary[m_noise + 1];
        for (int i = 0; i < bands.count; ++i) {
            real[i] = real[i] * gain[i] + noiseReal[i] * noise[i];
            imaginary[i] = imaginary[i] * gain[i] + noiseImaginary[i] * noise[i];
        }
        // Tones turn by a quarter each slot, every other band the opposite way.
        for (int i = 0; i < bands.count; ++i) {
            const float tone = m_phase < 2 ? gains.tone[i] : -gains.tone[i];
            if (m_phase % 2 == 0)
                real[i] += tone;
            else
                imaginary[i] += (bands.first + i) % 2 == 0 ? tone : -tone;
        }
        m_noise = (m_noise + bands.count) % NoiseLength;
        m_phase = (m_phase + 1) % 4;
    }
}

} // namespace decoders::aac
