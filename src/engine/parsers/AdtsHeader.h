#pragma once

#include "decoders/aac/AdtsHeader.h"
#include "decoders/aac/RateTables.h"
#include "engine/parsers/AacConfig.h"

namespace engine {

// What begins each frame of a raw AAC stream.
struct AdtsHeader : decoders::aac::AdtsHeader {
    static constexpr std::size_t Bytes = Size;

    int sampleRate = 0; // as heard

    static std::optional<AdtsHeader> decode(std::span<const std::uint8_t> bytes) noexcept {
        const auto header = bytes.size() < Bytes ? std::nullopt : parse(bytes);
        if (!header)
            return {};
        const int codedRate = decoders::aac::rateTables(header->rateIndex).sampleRate;
        return AdtsHeader{*header, isDoubled(codedRate) ? 2 * codedRate : codedRate};
    }

    [[nodiscard]] int samplesPerFrame() const noexcept {
        constexpr int BlockSamples = 1024;
        const int codedRate = decoders::aac::rateTables(rateIndex).sampleRate;
        return blockCount * BlockSamples * (sampleRate / codedRate);
    }
};

} // namespace engine
