/*
 * Builds whole numbers from the bytes that a reader's own Read delivers. The six methods differ
 * only in width and byte order and share one template.
 */
#include "engine/readers/IRaDataReader.h"

#include <array>

namespace {
enum class ByteOrder { LowestFirst, HighestFirst };

template <class Number, ByteOrder order>
Number readNumber(IRaDataReader &reader, std::int64_t offset) {
    std::array<std::uint8_t, sizeof(Number)> bytes;
    // A short read and an error both end here, so callers can't tell them from a stored 0.
    if (reader.Read(bytes, offset) != static_cast<std::int64_t>(bytes.size()))
        return 0;
    // The bytes 12 34 (hex) give 1234 with the highest first. With the lowest first the loop takes
    // them from the back and gives 3412.
    std::uint64_t value = 0;
    for (std::size_t i = 0; i < bytes.size(); ++i)
        value = value << 8 | bytes[order == ByteOrder::HighestFirst ? i : bytes.size() - 1 - i];
    return static_cast<Number>(value);
}
} // namespace

std::uint16_t IRaDataReader::ReadUint16L(std::int64_t offset) {
    return readNumber<std::uint16_t, ByteOrder::LowestFirst>(*this, offset);
}
std::uint16_t IRaDataReader::ReadUint16B(std::int64_t offset) {
    return readNumber<std::uint16_t, ByteOrder::HighestFirst>(*this, offset);
}
std::uint32_t IRaDataReader::ReadUint32L(std::int64_t offset) {
    return readNumber<std::uint32_t, ByteOrder::LowestFirst>(*this, offset);
}
std::uint32_t IRaDataReader::ReadUint32B(std::int64_t offset) {
    return readNumber<std::uint32_t, ByteOrder::HighestFirst>(*this, offset);
}
std::uint64_t IRaDataReader::ReadUint64L(std::int64_t offset) {
    return readNumber<std::uint64_t, ByteOrder::LowestFirst>(*this, offset);
}
std::uint64_t IRaDataReader::ReadUint64B(std::int64_t offset) {
    return readNumber<std::uint64_t, ByteOrder::HighestFirst>(*this, offset);
}
