/*
 * Finds the frames of a native FLAC stream by searching for their headers and checking them
 * against their neighbours. Parse has to succeed before the other calls, as it sets the stream's
 * format, the bounds of the sound and the greatest frame length that limits the searches. Seek and
 * GetFrameInfo turn a time or a number into a sample, and frameWith narrows down its place by the
 * seek table and by halving. moveTo then keeps the frame together with its successor, so that
 * reading in order takes one short search per step.
 */
#include "engine/parsers/CRaFLACParser.h"

#include "engine/parsers/Bytes.h"
#include "engine/parsers/DecoderConfigs.h"
#include "engine/parsers/Tags.h"

#include <array>
#include <cstring>

using namespace engine;

namespace {
// The bytes read at once in a search. frameWith also stops halving when no more than two such
// windows are left.
constexpr std::size_t WindowBytes = 32768;
// 4 fixed bytes, up to 7 for the coded number, up to 2 each for block size and sample rate, and a
// CRC byte.
constexpr std::size_t MostHeaderBytes = 16;
} // namespace

RaResult CRaFLACParser::Parse(RaMediaInfo &info) {
    const auto signature = endOfLeadingTags(reader_);
    std::array<std::uint8_t, 4> mark;
    if (reader_.Read(mark, signature) != std::ssize(mark) || !beginsWith(mark, "fLaC"))
        return RaKErrNotSupported;
    if (const auto result = parseMetadata(signature + std::ssize(mark)); result != RaKErrNone)
        return result;
    // Has to be known before the first search: findHeader tells by it whether a window is the
    // last.
    dataEnd_ = startOfTrailingTags(reader_);
    // Blocks of 4096 in 16-bit stereo give 4096 * 2 * 17 / 8 + 1024 = 18432 bytes. The extra bit
    // per sample leaves room for a side channel, which is one bit wider.
    mostFrameBytes_ = // the samples as they are, and a bit for headers
        static_cast<std::int64_t>(stream_.maxBlockSize) * stream_.channels * (stream_.bitsPerSample + 1) / 8 +
        1024;

    // An undamaged stream has a header for sample 0 within one frame's length.
    auto first = findHeader(dataBegin_, dataBegin_ + mostFrameBytes_, 0);
    if (!first) // the beginning is lost
        first = findFrame(dataBegin_, dataEnd_);
    if (!first)
        return RaKErrNoFrame;
    // Number 0 is this frame from now on, even if its first sample isn't 0.
    dataBegin_ = first->position;
    moveTo(0, *first);
    // A streaming encoder can't know it, and damage makes hours of minutes: music takes more than a bit for
    // each sample.
    if (totalSamples_ == 0 || totalSamples_ / 8 > dataEnd_ - dataBegin_) {
        // 8,000,000 stated samples pass if there are at least 1,000,000 bytes of sound. A false
        // total must be cleared before the search, because frameAfter would stop at it.
        totalSamples_ = 0;
        // No sample lies beyond INT64_MAX, so this walks to the last frame. That one has no
        // follower to confirm it and is reached as the successor of the frame before.
        const auto last = frameWith(INT64_MAX);
        totalSamples_ = last ? last->nextSample() : 0;
    }
    const auto config = std::make_shared<RaFlacConfig>();
    config->stream = stream_;
    const double seconds = std::chrono::duration<double>(MediaDuration()).count();
    const double bits = static_cast<double>(dataEnd_ - dataBegin_) * 8;
    // At most two channels are announced, while config->stream keeps the real number.
    info.streams.push_back(
        {.iSampleRate = stream_.sampleRate,
         .iChannels = std::min(stream_.channels, 2),
         .iBitRate = seconds > 0 ? static_cast<int>(std::min<double>(bits / seconds, INT32_MAX)) : 0,
         .iFourCC = RaFormatId::Flac,
         .iDecoderConfig = config});
    return RaKErrNone;
}

// Walks the chain of blocks behind the mark and leaves dataBegin_ at the byte after the last one.
// Blocks of other types are jumped over unread.
RaResult CRaFLACParser::parseMetadata(std::int64_t position) {
    enum BlockType { StreamInfo = 0, SeekTable = 3 };
    // Room for 5000 points of 18 bytes. A larger table is skipped, and frameWith then halves the
    // whole range.
    constexpr std::int64_t MostSeekTableBytes = 90017;
    std::array<std::uint8_t, 4> header;
    for (bool last = false; !last;) {
        if (reader_.Read(header, position) != std::ssize(header))
            return RaKErrOverflow;
        // The top bit marks the last block, the other seven give the type and three more bytes the
        // size: 84 00 00 28 is a last block of type 4 with 40 bytes.
        last = (header[0] & 0x80) != 0;
        const int type = header[0] & 0x7f;
        const std::int64_t size = bigEndian32(header.data()) & 0xffffff;
        position += std::ssize(header);
        if (type == StreamInfo || (type == SeekTable && size <= MostSeekTableBytes)) {
            std::vector<std::uint8_t> block(static_cast<std::size_t>(size));
            if (reader_.Read(block, position) == size)
                type == StreamInfo ? parseStreamInfo(block) : parseSeekTable(block);
        }
        position += size;
    }
    dataBegin_ = position;
    const bool canBeDecoded = stream_.channels <= FlacFrameDecoder::MostChannels &&
                              stream_.bitsPerSample <= FlacFrameDecoder::FullScaleBits;
    // Seek divides by maxBlockSize, so a zero has to be refused here.
    return stream_.sampleRate > 0 && stream_.maxBlockSize > 0 && canBeDecoded ? RaKErrNone
                                                                              : RaKErrNotSupported;
}

