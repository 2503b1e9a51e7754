#pragma once

#include "engine/parsers/MpegHeader.h"

#include <array>

// The header that encoders put into a silent first frame, foremost of songs whose bit rate varies.
struct CRaMP3Header {
    bool isConstantRate = false; // by its own account
    std::int64_t frameCount = 0; // 0: no header; the bit rate is taken to be constant
    std::int64_t byteCount = 0;  // 0: unknown
    // The seek table: the byte offset, in 1/256 of the whole, of each hundredth of the song.
    std::optional<std::array<std::uint8_t, 100>> tableOfContents;

    // The bytes begin with the frame whose header is given.
    static CRaMP3Header parse(std::span<const std::uint8_t> frame, const engine::MpegHeader &header);
    // How far a frame lies from the first one. Nothing without a byte count.
    [[nodiscard]] std::optional<std::int64_t> offsetOf(std::int64_t frame) const;
};
