/*
 * Cuts and reads spans of bytes without going past their end.
 */
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>

using Bytes = std::span<const std::uint8_t>;

// What lies outside is left out.
inline Bytes part(Bytes bytes, std::uint64_t offset, std::uint64_t size = -1) {
    // Of 5 bytes, offset 4 and size 3 give one byte; offset 9 gives none.
    const auto rest = bytes.subspan(std::min<std::uint64_t>(offset, bytes.size()));
    return rest.first(std::min<std::uint64_t>(size, rest.size()));
}

// Missing bytes shorten the number: 1 and 2 read with size 4 give 0x102, not 0x1020000.
inline std::uint64_t bigEndian(Bytes bytes, std::uint64_t offset, std::uint64_t size) {
    std::uint64_t value = 0;
    for (const auto byte : part(bytes, offset, size))
        value = value << 8 | byte;
    return value;
}

inline bool begins(Bytes bytes, std::string_view text) {
    return bytes.size() >= text.size() && std::memcmp(bytes.data(), text.data(), text.size()) == 0;
}
