/*
 * Runs the MP3 decoder as a CodecSession and adds a flush, sent as a parameter.
 */
#pragma once

#include "decoders/mpeg/Mp3Decoder.h"
#include "support/CodecSession.h"

struct Mp3Session : CodecSession {
    Mp3Session() : CodecSession(mp3DecoderGetApi, Mp3Result::NeedsInput) {}

    void flush() {
        const std::int32_t yes = 1;
        api.SetParam(handle, Mp3FlushParam, &yes);
    }
};
