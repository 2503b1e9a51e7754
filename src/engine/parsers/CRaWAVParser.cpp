/*
 * Reads the chunks of a WAVE file until both format and data are found, then treats the sound as
 * blocks of 4096 samples whose places are calculated. Parse has to succeed before the other
 * methods are used, as they rest on the data range, the sample rate and the bytes per sample it
 * stores. No index is needed.
 */
#include "engine/parsers/CRaWAVParser.h"

#include "engine/core/EngineSettings.h"
#include "engine/parsers/Bytes.h"
#include "engine/parsers/DecoderConfigs.h"
#include "engine/parsers/Tags.h"

#include <array>

using namespace engine;

namespace {

constexpr std::int64_t SamplesPerFrame = 4096;
constexpr int MostChannels = 64;

enum FormatTag : std::uint16_t { Pcm = 1, Float = 3, Mpeg = 0x55, Extensible = 0xfffe };

} // namespace

RaResult CRaWAVParser::Parse(RaMediaInfo &info) {
    std::array<std::uint8_t, 12> header;
    const auto begin = endOfLeadingTags(reader_);
    if (reader_.Read(header, begin) != std::ssize(header) ||
        !beginsWith(std::span(header).subspan(8), "WAVE"))
        return RaKErrNotSupported;
    bool formatSeen = false;
    bool dataSeen = false;
    // The two chunks may come in either order with others between them. If one is absent, the walk
    // runs until a chunk header can't be read and ends in RaKErrNotSupported.
    for (auto position = begin + std::ssize(header); !formatSeen || !dataSeen;) {
        std::array<std::uint8_t, 8> chunk;
        if (reader_.Read(chunk, position) != std::ssize(chunk))
            return RaKErrNotSupported;
        position += std::ssize(chunk);
        // Held in 64 bits, so that adding a size near 4 GB to the position doesn't wrap.
        const std::int64_t size = littleEndian32(&chunk[4]);
        if (beginsWith(chunk, "data") && !dataSeen) {
            dataSeen = true;
            dataBegin_ = position;
            // Recordings that were cut off, and streams, announce more than there is, or nothing.
            dataEnd_ = size > 0 ? std::min(position + size, reader_.Size()) : reader_.Size();
        } else if (beginsWith(chunk, "fmt ") && !formatSeen) {
            formatSeen = true;
            if (const auto result = parseFormat(position, size, info); result != RaKErrNone)
                return result;
        }
        // Chunks are padded to an even length that the size doesn't include: after 5 bytes the
        // next one begins at 6.
        position += size + (size & 1);
    }
    return RaKErrNone;
}

RaResult CRaWAVParser::parseFormat(std::int64_t position, std::int64_t size, RaMediaInfo &info) {
    // Formats of many channels or bits name the real tag behind the plain record.
    constexpr std::int64_t PlainBytes = 16;
    // Just enough to include the two bytes of the real tag at offset 24.
    constexpr std::int64_t ExtensibleBytes = 26;
    std::array<std::uint8_t, ExtensibleBytes> format{};
    const auto length = std::min(size, ExtensibleBytes);
    if (length < PlainBytes ||
        reader_.Read(std::span(format).first(static_cast<std::size_t>(length)), position) != length)
        return RaKErrNotSupported;
    auto tag = littleEndian16(&format[0]);
    if (tag == Extensible && length == ExtensibleBytes)
        tag = littleEndian16(&format[24]);
    if (tag == Mpeg)
        return RaKErrMpegInWave;
    const auto config = std::make_shared<RaWavConfig>();
    config->isFloat = tag == Float;
    config->channels = littleEndian16(&format[2]);
    // Limited before the cast, since a larger value would turn negative; the check below then
    // refuses it.
    config->sampleRate = static_cast<int>(std::min<std::uint32_t>(littleEndian32(&format[4]), INT32_MAX));
    // Rounded up to whole bytes: 20 bits take 3.
    config->bytesPerSample = (littleEndian16(&format[14]) + 7) / 8;
    const bool widthKnown = config->isFloat ? config->bytesPerSample == 4 || config->bytesPerSample == 8
                                            : config->bytesPerSample >= 1 && config->bytesPerSample <= 4;
    if ((tag != Pcm && tag != Float) || !widthKnown || config->sampleRate < 1 ||
        config->sampleRate > MostSampleRate || config->channels < 1 || config->channels > MostChannels)
        return RaKErrNotSupported;
    // Stored only after the checks, so that both are at least 1 and can be divided by.
    sampleRate_ = config->sampleRate;
    bytesPerSample_ = config->channels * config->bytesPerSample;
    info.streams.push_back(
        {.iSampleRate = std::min<int>(sampleRate_, HighestOutputSampleRate),
         .iChannels = std::min(config->channels, 2),
         .iBitRate = static_cast<int>(std::min<std::int64_t>(sampleRate_ * bytesPerSample_ * 8, INT32_MAX)),
         .iFourCC = RaFormatId::Wav,
         .iDecoderConfig = config});
    return RaKErrNone;
}

std::int64_t CRaWAVParser::sampleCount() const {
    // An incomplete sample at the end is dropped: 10 bytes at 4 per sample count as 2.
    return (dataEnd_ - dataBegin_) / bytesPerSample_;
}

MediaTime CRaWAVParser::MediaDuration() const {
    return samplesToTime(sampleCount(), sampleRate_);
}

RaResult CRaWAVParser::GetFrameInfo(std::int64_t frame, RaFrameInfo &info) {
    info = {};
    const auto total = sampleCount();
    // With 10000 samples the last frame is 2, holding the remaining 1808. With exactly 8192 frame
    // 1 is the last, and frame 2 still passes this check but comes out empty, with RaKErrEof.
    if (frame < 0 || frame > total / SamplesPerFrame)
        return frame < 0 ? RaKErrArgument : RaKErrEof;
    const auto first = frame * SamplesPerFrame;
    const auto next = std::min(first + SamplesPerFrame, total);
    info.position = dataBegin_ + first * bytesPerSample_;
    info.size = (next - first) * bytesPerSample_;
    info.start = samplesToTime(first, sampleRate_);
    info.end = samplesToTime(next, sampleRate_);
    return next == total ? RaKErrEof : RaKErrNone;
}

RaResult CRaWAVParser::Seek(MediaTime time, std::int64_t &frame) {
    const auto sample = timeToSamples(std::max(time, MediaTime::zero()), sampleRate_);
    // PCM needs no warm-up. The frame may begin before the time asked for: sample 5000 is in frame
    // 1, which starts at 4096.
    frame = sample / SamplesPerFrame;
    return sample < sampleCount() ? RaKErrNone : RaKErrEof;
}
