#include "engine/parsers/CRaAACParser.h"

RaResult CRaAACParser::Parse(RaMediaInfo &info) {
    if (const auto result = findFirstFrame(); result != RaKErrNone)
        return result == RaKErrBuffering ? result : RaKErrNotSupported;
    info.streams.push_back({.iSampleRate = firstHeader().sampleRate,
                            .iChannels = engine::AacChannels,
                            .iFourCC = RaFormatId::Aac});
    return RaKErrNone;
}

std::int64_t CRaAACParser::warmUpFrames() const {
    return engine::AacWarmUpFrames;
}
