#include "engine/parsers/CRaExtAudioFileParser.h"

#include "engine/parsers/DecoderConfigs.h"

using namespace engine;

namespace {
constexpr std::int64_t BlockBytes = 40960;
}

RaResult CRaExtAudioFileParser::Parse(RaMediaInfo &info) {
    const auto config = std::make_shared<RaWavConfig>();
    config->channels = format_.channels;
    config->sampleRate = format_.sampleRate;
    config->bytesPerSample = 2;
    info.streams.push_back({.iSampleRate = std::min<int>(format_.sampleRate, HighestOutputSampleRate),
                            .iChannels = format_.channels,
                            .iFourCC = formatId(),
                            .iDecoderConfig = config});
    return RaKErrNone;
}

MediaTime CRaExtAudioFileParser::MediaDuration() const {
    return samplesToTime(format_.frames, format_.sampleRate);
}

RaResult CRaExtAudioFileParser::GetFrameInfo(std::int64_t frame, RaFrameInfo &info) {
    info = {};
    const auto first = frame * BlockBytes / bytesPerSample();
    if (frame < 0 || first >= sampleCount())
        return frame < 0 ? RaKErrArgument : RaKErrEof;
    const auto next = std::min(first + BlockBytes / bytesPerSample(), sampleCount());
    info = {.position = frame * BlockBytes,
            .size = (next - first) * bytesPerSample(),
            .start = samplesToTime(first, format_.sampleRate),
            .end = samplesToTime(next, format_.sampleRate)};
    return next == sampleCount() ? RaKErrEof : RaKErrNone;
}

RaResult CRaExtAudioFileParser::Seek(MediaTime time, std::int64_t &frame) {
    const auto sample = timeToSamples(std::max(time, MediaTime::zero()), format_.sampleRate);
    frame = sample * bytesPerSample() / BlockBytes;
    return sample < sampleCount() ? RaKErrNone : RaKErrEof;
}
