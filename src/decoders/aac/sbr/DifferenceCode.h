#pragma once

#include "decoders/PrefixCode.h"

namespace decoders::aac {

// A Huffman code for the numbers from -n to n.
class DifferenceCode {
public:
    DifferenceCode(std::span<const std::uint8_t> lengths, std::span<const std::uint32_t> codes)
        : code_(lengths, codes), largest_(static_cast<int>(lengths.size() / 2)) {}

    int read(BitReader &bits) const noexcept { return code_.read(bits) - largest_; }

private:
    PrefixCode code_;
    int largest_;
};

} // namespace decoders::aac
