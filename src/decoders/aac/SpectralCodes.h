#pragma once

#include "decoders/PrefixCode.h"

#include <array>
#include <cstdint>
#include <vector>

namespace decoders::aac {

// How a band's lines are coded: 1 to 11 are the spectral codebooks, the others stand for something else.
constexpr int ZeroBook = 0;
constexpr int FirstPairBook = 5; // books below code four lines at once, the others two
constexpr int EscapeBook = 11;
constexpr int NoiseBook = 13;
constexpr int InvertedIntensityBook = 14;
constexpr int IntensityBook = 15;

constexpr int LargestValue = 8191;

// One spectral Huffman codebook. A symbol stands for the values of two or four lines; where `hasSigns`, the
// signs of those that aren't zero follow the code as single bits.
struct SpectralCode {
    PrefixCode code;
    std::vector<std::array<std::int8_t, 4>> values;
    bool hasSigns;
};

class SpectralCodes {
public:
    static const SpectralCodes &standard();

    // Reads `count` lines, a multiple of four, with one of the books 1 to 11.
    void read(BitReader &bits, int book, std::int16_t *lines, int count) const noexcept;
    // The difference between two scale factors, -60 to 60.
    int readScaleFactorDifference(BitReader &bits) const noexcept { return scaleFactor_.read(bits) - 60; }

private:
    SpectralCodes();
    std::vector<SpectralCode> books_;
    PrefixCode scaleFactor_;
};

} // namespace decoders::aac
