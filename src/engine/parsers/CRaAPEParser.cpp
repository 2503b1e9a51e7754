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
    signature = endOfLeadingTags(reader);
    std::array<std::uint8_t, 6> start;
    if (reader.Read(start, signature) != std::ssize(start) || !beginsWith(start, "MAC "))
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
    iRawDataEnd = startOfTrailingTags(reader);
    if (layout.end > 0)
        iRawDataEnd = std::min(iRawDataEnd, signature + layout.end);
    if (const auto result = parseSeekTable(signature + layout.seekTable, stream.totalFrames);
        result != RaKErrNone)
        return result;
    sampleRate = stream.sampleRate;
    samplesPerFrame = stream.blocksPerFrame;
    const auto fullFrames = static_cast<std::uint64_t>(stream.totalFrames - 1);
    if (settle(fullFrames * stream.blocksPerFrame + stream.finalFrameBlocks) != RaKErrNone)
        return RaKErrBadContainer;
    info.streams.push_back({.iSampleRate = static_cast<int>(sampleRate),
                            .iChannels = stream.channels,
                            .iBitRate = bitsPerSecond(),
                            .iFourCC = RaFormatId::Ape,
                            .iDecoderConfig = config});
    return RaKErrNone;
}

CRaAPEParser::Layout CRaAPEParser::parseHeader(ApeStreamInfo &stream) {
    const auto number = [&](std::int64_t offset) -> std::int64_t {
        return reader.ReadUint32L(signature + offset);
    };
    const auto header = number(8);
    const auto seekTable = header + number(12);
    const auto sound = seekTable + number(16) + number(20); // behind the header of the sound's first file
    const auto frameBytes = number(24) | number(28) << 32;
    stream.compressionLevel = reader.ReadUint16L(signature + header);
    stream.blocksPerFrame = reader.ReadUint32L(signature + header + 4);
    stream.finalFrameBlocks = reader.ReadUint32L(signature + header + 8);
    stream.totalFrames = reader.ReadUint32L(signature + header + 12);
    stream.bitsPerSample = reader.ReadUint16L(signature + header + 16);
    stream.channels = reader.ReadUint16L(signature + header + 18);
    stream.sampleRate = reader.ReadUint32L(signature + header + 20);
    return {seekTable, frameBytes > 0 && frameBytes < reader.Size() ? sound + frameBytes : 0};
}

CRaAPEParser::Layout CRaAPEParser::parseOldHeader(ApeStreamInfo &stream) {
    enum Flags { Has8Bits = 1, HasPeakLevel = 4, Has24Bits = 8, HasSeekTableSize = 16 };
    const auto flags = reader.ReadUint16L(signature + 8);
    stream.compressionLevel = reader.ReadUint16L(signature + 6);
    stream.channels = reader.ReadUint16L(signature + 10);
    stream.sampleRate = reader.ReadUint32L(signature + 12);
    stream.totalFrames = reader.ReadUint32L(signature + 24);
    stream.finalFrameBlocks = reader.ReadUint32L(signature + 28);
    stream.bitsPerSample = flags & Has8Bits ? 8 : flags & Has24Bits ? 24 : 16;
    stream.blocksPerFrame = 294912;
    const std::int64_t headerBytes = 32 + (flags & HasPeakLevel ? 4 : 0) + (flags & HasSeekTableSize ? 4 : 0);
    return {headerBytes + reader.ReadUint32L(signature + 16)};
}

// Frames are read in words of four bytes, counted from the first frame. One that begins within a word shares
// it with the frame before.
RaResult CRaAPEParser::parseSeekTable(std::int64_t position, std::size_t frameCount) {
    constexpr std::size_t EntryBytes = 4;
    constexpr std::int64_t WordBytes = 4;
    if (static_cast<std::int64_t>(frameCount * EntryBytes) > reader.Size() - position)
        return RaKErrNoData;
    std::vector<std::uint8_t> table(frameCount * EntryBytes);
    if (reader.Read(table, position) != std::ssize(table))
        return RaKErrNoData;
    const auto offset = [&](std::size_t frame) -> std::int64_t {
        return littleEndian32(&table[frame * EntryBytes]);
    };
    iRawDataBegin = signature + offset(0);
    for (std::size_t frame = 0; frame < frameCount; ++frame) {
        const auto begin = signature + offset(frame);
        const auto end = frame + 1 < frameCount ? signature + offset(frame + 1) : iRawDataEnd;
        if (begin < iRawDataBegin || end <= begin || begin >= iRawDataEnd)
            break;
        const auto shared = (begin - iRawDataBegin) % WordBytes;
        const auto wholeWords = iRawDataBegin + (end - iRawDataBegin + WordBytes - 1) / WordBytes * WordBytes;
        frames.push_back({begin - shared,
                          static_cast<std::uint32_t>(std::min(wholeWords, reader.Size()) - (begin - shared)),
                          static_cast<std::uint32_t>(WordBytes - 1 - shared)});
    }
    return frames.empty() ? RaKErrOverflow : RaKErrNone;
}
