#pragma once

#include "decoders/BitReader.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

// What a FLAC stream says of itself once, in its STREAMINFO block.
struct FlacStreamInfo {
    int minBlockSize = 0;
    int maxBlockSize = 0;
    int minFrameSize = 0;
    int maxFrameSize = 0;
    int sampleRate = 0;
    int channels = 0;
    int bitsPerSample = 0;
};

enum class FlacChannelAssignment { Independent, LeftSide, RightSide, MidSide };

struct FlacFrameHeader {
    int blockSize = 0; // samples per channel
    int sampleRate = 0;
    int bitsPerSample = 0;
    std::int64_t firstSample = 0; // counted from the beginning of the stream
    FlacChannelAssignment channelAssignment = FlacChannelAssignment::Independent;
};

enum FlacError : int {
    FlacNeedsMoreData = -1,
    FlacBadChannelAssignment = -13,
    FlacBadSampleSize = -14,
    FlacReservedBitSet = -15,
    FlacBadBlockSize = -16,
    FlacBadSampleRate = -17,
    FlacHeaderDamaged = -18,
    FlacNoSync = -41,
    FlacPaddingBitSet = -109,
    FlacBadFixedSubframe = -110,
    FlacBadLpcSubframe = -111,
    FlacReservedSubframe = -112,
    FlacTooManyChannels = -501,
};

// Decodes one frame at a time; nothing but the stream's description carries over from frame to frame.
struct FlacFrameDecoder {
    static constexpr int MostChannels = 6;
    static constexpr int FullScaleBits = 29;

    FlacStreamInfo stream; // the caller fills it in
    FlacFrameHeader frame; // the frame decoded last
    // samples[0] and samples[1] hold the frame's frame.blockSize left and right samples, whatever the
    // stream's channels are (one channel leaves samples[1] alone). Every sample is shifted left to
    // FullScaleBits, so `sample >> (FullScaleBits - frame.bitsPerSample)` is the number that was encoded.
    std::array<std::vector<std::int32_t>, MostChannels> samples;
};

// Called with the channel assignment after the header, after each subframe and after the frame.
using FlacObserver = int (*)(int channelAssignment);
int flacIdentityCallback(int channelAssignment);

// Decodes the frame that begins at `data`. Returns the number of bytes that it takes up, or a FlacError.
int flacDecodeFrame(FlacFrameDecoder &decoder, const std::uint8_t *data, std::size_t length,
                    FlacObserver observer = flacIdentityCallback);

// Reads a frame's header, which begins at a byte, together with its CRC-8. Returns 0 or a FlacError. A
// true header is rarely longer than 12 bytes and never longer than 16.
int flacReadFrameHeader(decoders::BitReader &bits, const FlacStreamInfo &stream, FlacFrameHeader &header);

// Reads the frame or sample number of a frame's header, coded like UTF-8. Returns -1 or -2 when its first or
// another byte can't be one of such a number.
std::int64_t flacReadUtf8Number(decoders::BitReader &bits);
