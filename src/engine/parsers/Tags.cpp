/*
 * Measures the tags around the sound, so that others can skip them. Leading ID3v2 tags are
 * followed one after another from the start. At the end an ID3v1 tag comes last, and an APE tag is
 * looked for right before it, so its place depends on the ID3v1 check.
 */
#include "engine/parsers/Tags.h"

#include "engine/parsers/Bytes.h"

#include <algorithm>
#include <array>

using namespace engine;

std::int64_t ID3v2TagSize(IRaDataReader &reader, std::int64_t offset) {
    std::array<std::uint8_t, 10> header;
    if (reader.Read(header, offset) != std::ssize(header) || !beginsWith(header, "ID3"))
        return 0;
    std::int64_t size = 0;
    for (const auto byte : std::span(header).last(4)) {
        // Each byte carries seven bits: 0, 0, 2, 1 makes 257, and 267 with the header. A set top
        // bit means that this is no valid size.
        if (byte & 0x80)
            return 0;
        size = size << 7 | byte;
    }
    return size > 0 ? size + std::ssize(header) : 0;
}

std::int64_t ID3v1TagSize(IRaDataReader &reader) {
    constexpr std::int64_t TagBytes = 128;
    constexpr std::int64_t Before = 3;
    std::array<std::uint8_t, 8> mark;
    // "APETAGEX" has "TAG" at its fourth byte, so the three bytes before the mark are read as well
    // to tell the two apart.
    const bool isThere = reader.Read(mark, reader.Size() - TagBytes - Before) == std::ssize(mark) &&
                         beginsWith(std::span(mark).subspan(Before), "TAG") &&
                         !beginsWith(mark, "APETAGEX"); // another tag of just that size
    return isThere ? TagBytes : 0;
}

std::int64_t APETagSize(IRaDataReader &reader) {
    constexpr std::uint32_t HasHeader = 1u << 31;
    constexpr std::uint32_t IsHeader = 1u << 29;
    constexpr std::uint32_t MostItems = 65536;
    constexpr std::uint32_t MostBytes = 16 * 1024 * 1024;
    std::array<std::uint8_t, 32> footer;
    const auto offset = reader.Size() - ID3v1TagSize(reader) - std::ssize(footer);
    if (reader.Read(footer, offset) != std::ssize(footer) || !beginsWith(footer, "APETAGEX"))
        return 0;
    const auto version = littleEndian32(&footer[8]);
    const auto size = littleEndian32(&footer[12]);
    const auto items = littleEndian32(&footer[16]);
    const auto flags = littleEndian32(&footer[20]);
    // The size must be checked against the footer before the subtraction, which is unsigned and
    // would wrap.
    if (version > 2000 || items > MostItems || size < footer.size() || size - footer.size() > MostBytes ||
        (flags & IsHeader))
        return 0;
    // The stated size covers items and footer but not the header: 232 becomes 264 when there is
    // one.
    return size + (flags & HasHeader ? std::ssize(footer) : 0);
}

std::int64_t engine::endOfLeadingTags(IRaDataReader &reader) {
    std::int64_t offset = 0;
    // Ends because a tag that is found has more than 10 bytes, and an empty one counts as none.
    while (const auto size = ID3v2TagSize(reader, offset))
        offset += size;
    return offset;
}

std::int64_t engine::startOfTrailingTags(IRaDataReader &reader) {
    // A tag may state more bytes than the source has; the result then stays at 0.
    return std::max<std::int64_t>(reader.Size() - ID3v1TagSize(reader) - APETagSize(reader), 0);
}
