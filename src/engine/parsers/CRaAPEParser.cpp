#include "engine/parsers/CRaAPEParser.h"

#include "engine/parsers/Bytes.h"
#include "engine/parsers/DecoderConfigs.h"
#include "engine/parsers/Tags.h"

#include <array>

using namespace engine;

namespace {
constexpr int OldestVersion = 3970;
constexpr int FirstWithDescriptor = 3980;
} // namespace

RaResult CRaAPEParser::Parse(RaMediaInfo &info) {
    signature_ = endOfLeadingTags(reader_);
    std::array<std::uint8_t, 6> start;
    if (reader_.Read(start, signature_) != std::ssize(start) || !beginsWith(start, "MAC "))
        return RaKErrNotFound;
    const auto config = std::make_shared<RaApeConfig>();
    auto &stream = config->stream;
    stream.version = littleEndian16(&start[4]);
    if (stream.version < OldestVersion)
        return RaKErrNotSupported;
    const auto layout = stream.version < FirstWithDescriptor ? parseOldHeader(stream) : parseHeader(stream);
    const bool widthKnown =
        stream.bitsPerSample == 8 || stream.bitsPerSample == 16 || stream.bitsPerSample == 24;
    if (!widthKnown || stream.channels < 1 || stream.channels > 2 || stream.totalFrames == 0)
        return RaKErrNotSupported;
    stream.finalFrameBlocks = std::min(stream.finalFrameBlocks, stream.blocksPerFrame);
    dataEnd_ = startOfTrailingTags(reader_);
    if (layout.end > 0)
        dataEnd_ = std::min(dataEnd_, signature_ + layout.end);
    if (const auto result = parseSeekTable(signature_ + layout.seekTable, stream.totalFrames);
        result != RaKErrNone)
        return result;
    sampleRate_ = stream.sampleRate;
    samplesPerFrame_ = stream.blocksPerFrame;
    const auto fullFrames = static_cast<std::uint64_t>(stream.totalFrames - 1);
    if (settle(fullFrames * stream.blocksPerFrame + stream.finalFrameBlocks) != RaKErrNone)
        return RaKErrBadContainer;
    info.streams.push_back({.iSampleRate = static_cast<int>(sampleRate_),
                            .iChannels = stream.channels,
                            .iBitRate = bitsPerSecond(),
                            .iFourCC = RaFormatId::Ape,
                            .iDecoderConfig = config});
    return RaKErrNone;
}

CRaAPEParser::Layout CRaAPEParser::parseHeader(ApeStreamInfo &stream) {
    const auto number = [&](std::int64_t offset) -> std::int64_t {
        return reader_.ReadUint32L(signature_ + offset);
    };
    const auto header = number(8);
    const auto seekTable = header + number(12);
    const auto sound = seekTable + number(16) + number(20); // behind the header of the sound's first file
    const auto frameBytes = number(24) | number(28) << 32;
    stream.compressionLevel = reader_.ReadUint16L(signature_ + header);
    stream.blocksPerFrame = reader_.ReadUint32L(signature_ + header + 4);
    stream.finalFrameBlocks = reader_.ReadUint32L(signature_ + header + 8);
    stream.totalFrames = reader_.ReadUint32L(signature_ + header + 12);
    stream.bitsPerSample = reader_.ReadUint16L(signature_ + header + 16);
    stream.channels = reader_.ReadUint16L(signature_ + header + 18);
    stream.sampleRate = reader_.ReadUint32L(signature_ + header + 20);
    return {seekTable, frameBytes > 0 && frameBytes < reader_.Size() ? sound + frameBytes : 0};
}

CRaAPEParser::Layout CRaAPEParser::parseOldHeader(ApeStreamInfo &stream) {
    enum Flags { Has8Bits = 1, HasPeakLevel = 4, Has24Bits = 8, HasSeekTableSize = 16 };
    const auto flags = reader_.ReadUint16L(signature_ + 8);
    stream.compressionLevel = reader_.ReadUint16L(signature_ + 6);
    stream.channels = reader_.ReadUint16L(signature_ + 10);
    stream.sampleRate = reader_.ReadUint32L(signature_ + 12);
    stream.totalFrames = reader_.ReadUint32L(signature_ + 24);
    stream.finalFrameBlocks = reader_.ReadUint32L(signature_ + 28);
    stream.bitsPerSample = flags & Has8Bits ? 8 : flags & Has24Bits ? 24 : 16;
    stream.blocksPerFrame = 294912;
    const std::int64_t headerBytes = 32 + (flags & HasPeakLevel ? 4 : 0) + (flags & HasSeekTableSize ? 4 : 0);
    return {headerBytes + reader_.ReadUint32L(signature_ + 16)};
}

// Frames are read in words of four bytes, counted from the first frame. One that begins within a word shares
// it with the frame before.
RaResult CRaAPEParser::parseSeekTable(std::int64_t position, std::size_t frameCount) {
    constexpr std::size_t EntryBytes = 4;
    constexpr std::int64_t WordBytes = 4;
    if (static_cast<std::int64_t>(frameCount * EntryBytes) > reader_.Size() - position)
        return RaKErrNoData;
    std::vector<std::uint8_t> table(frameCount * EntryBytes);
    if (reader_.Read(table, position) != std::ssize(table))
        return RaKErrNoData;
    const auto offset = [&](std::size_t frame) -> std::int64_t {
        return littleEndian32(&table[frame * EntryBytes]);
    };
    dataBegin_ = signature_ + offset(0);
    for (std::size_t frame = 0; frame < frameCount; ++frame) {
        const auto begin = signature_ + offset(frame);
        const auto end = frame + 1 < frameCount ? signature_ + offset(frame + 1) : dataEnd_;
        if (begin < dataBegin_ || end <= begin || begin >= dataEnd_)
            break;
        const auto shared = (begin - dataBegin_) % WordBytes;
        const auto wholeWords = dataBegin_ + (end - dataBegin_ + WordBytes - 1) / WordBytes * WordBytes;
        frames_.push_back(
            {begin - shared,
             static_cast<std::uint32_t>(std::min(wholeWords, reader_.Size()) - (begin - shared)),
             static_cast<std::uint32_t>(WordBytes - 1 - shared)});
    }
    return frames_.empty() ? RaKErrOverflow : RaKErrNone;
}
