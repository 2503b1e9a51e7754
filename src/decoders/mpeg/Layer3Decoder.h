#pragma once

#include "decoders/mpeg/Layer3Hybrid.h"
#include "decoders/mpeg/MpegFrame.h"

// What Layer III keeps from frame to frame.
struct Layer3State {
    // The bit reservoir: how far back, in earlier frames, a frame's data may begin.
    static constexpr std::size_t MostEarlierBytes = 511;

    std::array<std::uint8_t, MostEarlierBytes + MostMpegFrameLength + Layer3ReadAhead> data{};
    std::size_t size = 0;
    std::array<Layer3Hybrid, 2> hybrids{};
};

// NeedsEarlierData: the frame's bit reservoir reaches into a frame that was never seen.
// A later frame will decode.
enum class Layer3Result { Decoded, NeedsEarlierData, Damaged };
Layer3Result mp3DecodeLayer3(const MpegFrame &frame, Layer3State &state, SubbandFrame &subbands) noexcept;
