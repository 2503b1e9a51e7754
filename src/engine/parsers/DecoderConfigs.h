#pragma once

#include "decoders/ape/ApeDecoder.h"
#include "decoders/flac/FlacFrameDecoder.h"
#include "decoders/wma/AsfAudioStreamRecord.h"
#include "engine/parsers/RaMediaInfo.h"

#include <cstdint>
#include <vector>

// What each parser tells its plug-in.

struct RaWavConfig final : RaDecoderConfig {
    bool isFloat = false;
    int channels = 0;
    int sampleRate = 0;
    int bytesPerSample = 0; // 1 to 4; 4 or 8 for floating point
};

// Bytes that the container keeps for the decoder: ALAC's magic cookie, AAC's AudioSpecificConfig.
struct RaCookieConfig final : RaDecoderConfig {
    std::vector<std::uint8_t> cookie;
};

struct RaFlacConfig final : RaDecoderConfig {
    FlacStreamInfo stream;
};

struct RaAsfConfig final : RaDecoderConfig {
    AsfAudioStreamRecord stream;
};

struct RaApeConfig final : RaDecoderConfig {
    ApeStreamInfo stream;
};
