#pragma once

#include "decoders/PrefixCode.h"

namespace decoders::aac {

// A prefix code for the numbers from -n to n.
class DifferenceCode {
public:
    DifferenceCode(std::span<const std::uint8_t> lengths, std::span<const std::uint32_t> codes)
        : m_code(lengths, codes), m_largest(static_cast<int>(lengths.size() / 2)) {}

    int read(BitReader &bits) const noexcept { return m_code.read(bits) - m_largest; }

private:
    PrefixCode m_code;
    int m_largest;
};

} // namespace decoders::aac