// A block that is too short leaves stream_ as it was.
void CRaFLACParser::parseStreamInfo(const std::vector<std::uint8_t> &block) {
    if (block.size() < 18)
        return;
    // 20 bits of sample rate, 3 of channels, 5 of width and 36 of length.
    const auto packed = bigEndian64(&block[10]);
    stream_.minBlockSize = bigEndian16(&block[0]);
    stream_.maxBlockSize = bigEndian16(&block[2]);
    // Both sizes have three bytes. The first is read with one byte too many behind it, which the
    // shift drops, the second with one too many before it, which the mask drops.
    stream_.minFrameSize = static_cast<int>(bigEndian32(&block[4]) >> 8);
    stream_.maxFrameSize = static_cast<int>(bigEndian32(&block[6]) & 0xffffff);
    // Channels and width are stored less one: 16-bit stereo reads as 1 and 15.
    stream_.sampleRate = static_cast<int>(packed >> 44);
    stream_.channels = static_cast<int>(packed >> 41 & 7) + 1;
    stream_.bitsPerSample = static_cast<int>(packed >> 36 & 31) + 1;
    // statedSamples_ keeps the header's word, while Parse may replace totalSamples_ by what it
    // finds.
    totalSamples_ = statedSamples_ = static_cast<std::int64_t>(packed & 0xfffffffff);
}

void CRaFLACParser::parseSeekTable(const std::vector<std::uint8_t> &block) {
    constexpr std::size_t PointBytes = 18;
    for (std::size_t at = 0; at + PointBytes <= block.size(); at += PointBytes) {
        const auto sample = static_cast<std::int64_t>(bigEndian64(&block[at]));
        const auto offset = static_cast<std::int64_t>(bigEndian64(&block[at + 8]));
        // Placeholders have a sample number of all ones, which is -1 when signed.
        const bool isPlaceholder = sample < 0;
        // frameWith stops at the first point beyond its sample, so the points must rise strictly.
        // Duplicates and steps back are dropped.
        const bool inOrder = seekPoints_.empty() || sample > seekPoints_.back().sample;
        if (!isPlaceholder && inOrder && offset >= 0 && offset < reader_.Size())
            seekPoints_.push_back({sample, offset});
    }
}

MediaTime CRaFLACParser::MediaDuration() const {
    return samplesToTime(totalSamples_, stream_.sampleRate);
}

MediaTime CRaFLACParser::StatedDuration() const {
    return samplesToTime(statedSamples_, stream_.sampleRate);
}

// The frame after the current one is at hand, another needs a search. The last frame is described
// in full and still returns RaKErrEof; if no frame was found, info stays empty.
RaResult CRaFLACParser::GetFrameInfo(std::int64_t number, RaFrameInfo &info) {
    info = {};
    if (number < 0)
        return RaKErrArgument;
    if (number == currentNumber_ + 1) {
        if (!following_)
            return RaKErrEof;
        moveTo(number, *following_);
    } else if (number != currentNumber_) {
        // With blocks of 4096, number 10 is looked for at sample 40960, on the same grid by which
        // Seek numbers frames.
        const auto frame = frameWith(number * stream_.maxBlockSize);
        if (!frame)
            return RaKErrEof;
        moveTo(number, *frame);
    }
    info.position = current_.position;
    // Reaches up to the next good frame, so damaged bytes in between belong to this one.
    info.size = (following_ ? following_->position : dataEnd_) - current_.position;
    info.start = samplesToTime(current_.firstSample, stream_.sampleRate);
    info.end = samplesToTime(current_.nextSample(), stream_.sampleRate);
    return following_ ? RaKErrNone : RaKErrEof;
}

RaResult CRaFLACParser::Seek(MediaTime time, std::int64_t &number) {
    const auto sample = timeToSamples(std::max(time, MediaTime::zero()), stream_.sampleRate);
    if (sample >= totalSamples_)
        return RaKErrEof;
    const auto frame = frameWith(sample);
    if (!frame)
        return RaKErrNotFound;
    // At blocks of 4096, sample 100000 lies in the frame that begins at 98304, which is number 24.
    number = frame->firstSample / stream_.maxBlockSize;
    moveTo(number, *frame);
    return RaKErrNone;
}

