#pragma once

#include "engine/parsers/Mp4Boxes.h"
#include "engine/parsers/RaMediaInfo.h"

namespace engine {

// Streams of low rates are taken to carry spectral band replication, which doubles the rate. The decoder
// corrects it where that is wrong.
constexpr bool isDoubled(int codedRate) {
    return codedRate <= 24000;
}

// However few are coded: parametric stereo makes two of one, at any time.
inline constexpr int AacChannels = 2;

// Only some frames carry what replication and parametric stereo have to know before they can begin.
inline constexpr std::int64_t AacWarmUpFrames = 12;

// The AudioSpecificConfig among the descriptors of an MP4 file; empty when there is none.
Bytes findAacConfig(Bytes descriptors);

// Fills in rates and channels; false when the decoder doesn't know this kind.
bool describeAac(Bytes config, RaAudioInfo &stream);

} // namespace engine
