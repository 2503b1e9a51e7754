#pragma once

#include "decoders/mpeg/Layer3Hybrid.h"
#include "decoders/mpeg/MpegFrame.h"

// What Layer III keeps from frame to frame.
struct Layer3State {
    // A frame's data may begin so far back, in the frames before it.
    static constexpr std::size_t MostEarlierBytes = 511;

    std::array<std::uint8_t, MostEarlierBytes + MostMpegFrameLength + Layer3ReadAhead> data{};
    std::size_t size = 0;
    std::array<Layer3Hybrid, 2> hybrids{};
};

// NeedsEarlierData: the frame begins in one that was never seen. One of the next will do without.
enum class Layer3Result { Decoded, NeedsEarlierData, Damaged };
Layer3Result mp3DecodeLayer3(const MpegFrame &frame, Layer3State &state, SubbandFrame &subbands) noexcept;
