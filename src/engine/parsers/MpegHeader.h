#pragma once

#include "decoders/mpeg/MpegFrameHeader.h"

#include <optional>

namespace engine {

// What begins each frame of an MPEG audio stream.
struct MpegHeader : MpegFrameHeader {
    static constexpr std::size_t Bytes = MpegHeaderReach;

    // Nothing for other bytes, for Layer I and for free format.
    static std::optional<MpegHeader> decode(std::span<const std::uint8_t> bytes) noexcept {
        constexpr std::uint8_t LayerBits = 6; // all clear in AAC streams
        MpegHeader header;
        const bool good = mp3ParseHeader(bytes, header) > 0 && (bytes[1] & LayerBits) != 0 &&
                          header.layer > 1 && !header.freeFormat;
        return good ? std::optional(header) : std::nullopt;
    }

    // One with a single channel may stand among others: spoken words between music.
    [[nodiscard]] bool sameStream(const MpegHeader &other) const noexcept {
        return layer == other.layer && sampleRate == other.sampleRate;
    }
    [[nodiscard]] int samplesPerFrame() const noexcept { return layer == 3 && lowSampleRate() ? 576 : 1152; }
    // The side information of a Layer III frame. The VBR header of a silent first frame follows it.
    [[nodiscard]] int sideInformationBytes() const noexcept {
        return lowSampleRate() ? (channels == 1 ? 9 : 17) : (channels == 1 ? 17 : 32);
    }
};

} // namespace engine
