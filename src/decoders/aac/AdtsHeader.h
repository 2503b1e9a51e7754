#pragma once

#include "decoders/BitReader.h"
#include "decoders/aac/StreamFormat.h"

#include <cstdint>
#include <optional>
#include <span>

namespace decoders::aac {

struct AdtsHeader {
    static constexpr std::size_t Size = 7;

    int objectType;
    int rateIndex;
    int channelConfiguration;
    bool hasChecksum;
    std::size_t frameLength; // bytes, with the header
    int blockCount;          // raw data blocks in the frame

    // Nothing when this can't be a header.
    static std::optional<AdtsHeader> parse(std::span<const std::uint8_t> bytes) noexcept;
    [[nodiscard]] bool sameStream(const AdtsHeader &other) const noexcept;

    // Up to the first raw data block. Checksums aren't looked at.
    void skip(BitReader &bits) const noexcept;
    // Between two raw data blocks.
    void skipBlockEnd(BitReader &bits) const noexcept;

    // Tells the format what the header says, if that isn't what the last one said.
    void apply(StreamFormat &format) const;
};

} // namespace decoders::aac
