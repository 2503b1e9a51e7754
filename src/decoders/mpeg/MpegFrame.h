#pragma once

#include "decoders/mpeg/MpegFrameHeader.h"

struct MpegFrame {
    MpegFrameHeader header;
    std::span<const std::uint8_t> bytes; // valid until the next call on the input buffer
    bool follows;                        // false when bytes were skipped since the frame before
};

// The highest bit rate that a free-format stream may have. No frame is longer than Layer II makes it with
// that at 8000 Hz.
constexpr int MostMpegBitRate = 640'000;
constexpr std::size_t MostMpegFrameLength = 144 * MostMpegBitRate / 8000 + 1;
