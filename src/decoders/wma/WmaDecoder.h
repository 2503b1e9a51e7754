#pragma once

#include "decoders/wma/BitReservoir.h"
#include "decoders/wma/FrameDecoder.h"

// WMA of versions 1 and 2, in floating point at every bit rate. For each payload: wmaDecoderSetPacket, then
// wmaDecoderDecodeFrames as often as packetFrameCount says.
struct WmaDecoder {
    int packetFrameCount = 0; // the frames that the payload completes

    std::optional<decoders::wma::FrameDecoder> frames;
    std::span<const std::uint8_t> payload;
    decoders::BitReader bits; // at its next frame
    int packetFrameIndex = 0;
    decoders::wma::BitReservoir carry;
};

// Returns 0, or -1 when the stream is of another kind. `frameBytes`: the PCM that one frame gives.
int wmaDecoderInit(WmaDecoder &decoder, const AsfAudioStreamRecord &stream,
                   std::shared_ptr<const WmaTables> tables, std::size_t &frameBytes);

// The payload must stay until its frames are decoded. Returns 1; for an empty one 0: it stands for one that
// was lost, and the frame that was to end in it is dropped.
int wmaDecoderSetPacket(WmaDecoder &decoder, std::span<const std::uint8_t> payload);

// The next frame, interleaved. Returns the samples of each channel, or -1 when the frame is damaged; the
// payload's other frames are lost with it.
int wmaDecoderDecodeFrames(WmaDecoder &decoder, std::span<std::int16_t> pcm);
