#pragma once

#include "decoders/AudioCodecApi.h"

// MPEG audio: Layers I, II and III of MPEG-1, MPEG-2 and MPEG-2.5, into 16-bit samples of one or two
// channels. Blocks of input may be cut anywhere. Fills the table; gives Mp3Result::NullPointer without one.
CodecResult mp3DecoderGetApi(AudioCodecApi *api);

// The codes of its operations, beside 0 for success.
namespace Mp3Result {
constexpr CodecResult OutOfMemory = 0x80000002;
constexpr CodecResult NullPointer = 0x80000004;
constexpr CodecResult NeedsInput = 0x80000005; // the block is used up
constexpr CodecResult NoOutputRoom = 0x80000006;
constexpr CodecResult UnknownParam = 0x80000008;
constexpr CodecResult DamagedFrame = 0x82000005; // it was skipped: the next call goes on with the next one
} // namespace Mp3Result

// Its parameters, beside CodecFormatParam.
constexpr std::uint32_t Mp3BitRateParam = 0x42000004; // GetParam: int32, bits a second
constexpr std::uint32_t Mp3FlushParam = 0x42000005;   // SetParam: a non-zero int32 forgets all earlier input
