/*
 * Answers for duration, frames and seeking by arithmetic on a finished table. A derived parser
 * fills frames_, the rates and the warm-up, then calls settle, which checks them and fixes the
 * sample count; the other methods divide by these values and so must come after it.
 */
#include "engine/parsers/CRaTableParser.h"

using namespace engine;

RaResult CRaTableParser::settle(std::uint64_t statedSamples) {
    constexpr std::int64_t MostSeconds = 1'000'000'000;
    constexpr std::int64_t MostSamplesPerFrame = 1 << 24;
    // The order matters: the divisor and the frame length are checked before they enter the
    // product, which keeps it from overflowing and the division from meeting zero.
    if (frames_.empty() || sampleRate_ < 1 || sampleRate_ > MostSampleRate || samplesPerFrame_ < 1 ||
        samplesPerFrame_ > MostSamplesPerFrame ||
        std::ssize(frames_) * samplesPerFrame_ / sampleRate_ > MostSeconds)
        return RaKErrBadContainer;
    statedSamples_ = static_cast<std::int64_t>(
        std::min(statedSamples, static_cast<std::uint64_t>(MostSeconds * sampleRate_)));
    // Ten frames of 1024 samples span 9216 to 10240. A stated 9500 is believed; 9216 or 20000 is
    // not, and 10240 is used.
    const auto before = static_cast<std::uint64_t>((std::ssize(frames_) - 1) * samplesPerFrame_);
    const auto most = before + static_cast<std::uint64_t>(samplesPerFrame_);
    sampleCount_ =
        static_cast<std::int64_t>(statedSamples > before && statedSamples < most ? statedSamples : most);
    return RaKErrNone;
}

int CRaTableParser::bitsPerSecond() const {
    std::int64_t bytes = 0;
    for (const auto &frame : frames_)
        bytes += frame.size;
    const double seconds = std::chrono::duration<double>(MediaDuration()).count();
    return static_cast<int>(std::min<double>(static_cast<double>(bytes) * 8 / seconds, INT32_MAX));
}

MediaTime CRaTableParser::MediaDuration() const {
    return samplesToTime(sampleCount_, sampleRate_);
}

MediaTime CRaTableParser::StatedDuration() const {
    return samplesToTime(statedSamples_, sampleRate_);
}

RaResult CRaTableParser::GetFrameInfo(std::int64_t number, RaFrameInfo &info) {
    info = {};
    if (number < 0 || number >= std::ssize(frames_))
        return number < 0 ? RaKErrArgument : RaKErrEof;
    const auto &frame = frames_[static_cast<std::size_t>(number)];
    info.position = frame.position;
    info.size = frame.size;
    info.flags = frame.flags;
    info.start = samplesToTime(number * samplesPerFrame_, sampleRate_);
    // Only the last frame can be cut by this: in the example of settle it ends at 9500.
    info.end = samplesToTime(std::min((number + 1) * samplesPerFrame_, sampleCount_), sampleRate_);
    return number + 1 == std::ssize(frames_) ? RaKErrEof : RaKErrNone;
}

RaResult CRaTableParser::Seek(MediaTime time, std::int64_t &number) {
    const auto sample = timeToSamples(std::max(time, MediaTime::zero()), sampleRate_);
    // Sample 5000 at 1024 per frame lies in frame 4; with a warm-up of 1 the answer is 3.
    number = std::max<std::int64_t>(sample / samplesPerFrame_ - warmUpFrames_, 0);
    return sample < sampleCount_ ? RaKErrNone : RaKErrEof;
}
