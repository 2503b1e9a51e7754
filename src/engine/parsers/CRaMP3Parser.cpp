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
    info.streams.push_back({.iSampleRate = header.sampleRate,
                            .iChannels = header.channels,
                            .iBitRate = header.bitRate,
                            .iFourCC = RaFormatId::Mp3});
    return RaKErrNone;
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
    if (notes_.frameCount > 0 || known.empty())
        return notes_.frameCount == 0;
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
