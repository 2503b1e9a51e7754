#pragma once

#include "decoders/BitReader.h"

#include <array>
#include <cstdint>
#include <vector>

namespace decoders::aac {

// Which speakers the channel elements of a stream belong to (program_config_element).
struct ProgramConfig {
    int objectType = 0;
    int rateIndex = 0;
    // Channels of each element in the order of the stream: 1 or 2.
    std::vector<std::uint8_t> front, side, back;
    int lowFrequencyCount = 0;

    static int channelsOf(const std::vector<std::uint8_t> &elements) noexcept;
    [[nodiscard]] int channels() const noexcept;
    // Left and right as an element each, not as a pair.
    [[nodiscard]] bool isTwoSingles() const noexcept;
};

// `start` is the bit that the element's own alignment counts from.
ProgramConfig readProgramConfig(BitReader &bits, std::size_t start);

// To the next whole byte counted from `start`.
void alignToByte(BitReader &bits, std::size_t start) noexcept;

} // namespace decoders::aac
