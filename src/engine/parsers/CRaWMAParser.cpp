/*
 * Builds a table of ASF packets, each of them one frame, with times summed up from the durations
 * in their headers. Parse reads the file header and indexes until the first packet turns up. The
 * rest follows either in the background, through StartFrameIndexBuilding and ReadComplete, or at
 * once when GetFrameInfo or Seek needs more. Both ways pass through IndexChunk, which alone moves
 * indexedUpTo_ and indexedTime_ forward and sets done_.
 */
#include "engine/parsers/CRaWMAParser.h"

#include "decoders/wma/AsfPacket.h"
#include "decoders/wma/WmaConfig.h"
#include "engine/parsers/Bytes.h"
#include "engine/parsers/DecoderConfigs.h"

using namespace engine;
using namespace std::literals;

namespace {

constexpr std::size_t ChunkBytes = 128 * 1024;
// A frame sounds right only together with the one before; this is longer than any.
constexpr MediaTime WarmUp = 200ms;

RaFormatId formatOf(const AsfAudioStreamRecord &stream) {
    constexpr int MostOfLowBitRates = 30720;
    if (stream.formatTag == WmaFormatTag::Pro)
        return RaFormatId::WmaPro;
    return stream.bitRate <= MostOfLowBitRates || stream.isVariableBitRate ? RaFormatId::WmaFloat
                                                                           : RaFormatId::Wma;
}

// Blocks of several sizes, and no payload's header from which to learn the present one.
bool decodesOnlyFromItsBeginning(const AsfAudioStreamRecord &stream) {
    const auto config = WmaConfig::of(stream);
    return config && config->variableBlocks && !config->reservoirMode;
}

} // namespace

CRaWMAParser::CRaWMAParser(IRaDataReader &dataReader, IRaMediaParserObserver &parserObserver)
    : CRaMediaParser(dataReader), observer_(parserObserver), chunk_(ChunkBytes) {
    reader_.SetObserver(this);
}

CRaWMAParser::~CRaWMAParser() {
    // A pending read would still write to chunk_ and call this object, so it is cancelled before
    // either goes away.
    reader_.Cancel();
    reader_.SetObserver(nullptr);
}

RaResult CRaWMAParser::Parse(RaMediaInfo &info) {
    if (const auto result = header_.read(reader_); result != RaKErrNone)
        return result;
    const auto &stream = header_.stream;
    if (stream.channels < 1 || stream.sampleRate < 1 || stream.sampleRate > MostSampleRate)
        return RaKErrNotSupported;
    indexedUpTo_ = dataBegin_ = header_.dataBegin;
    dataEnd_ = header_.dataEnd;
    // A chunk may hold no packet at all, so reading goes on until one is found or the data ends.
    while (!done_ && packets_.empty())
        IndexChunk(ReadData(nextChunk(), indexedUpTo_));
    if (packets_.empty())
        return RaKErrNoFrameAtEnd;
    const auto config = std::make_shared<RaAsfConfig>();
    config->stream = stream;
    info.streams.push_back({.iSampleRate = stream.sampleRate,
                            .iChannels = stream.channels,
                            .iBitRate = static_cast<int>(std::min<std::int64_t>(stream.bitRate, INT32_MAX)),
                            .iFourCC = formatOf(stream),
                            .iDecoderConfig = config});
    return RaKErrNone;
}

MediaTime CRaWMAParser::MediaDuration() const {
    // The header's duration wins if there is one. Otherwise the sum of the packets is used, but
    // only when complete; until then the answer is 0.
    return header_.duration == 0s && done_ ? indexedTime_ : header_.duration;
}

RaResult CRaWMAParser::GetFrameInfo(std::int64_t frame, RaFrameInfo &info) {
    info = {};
    // Only its successor, or the end of the data, tells that a packet isn't the last one.
    while (!done_ && frame + 1 >= std::ssize(packets_))
        IndexChunk(ReadData(nextChunk(), indexedUpTo_));
    if (frame < 0 || frame >= std::ssize(packets_))
        return frame < 0 ? RaKErrArgument : RaKErrEof;
    info = packets_[static_cast<std::size_t>(frame)];
    return frame + 1 == std::ssize(packets_) ? RaKErrEof : RaKErrNone;
}

