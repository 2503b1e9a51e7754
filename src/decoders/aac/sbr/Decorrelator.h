#pragma once

#include "decoders/aac/sbr/HybridFilterBank.h"
#include "decoders/aac/sbr/StereoData.h"

#include <cstdint>

namespace decoders::aac {

// The parameter band that each band belongs to.
constexpr auto StereoBandOf = [] {
    std::array<std::uint8_t, HybridBands> bands{1, 0, 0, 1, 2, 3, 4, 5, 6, 7};
    constexpr int Ends[] = {4, 5, 6, 7, 8, 9, 11, 14, 18, 23, 35, 64}; // in QMF subbands
    int band = SplitParts, parameter = 8;
    for (const int end : Ends) {
        while (band < end - SplitBands + SplitParts)
            bands[band++] = static_cast<std::uint8_t>(parameter);
        ++parameter;
    }
    return bands;
}();

// The all-pass decorrelator of parametric stereo:
// makes a reverberant copy of the signal with the same energy.
class Decorrelator {
public:
    static constexpr int Earlier = 14;

    // `mono` is looked at from `Earlier` slots before.
    void run(const HybridSlot *mono, HybridSlot &result) noexcept;

private:
    static constexpr int EchoBands = 32; // of which 30 are used
    static constexpr int Links = 3, LongestDelay = 5;
    struct Echo {
        std::array<float, EchoBands> real{}, imaginary{};
    };
    using Row = std::array<float, StereoBands>;

    [[nodiscard]] Row findLoudness(const HybridSlot &mono) noexcept;
    Echo echo(const HybridSlot &mono) noexcept;

    std::array<std::array<Echo, LongestDelay>, Links> echoes_{};
    std::array<int, Links> positions_{};
    Row peak_{}, power_{}, excess_{}; // all energies, the last two smoothed
};

} // namespace decoders::aac
