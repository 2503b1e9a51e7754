#include "engine/parsers/AdtsHeader.h"

#include "engine/parsers/AacRates.h"

namespace engine {

std::optional<AdtsHeader> AdtsHeader::decode(std::span<const std::uint8_t> bytes) noexcept {
    // Twelve ones, then a version bit and the two layer bits, which are always zero here.
    if (bytes.size() < Bytes || bytes[0] != 0xff || (bytes[1] & 0xf6) != 0xf0)
        return {};
    const int rateIndex = bytes[2] >> 2 & 15;
    if (rateIndex >= static_cast<int>(AacRates.size()))
        return {};

    AdtsHeader header;
    const bool doubled = rateIndex >= FirstDoubledRate;
    header.sampleRate = AacRates[static_cast<std::size_t>(doubled ? rateIndex - DoubledBy : rateIndex)];
    header.samplesPerFrame = doubled ? 2048 : 1024;
    header.frameLength = (bytes[3] & 3) << 11 | bytes[4] << 3 | bytes[5] >> 5;
    if (header.frameLength < static_cast<int>(Bytes))
        return {};
    return header;
}

} // namespace engine
