/*
 * Finds the first sound track in the movie box of an MP4 file and lists where its frames lie.
 * readMovie loads that box, and Parse goes through its tracks until one has a sound handler. In
 * parseTrack the order matters: the description sets the sample rate, by which statedSamples
 * converts the length, and the frames are collected before settle is called.
 */
#include "engine/parsers/CRaMP4Parser.h"

#include "engine/parsers/AacConfig.h"
#include "engine/parsers/Bytes.h"
#include "engine/parsers/DecoderConfigs.h"
#include "engine/parsers/Mp4SampleTable.h"

#include <array>

using namespace engine;

namespace {

// The version byte and three bytes of flags at the start of a full box.
constexpr std::size_t VersionBytes = 4;

} // namespace

RaResult CRaMP4Parser::Parse(RaMediaInfo &info) {
    std::vector<std::uint8_t> movie;
    if (const auto result = readMovie(movie); result != RaKErrNone)
        return result;
    Bytes boxes = movie;
    while (const auto track = takeMp4Box(boxes)) {
        const auto media = track->is("trak") ? findMp4Box(track->content, "mdia") : Bytes();
        // The handler type comes after the version and four more bytes. A box that isn't a track
        // has no media and is passed over here as well.
        if (!beginsWith(skipBytes(findMp4Box(media, "hdlr"), VersionBytes + 4), "soun"))
            continue;
        RaAudioInfo stream;
        const auto result = parseTrack(media, stream);
        if (result == RaKErrNone)
            info.streams.push_back(std::move(stream));
        // The first sound track decides: if it can't be parsed, later ones aren't tried.
        return result;
    }
    return RaKErrNoAudioTrack;
}

// Goes from box to box at the top level of the file and jumps over their contents, so sound stored
// ahead of the movie box isn't read.
RaResult CRaMP4Parser::readMovie(std::vector<std::uint8_t> &movie) {
    constexpr std::int64_t MostBytes = 64 * 1024 * 1024;
    std::array<std::uint8_t, 16> header{};
    for (std::int64_t position = 0;;) {
        const auto bytesRead = reader_.Read(header, position);
        // Too few bytes for a header mean that the file ended without a movie box. A read error
        // before the end is handed on as it is.
        if (bytesRead < 8) {
            return bytesRead < 0 && position < reader_.Size() ? static_cast<RaResult>(bytesRead)
                                                              : RaKErrNoAudioTrack;
        }
        std::uint64_t size = bigEndian32(header.data());
        std::int64_t headerBytes = 8;
        // A size of 1 says that the real one follows in 64 bits, which makes the header 16 bytes
        // long.
        if (size == 1 && bytesRead == std::ssize(header)) {
            size = bigEndian64(&header[8]);
            headerBytes = 16;
        }
        // The size includes the header. With a size of 0 the position would stand still and the
        // loop wouldn't end.
        if (size < static_cast<std::uint64_t>(headerBytes))
            return RaKErrArgument;
        // Compared while unsigned: a size above INT64_MAX would turn negative in the sum below.
        if (size > static_cast<std::uint64_t>(reader_.Size() - position))
            return RaKErrOverflow;
        const auto end = position + static_cast<std::int64_t>(size);
        if (beginsWith(std::span(header).subspan(4), "moov")) {
            position += headerBytes;
            // Limits the memory that a stated size can claim.
            if (end - position > MostBytes)
                return RaKErrBadContainer;
            movie.resize(static_cast<std::size_t>(end - position));
            return reader_.Read(movie, position) == end - position ? RaKErrNone : RaKErrNoData;
        }
        position = end;
    }
}

RaResult CRaMP4Parser::parseTrack(Bytes media, RaAudioInfo &stream) {
    const auto boxes = findMp4Box(findMp4Box(media, "minf"), "stbl");
    if (const auto result = parseDescription(findMp4Box(boxes, "stsd"), stream); result != RaKErrNone)
        return result;
    Mp4SampleTable(boxes).forEachFrame(reader_.Size(), [&](std::int64_t position, std::uint32_t size) {
        frames_.push_back({position, size});
    });
    if (const auto settled = settle(statedSamples(findMp4Box(media, "mdhd"))); settled != RaKErrNone)
        return settled;
    stream.iBitRate = bitsPerSecond();
    return RaKErrNone;
}

RaResult CRaMP4Parser::parseDescription(Bytes box, RaAudioInfo &stream) {
    // Skips the version and the number of entries; the first entry describes the track.
    auto entries = skipBytes(box, VersionBytes + 4);
    const auto entry = takeMp4Box(entries);
    if (!entry)
        return RaKErrBadContainer;
    const auto boxes = boxesOfMp4Sound(entry->content);
    const auto result = entry->is("mp4a")   ? parseAac(boxes, stream)
                        : entry->is("alac") ? parseAlac(boxes, stream)
                                            : RaKErrBadSampleTable;
    sampleRate_ = stream.iSampleRate;
    return result;
}

RaResult CRaMP4Parser::parseAac(Bytes boxes, RaAudioInfo &stream) {
    const auto config = std::make_shared<RaCookieConfig>();
    const auto cookie = findAacConfig(skipBytes(findMp4Box(boxes, "esds"), VersionBytes));
    // A copy, because the config goes out with the stream and outlives the movie buffer.
    config->cookie.assign(cookie.begin(), cookie.end());
    if (!describeAac(cookie, stream))
        return RaKErrBadContainer;
    stream.iFourCC = RaFormatId::Aac;
    stream.iDecoderConfig = config;
    samplesPerFrame_ = 1024;
    warmUpFrames_ = AacWarmUpFrames;
    return RaKErrNone;
}

RaResult CRaMP4Parser::parseAlac(Bytes boxes, RaAudioInfo &stream) {
    constexpr std::size_t CookieBytes = 24;
    const auto cookie = skipBytes(findMp4Box(boxes, "alac"), VersionBytes);
    // The fields read below end at byte 24: the frame length at 0, the channels at 9 and the rate
    // at 20.
    if (cookie.size() < CookieBytes)
        return RaKErrBadContainer;
    const auto config = std::make_shared<RaCookieConfig>();
    config->cookie.assign(cookie.begin(), cookie.end());
    stream.iFourCC = RaFormatId::Alac;
    stream.iDecoderConfig = config;
    stream.iChannels = cookie[9];
    // The mask keeps the rate from turning negative as an int.
    stream.iSampleRate = static_cast<int>(bigEndian32(&cookie[20]) & INT32_MAX);
    samplesPerFrame_ = bigEndian32(cookie.data());
    return RaKErrNone;
}

// The media header knows how much of the last frame counts.
std::uint64_t CRaMP4Parser::statedSamples(Bytes mediaHeader) const {
    // Version 1 has 64-bit times, which moves the time scale from 12 to 20 and the length from 16
    // to 24.
    const bool wide = !mediaHeader.empty() && mediaHeader[0] == 1;
    if (mediaHeader.size() < (wide ? 32u : 20u))
        return 0;
    const std::uint64_t timeScale = bigEndian32(&mediaHeader[wide ? 20 : 12]);
    const std::uint64_t length = wide ? bigEndian64(&mediaHeader[24]) : bigEndian32(&mediaHeader[16]);
    // At least 1, as the check for overflow divides by it.
    const auto rate = static_cast<std::uint64_t>(std::max<std::int64_t>(sampleRate_, 1));
    // A length of 6000 at 600 units a second is ten seconds, or 441000 samples at 44100. 0 stands
    // for a length that can't be told.
    return timeScale == 0 || length > UINT64_MAX / rate ? 0 : length * rate / timeScale;
}
