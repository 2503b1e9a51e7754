#include "engine/parsers/CRaMP3Parser.h"

#include <cmath>

RaResult CRaMP3Parser::Parse(RaMediaInfo &info) {
    const auto result = findFirstFrame();
    if (result != RaKErrNone)
        return result;
    const auto &header = firstHeader();
    std::vector<std::uint8_t> frame(static_cast<std::size_t>(header.frameLength));
    const auto bytesRead = ReadData(frame, dataBegin_);
    notes_ = CRaMP3Header::parse(
        std::span(frame).first(static_cast<std::size_t>(std::max<std::int64_t>(bytesRead, 0))), header);
    stated_ = engine::samplesToTime(notes_.frameCount * header.samplesPerFrame(), header.sampleRate);
    RaAudioInfo sound{.iSampleRate = header.sampleRate,
                      .iChannels = header.channels,
                      .iBitRate = header.bitRate,
                      .iFourCC = RaFormatId::Mp3};
    if (!IsFrameIndexDone())
        lookFurther(sound);
    info.streams.push_back(std::move(sound));
    return RaKErrNone;
}

// At a constant rate the frames tell their places better than the header. That tells only of its own part
// where files were joined or cut off, and without one a song of varying rate may begin evenly. After a plain
// beginning the richer sound shall still be heard as it is.
void CRaMP3Parser::lookFurther(RaAudioInfo &sound) {
    const std::int64_t bytes = dataEnd_ - dataBegin_;
    const bool isWhole = std::abs(notes_.byteCount - bytes) <= bytes / 50;
    const bool isFromNetwork = reader_.ReaderId() == RaReaderId::Http;
    if (notes_.frameCount > 0 && !notes_.isConstantRate &&
        (isFromNetwork || notes_.byteCount == 0 || isWhole))
        return;
    notes_ = {};
    constexpr std::int64_t NearTheEnd = 16 * 1024;
    for (const std::int64_t place : {bytes / 2, bytes - NearTheEnd})
        if (const auto found = frameBehind(dataBegin_ + place); found.length > 0) {
            hasOtherRates_ |=
                found.header.bitRate != firstHeader().bitRate || !found.header.sameStream(firstHeader());
            sound.iSampleRate = std::max(sound.iSampleRate, found.header.sampleRate);
            sound.iChannels = std::max(sound.iChannels, found.header.channels);
        }
}

bool CRaMP3Parser::IsDurationSure() const {
    return IsFrameIndexDone() || notes_.frameCount > 0 || isConstantRate();
}

std::int64_t CRaMP3Parser::estimatedFrames() const {
    // The VBR header doesn't count its own frame.
    return notes_.frameCount > 0 ? notes_.frameCount + 1 : CRaScanningParser::estimatedFrames();
}

double CRaMP3Parser::bytesPerFrame() const {
    // Exact, where a frame's own length is rounded to whole bytes.
    const auto &header = firstHeader();
    return isConstantRate() ? header.samplesPerFrame() / 8.0 * header.bitRate / header.sampleRate
                            : CRaScanningParser::bytesPerFrame();
}

bool CRaMP3Parser::isConstantRate() const {
    const auto &known = knownFrames();
    if (notes_.frameCount > 0 || hasOtherRates_)
        return false;
    if (known.empty())
        return true;
    const auto &header = firstHeader();
    const double expected = static_cast<double>(known.size() - 1) * header.samplesPerFrame() / 8.0 *
                            header.bitRate / header.sampleRate;
    return std::abs(static_cast<double>(known.back().position - known.front().position) - expected) < 2;
}

std::int64_t CRaMP3Parser::estimatedPosition(std::int64_t number) const {
    const auto offset = notes_.offsetOf(number);
    return offset ? dataBegin_ + *offset : CRaScanningParser::estimatedPosition(number);
}

std::int64_t CRaMP3Parser::warmUpFrames() const {
    // Layer III frames borrow up to 511 bytes from those before them, which may be short.
    return firstHeader().layer == 3 ? 10 : 1;
}
