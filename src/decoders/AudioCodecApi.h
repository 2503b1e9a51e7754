#pragma once

#include <cstdint>

// How the engine's plug-ins drive the MPEG audio and AAC decoders: a table of six operations that each
// decoder fills (mp3DecoderGetApi, aacDecoderGetApi). Every operation returns 0 for success or one of the
// decoder's own codes. One handle is used by one thread at a time.

// For input, `length` is the number of valid bytes. For output it is the capacity in bytes on entry and the
// number of bytes written on return; the samples are interleaved 16-bit numbers in native byte order.
struct CodecBuffer {
    void *data;
    std::uint32_t length;
};

struct CodecAudioFormat {
    std::int32_t sampleRate;
    std::int32_t channels;
    std::int32_t bitsPerSample;
};

struct CodecOutputInfo {
    std::int32_t sampleRate;
    std::int32_t channels;
    std::int32_t bitsPerSample;
    std::int32_t inputPosition; // bytes of the current input block consumed so far
};

using CodecHandle = void *;
using CodecResult = std::uint32_t;

struct AudioCodecApi {
    CodecResult (*Init)(CodecHandle *handle);
    // Keeps the pointer: the bytes must stay valid until the next call.
    CodecResult (*SetInputData)(CodecHandle handle, const CodecBuffer *input);
    // Decodes the next frame. The decoder keeps an incomplete frame
    // at the end of the input for the next block.
    CodecResult (*GetOutputData)(CodecHandle handle, CodecBuffer *output, CodecOutputInfo *info);
    CodecResult (*SetParam)(CodecHandle handle, std::uint32_t id, const void *value);
    CodecResult (*GetParam)(CodecHandle handle, std::uint32_t id, void *value);
    CodecResult (*Uninit)(CodecHandle handle);
};

// The parameter that both decoders have: GetParam writes the stream's CodecAudioFormat.
constexpr std::uint32_t CodecFormatParam = 0x42000001;
