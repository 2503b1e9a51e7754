#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <string_view>

namespace engine {

// Numbers in the bytes of a file.
constexpr std::uint16_t littleEndian16(const std::uint8_t *bytes) {
    return static_cast<std::uint16_t>(bytes[0] | bytes[1] << 8);
}
constexpr std::uint32_t littleEndian32(const std::uint8_t *bytes) {
    return littleEndian16(bytes) | static_cast<std::uint32_t>(littleEndian16(bytes + 2)) << 16;
}
constexpr std::uint64_t littleEndian64(const std::uint8_t *bytes) {
    return littleEndian32(bytes) | static_cast<std::uint64_t>(littleEndian32(bytes + 4)) << 32;
}
constexpr std::uint16_t bigEndian16(const std::uint8_t *bytes) {
    return static_cast<std::uint16_t>(bytes[0] << 8 | bytes[1]);
}
constexpr std::uint32_t bigEndian32(const std::uint8_t *bytes) {
    return static_cast<std::uint32_t>(bigEndian16(bytes)) << 16 | bigEndian16(bytes + 2);
}
constexpr std::uint64_t bigEndian64(const std::uint8_t *bytes) {
    return static_cast<std::uint64_t>(bigEndian32(bytes)) << 32 | bigEndian32(bytes + 4);
}

constexpr bool beginsWith(std::span<const std::uint8_t> bytes, std::string_view text) {
    return bytes.size() >= text.size() &&
           std::equal(
               text.begin(), text.end(), bytes.begin(),
               [](char letter, std::uint8_t byte) { return static_cast<std::uint8_t>(letter) == byte; });
}

} // namespace engine
