#include "engine/parsers/CRaTableParser.h"

using namespace engine;

RaResult CRaTableParser::settle(std::uint64_t statedSamples) {
    constexpr std::int64_t MostSeconds = 1'000'000'000;
    constexpr std::int64_t MostSamplesPerFrame = 1 << 24;
    if (frames.empty() || sampleRate < 1 || sampleRate > MostSampleRate || samplesPerFrame < 1 ||
        samplesPerFrame > MostSamplesPerFrame ||
        std::ssize(frames) * samplesPerFrame / sampleRate > MostSeconds)
        return RaKErrBadContainer;
    const auto before = static_cast<std::uint64_t>((std::ssize(frames) - 1) * samplesPerFrame);
    const auto most = before + static_cast<std::uint64_t>(samplesPerFrame);
    sampleCount =
        static_cast<std::int64_t>(statedSamples > before && statedSamples < most ? statedSamples : most);
    return RaKErrNone;
}

int CRaTableParser::bitsPerSecond() const {
    std::int64_t bytes = 0;
    for (const auto &frame : frames)
        bytes += frame.size;
    const double seconds = std::chrono::duration<double>(MediaDuration()).count();
    return static_cast<int>(std::min<double>(static_cast<double>(bytes) * 8 / seconds, INT32_MAX));
}

MediaTime CRaTableParser::MediaDuration() const {
    return samplesToTime(sampleCount, sampleRate);
}

RaResult CRaTableParser::GetFrameInfo(std::int64_t number, RaFrameInfo &info) {
    info = {};
    if (number < 0 || number >= std::ssize(frames))
        return number < 0 ? RaKErrArgument : RaKErrEof;
    const auto &frame = frames[static_cast<std::size_t>(number)];
    info.position = frame.position;
    info.size = frame.size;
    info.flags = frame.flags;
    info.start = samplesToTime(number * samplesPerFrame, sampleRate);
    info.end = samplesToTime(std::min((number + 1) * samplesPerFrame, sampleCount), sampleRate);
    return number + 1 == std::ssize(frames) ? RaKErrEof : RaKErrNone;
}

RaResult CRaTableParser::Seek(MediaTime time, std::int64_t &number) {
    const auto sample = timeToSamples(std::max(time, MediaTime::zero()), sampleRate);
    number = std::max<std::int64_t>(sample / samplesPerFrame - warmUpFrames, 0);
    return sample < sampleCount ? RaKErrNone : RaKErrEof;
}
