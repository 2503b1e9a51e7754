#pragma once

#include <array>
#include <cstdint>

namespace decoders::aac {

// Scale-factor bands: band b covers the lines from start[b] to start[b + 1].
struct BandTable {
    int count;
    int shapedCount; // temporal noise shaping reaches no further
    std::array<std::uint16_t, 52> start;
};

// What depends on the sampling rate.
struct RateTables {
    int sampleRate;
    int predictedCount; // the Main profile predicts no bands beyond these
    BandTable longBands;
    BandTable shortBands;
};

constexpr int RateCount = 12;
// By the sampling frequency index of the headers, 0 to 11.
const RateTables &rateTables(int index) noexcept;
// The index of a rate in Hz, or -1.
int rateIndex(int sampleRate) noexcept;

} // namespace decoders::aac