RaResult CRaWMAParser::Seek(MediaTime time, std::int64_t &frame) {
    // Goes on while the time equals the indexed end, because the packet that begins there is the
    // one wanted.
    while (!done_ && indexedTime_ <= time)
        IndexChunk(ReadData(nextChunk(), indexedUpTo_));
    // The last packet that starts at least 200 ms before the time. With starts at 0, 300, 600 and
    // 900 ms, a seek to 1000 looks for 800 and gives packet 2. Earlier than 200 ms there is none,
    // and the maximum below makes it 0.
    const auto later = std::ranges::upper_bound(packets_, time - WarmUp, {}, &RaFrameInfo::start);
    frame = decodesOnlyFromItsBeginning(header_.stream)
                ? 0
                : std::max<std::int64_t>(later - packets_.begin() - 1, 0);
    const bool isBeyond = time >= indexedTime_ || (header_.duration > 0s && time >= header_.duration);
    // A seek to the beginning succeeds even if the packets have no duration.
    return time > 0s && isBeyond ? RaKErrEof : RaKErrNone;
}

void CRaWMAParser::StartFrameIndexBuilding() {
    if (done_)
        return;
    // ReadComplete compares this with indexedUpTo_ and drops the bytes if the index has moved on.
    requestedFrom_ = indexedUpTo_;
    reader_.ReadAsync(nextChunk(), indexedUpTo_);
}

void CRaWMAParser::ReadComplete(std::int64_t result, std::span<std::uint8_t>) {
    // Somebody may have been in a hurry meanwhile.
    if (!done_ && requestedFrom_ == indexedUpTo_)
        IndexChunk(result);
    // Reading continues chunk by chunk until done_; the observer hears of it from here even if a
    // seek indexed the last packets.
    if (done_)
        observer_.FrameIndexDone();
    else
        StartFrameIndexBuilding();
}

std::span<std::uint8_t> CRaWMAParser::nextChunk() {
    // Near the end the span is shorter than ChunkBytes, which is how IndexChunk recognises the
    // last chunk. The difference mustn't become negative, as the cast would make it huge;
    // IndexChunk therefore refuses packets that reach beyond dataEnd_.
    return std::span(chunk_).first(std::min(ChunkBytes, static_cast<std::size_t>(dataEnd_ - indexedUpTo_)));
}

// The chunk begins at indexedUpTo_. What is no packet is passed over byte by byte.
void CRaWMAParser::IndexChunk(std::int64_t bytesRead) {
    const auto bytes =
        std::span(chunk_).first(static_cast<std::size_t>(std::max<std::int64_t>(bytesRead, 0)));
    // A failed read counts as no bytes and ends the index as well.
    done_ = bytes.size() < ChunkBytes;
    std::size_t at = 0;
    // Unless this is the last chunk, a header needs MostBytes ahead of it to be surely complete.
    // What is left over is read again at the front of the next chunk.
    while (at + (done_ ? 0 : AsfPacketHeader::MostBytes) < bytes.size()) {
        const RaFrameInfo packet{.position = indexedUpTo_ + static_cast<std::int64_t>(at),
                                 .start = indexedTime_};
        AsfPacketHeader header;
        // The suffix sv keeps the two zero bytes in the comparison; a plain C string would end
        // before them.
        if (!beginsWith(bytes.subspan(at), "\x82\0\0"sv) ||
            asfParsePacketHeader(bytes.subspan(at), header_.stream.packetSize, header) != 0 ||
            std::cmp_greater(header.length, dataEnd_ - packet.position)) {
            ++at;
            continue;
        }
        packets_.push_back(packet);
        packets_.back().size = static_cast<std::int64_t>(header.length);
        // The end of a packet is the start of the next, so the starts are in ascending order, as
        // the search in Seek requires.
        packets_.back().end = indexedTime_ += std::chrono::milliseconds(header.duration);
        // Only the header has to be in the chunk. This may lead beyond its end, and the next read
        // then begins behind the packet.
        at += header.length;
    }
    indexedUpTo_ += static_cast<std::int64_t>(at);
}
