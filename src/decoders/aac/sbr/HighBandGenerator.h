#pragma once

#include "decoders/aac/sbr/QmfFilterBank.h"
#include "decoders/aac/sbr/SbrFrameData.h"

namespace decoders::aac {

// SBR high-frequency generation: patches one channel's low bands upwards, through an inverse (LPC) filter
// that lessens their tonality.
class HighBandGenerator {
public:
    // Fills the replicated range of the grid's slots. `core` and `spectrum` have the same slots; the two
    // before the first one are looked at too.
    void run(const QmfSlot *core, const FrequencyBands &bands, const SbrChannelData &data,
             QmfSlot *spectrum) noexcept;

private:
    // What each band adds of its source one and two slots before.
    struct Filters {
        std::array<float, QmfBands> real1{}, imaginary1{}, real2{}, imaginary2{};
    };

    void updateStrengths(const SbrChannelData &data) noexcept;
    [[nodiscard]] Filters findFilters(const QmfSlot *core, const FrequencyBands &bands) const noexcept;

    std::array<std::uint8_t, MostNoiseBands> filtering_{}; // the last frame's
    std::array<float, MostNoiseBands> strengths_{};        // from 0, no filtering, to 1
};

} // namespace decoders::aac
