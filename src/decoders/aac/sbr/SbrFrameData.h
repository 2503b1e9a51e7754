#pragma once

#include "decoders/BitReader.h"
#include "decoders/aac/sbr/FrequencyBands.h"
#include "decoders/aac/sbr/StereoData.h"

#include <array>
#include <cstdint>

namespace decoders::aac {

// The SBR header: what stays the same over many frames.
struct SbrHeader {
    SbrRange range;
    bool hasCoarseSteps = false; // of 3 dB in place of 1.5
    int limiterBands = 2;
    int limiterGain = 2;
    bool interpolates = true; // gains are computed for each QMF subband, not for each envelope band
    bool isSmooth = false;    // levels change over some slots
};

constexpr int MostEnvelopes = 5;
constexpr int MostNoiseFloors = 2;

// The time grid of a frame. Borders are QMF time slots; the last one may lie in the next frame,
// whose first is then the same.
struct SbrGrid {
    int envelopeCount = 1;
    std::array<std::uint8_t, MostEnvelopes + 1> envelopeStart{};
    std::array<bool, MostEnvelopes> hasHighResolution{};
    int noiseCount = 1;
    std::array<std::uint8_t, MostNoiseFloors + 1> noiseStart{};
    int transient = -1; // the envelope that begins with one, or -1
    bool hasCoarseSteps = false;

    [[nodiscard]] int first() const noexcept { return envelopeStart[0]; }
    [[nodiscard]] int last() const noexcept { return envelopeStart[envelopeCount]; }
    [[nodiscard]] int stepsInOctave() const noexcept { return hasCoarseSteps ? 1 : 2; }
};

// One channel as it stands in the stream.
struct SbrChannelData {
    using Levels = std::array<std::int16_t, MostSbrBands>;
    using NoiseLevels = std::array<std::int16_t, MostNoiseBands>;

    SbrGrid grid;
    std::array<Levels, MostEnvelopes> levels{};
    std::array<NoiseLevels, MostNoiseFloors> noise{};
    std::array<std::uint8_t, MostNoiseBands> inverseFiltering{}; // from 0, none, to 3
    std::array<bool, MostSbrBands> hasTone{};                    // by band of high resolution
};

struct SbrFrameData {
    bool isCoupled = false; // the second channel has balances in place of levels
    std::array<SbrChannelData, 2> channels;
};

SbrHeader readSbrHeader(BitReader &bits);

// `data` has the last frame when it comes in. Without `stereo`, parametric stereo is passed over. False when
// the data are damaged.
bool readSbrData(BitReader &bits, int channels, const SbrHeader &header, const FrequencyBands &bands,
                 SbrFrameData &data, StereoData *stereo);

// The dequantised energies of each envelope, and the noise floors relative to them.
struct SbrLevels {
    std::array<std::array<float, MostSbrBands>, MostEnvelopes> envelope;
    std::array<std::array<float, MostNoiseBands>, MostNoiseFloors> noise;
};
SbrLevels sbrLevels(const SbrFrameData &data, int channel) noexcept;

} // namespace decoders::aac
