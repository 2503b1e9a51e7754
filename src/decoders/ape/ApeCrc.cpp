/*
 * Computes a frame's CRC-32 with a table built at compile time; the value from apeCrcInit goes
 * through the updates, in pieces of any length, and then through apeCrcFinish.
 */
#include "decoders/ape/ApeDecoder.h"

#include <array>

namespace {

constexpr std::array<std::uint32_t, 256> Table = [] {
    std::array<std::uint32_t, 256> table{};
    for (std::uint32_t i = 0; i < 256; ++i) {
        std::uint32_t crc = i;
        for (int bit = 0; bit < 8; ++bit)
            crc = crc >> 1 ^ (crc & 1 ? 0xedb88320 : 0);
        table[i] = crc;
    }
    return table;
}();

} // namespace

std::uint32_t apeCrcInit() noexcept {
    return 0xffffffff;
}

std::uint32_t apeCrcUpdate(const std::uint8_t *bytes, std::size_t length, std::uint32_t crc) noexcept {
    for (std::size_t i = 0; i < length; ++i)
        crc = crc >> 8 ^ Table[(crc ^ bytes[i]) & 0xff];
    return crc;
}

std::uint32_t apeCrcFinish(std::uint32_t crc) noexcept {
    // Inverts first, then drops the lowest bit, which leaves the 31 bits that frameCrc holds.
    return ~crc >> 1;
}
