#pragma once

#include "engine/core/RaResult.h"
#include "engine/parsers/RaMediaInfo.h"
#include "engine/pipeline/CRaMediaBuffer.h"

enum class RaDecodeResult {
    OutputFull = 1, // the input still holds data
    InputUsed = 2,  // the output still has room
    Both = 3,
    Failed = 4, // the stream can't be decoded
};

// Turns the compressed frames of one format into interleaved 16-bit sound, at most two channels and at most
// HighestOutputSampleRate.
//
// The positions of both buffers count bytes: used ones in the input, filled ones in the output. Whoever
// writes the first sample into an output buffer sets its start time, and each block written advances its end
// time. Output buffers come in several sizes; one is full when it has no room left, and a frame that doesn't
// fit continues in the next one.
class IRaPlugin {
public:
    virtual ~IRaPlugin() = default;
    // The record is the one of the sound put out. It lives until UninitDecoder; the decoder corrects it and
    // sets iFormatChanged when the sound turns out to have another rate or channel count. Also called on a
    // running decoder, for the next song.
    [[nodiscard]] virtual RaResult InitDecoder(RaAudioInfo &format) = 0;
    virtual void UninitDecoder() = 0;
    virtual void ResetDecoder() = 0; // forgets the sound so far: the next frame comes from elsewhere
    [[nodiscard]] virtual RaDecodeResult Decode(CRaMediaBuffer &input, CRaMediaBuffer &output) = 0;
    // At the end of the stream: what the decoder still holds back. OutputFull: there is more to come.
    [[nodiscard]] virtual RaDecodeResult Drain(CRaMediaBuffer &) { return RaDecodeResult::InputUsed; }
    [[nodiscard]] virtual RaFormatId GetFormatId() const = 0;
};