void CRaFLACParser::moveTo(std::int64_t number, const Frame &frame) {
    currentNumber_ = number;
    current_ = frame;
    following_ = frameAfter(frame);
}

std::optional<CRaFLACParser::Frame> CRaFLACParser::findHeader(std::int64_t position, std::int64_t end,
                                                              std::optional<std::int64_t> firstSample) {
    while (position < end) {
        window_.resize(WindowBytes);
        const auto bytesRead = ReadData(window_, position);
        if (bytesRead <= 0)
            return {};
        const auto bytes = std::span(window_).first(static_cast<std::size_t>(bytesRead));
        // A header that the window cuts is looked at again at the start of the next one.
        const auto isLast = position + bytesRead >= dataEnd_;
        // A full window of 32768 bytes yields 32752 places to look at. At least one byte is usable
        // even after a tiny read, so the position moves on.
        const auto usable =
            isLast ? bytes.size() : bytes.size() - std::min(bytes.size() - 1, MostHeaderBytes);
        for (std::size_t at = 0; at < usable; ++at) {
            const auto *const sync =
                static_cast<const std::uint8_t *>(std::memchr(&bytes[at], 0xff, usable - at));
            if (!sync)
                break;
            at = static_cast<std::size_t>(sync - bytes.data());
            // Reads up to the end of the window, not of the usable part, so a header that begins
            // just before the cut is still whole.
            decoders::BitReader bits(sync, bytes.size() - at);
            FlacFrameHeader header;
            if (position + static_cast<std::int64_t>(at) >= end)
                return {};
            if (flacReadFrameHeader(bits, stream_, header) == 0 && bits.overrun() == 0 &&
                (!firstSample || header.firstSample == *firstSample))
                return Frame{position + static_cast<std::int64_t>(at), header.firstSample, header.blockSize};
        }
        position += static_cast<std::int64_t>(usable);
    }
    return {};
}

// Sound can look like a header by chance. A find counts if a header for exactly its next sample
// follows within one frame's length, or if it ends at the known total.
std::optional<CRaFLACParser::Frame> CRaFLACParser::findFrame(std::int64_t position, std::int64_t end) {
    constexpr int MostFalseHeaders = 100; // bounds the work on a crafted file
    for (int tries = 0; tries < MostFalseHeaders; ++tries) {
        const auto frame = findHeader(position, end, {});
        if (!frame)
            return {};
        const auto next = frame->position + 1;
        const bool isLast = frame->nextSample() == totalSamples_;
        if (isLast || findHeader(next, next + mostFrameBytes_, frame->nextSample()))
            return frame;
        position = next;
    }
    return {};
}

// Where sound is damaged it goes on with the next good frame.
std::optional<CRaFLACParser::Frame> CRaFLACParser::frameAfter(const Frame &frame) {
    if (totalSamples_ > 0 && frame.nextSample() >= totalSamples_)
        return {};
    // At least one byte on, or the search would find the same frame again. A minimum of 0 means
    // that the encoder didn't know it.
    const auto next = frame.position + std::max(stream_.minFrameSize, 1);
    const auto successor = findHeader(next, next + mostFrameBytes_, frame.nextSample());
    return successor ? successor : findFrame(next, dataEnd_);
}

// The frame that plays this sample, or the last one before it.
std::optional<CRaFLACParser::Frame> CRaFLACParser::frameWith(std::int64_t sample) {
    // The seek table gives the bounds: the last point at or before the sample, and the first one
    // behind it.
    auto low = dataBegin_;
    auto high = dataEnd_;
    for (const auto &point : seekPoints_) {
        const auto position = dataBegin_ + point.offset;
        if (point.sample <= sample) {
            low = position;
        } else {
            high = std::min(high, position);
            break;
        }
    }
    auto best = findFrame(low, dataEnd_);
    if (!best || best->firstSample > sample) { // the table is wrong
        best = findFrame(dataBegin_, dataEnd_);
        high = dataEnd_;
    }
    // best stays at or before the sample, or is the first frame of all, and high comes down when
    // the upper half begins too late or has no frame. From 8 MiB it takes about seven rounds to 64
    // KiB; the rest is walked frame by frame.
    while (best && high - best->position > 2 * static_cast<std::int64_t>(WindowBytes)) {
        const auto middle = best->position + (high - best->position) / 2;
        const auto frame = findFrame(middle, high);
        if (frame && frame->firstSample <= sample)
            best = frame;
        else
            high = middle;
    }
    for (auto next = best; next && next->firstSample <= sample; next = frameAfter(*next))
        best = next;
    return best;
}
