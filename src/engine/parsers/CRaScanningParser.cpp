#include "engine/parsers/CRaScanningParser.h"

#include "engine/parsers/AdtsHeader.h"
#include "engine/parsers/MpegHeader.h"
#include "engine/parsers/Tags.h"

#include <cmath>

using namespace engine;

namespace {
constexpr std::size_t ChunkBytes = 128 * 1024;
constexpr std::size_t NetworkChunkBytes = 16 * 1024; // two of the longest frames
constexpr std::int64_t nMaxFirstFrmOffset = 0x50000;
} // namespace

template <class Header>
CRaScanningParser<Header>::CRaScanningParser(IRaDataReader &dataReader,
                                             IRaMediaParserObserver &parserObserver)
    : CRaMediaParser(dataReader),
      observer(parserObserver),
      fromNetwork(dataReader.ReaderId() == RaReaderId::Http),
      chunk(fromNetwork ? NetworkChunkBytes : ChunkBytes) {
    reader.SetObserver(this);
}

template <class Header>
CRaScanningParser<Header>::~CRaScanningParser() {
    reader.Cancel();
    reader.SetObserver(nullptr);
}

// Where the last frame ended the next header is believed; anywhere else only if another one follows it.
template <class Header>
auto CRaScanningParser<Header>::findFrame(std::span<const std::uint8_t> bytes, std::size_t from,
                                          bool frameEndedThere, bool atEnd) const -> Found {
    std::size_t at = from;
    for (; at + Header::Bytes <= bytes.size(); ++at) {
        if (bytes[at] != 0xff)
            continue;
        const auto header = Header::decode(bytes.subspan(at));
        if (!header || (first.frameLength > 0 && !header->sameStream(first)))
            continue;
        const auto length = static_cast<std::size_t>(header->frameLength);
        const auto next = at + length;
        if (next > bytes.size()) {
            if (atEnd)
                continue; // cut short
            return {at, 0};
        }
        if (frameEndedThere && at == from)
            return {at, length};
        if (next + Header::Bytes > bytes.size())
            return {at, atEnd ? length : 0};
        const auto following = Header::decode(bytes.subspan(next));
        if (following && following->sameStream(*header))
            return {at, length};
    }
    return {at, 0};
}

template <class Header>
RaResult CRaScanningParser<Header>::findFirstFrame() {
    iRawDataBegin = endOfLeadingTags(reader);
    iRawDataEnd = fromNetwork ? reader.Size() : startOfTrailingTags(reader);
    const auto limit = iRawDataBegin + nMaxFirstFrmOffset;
    while (iRawDataBegin < limit) {
        const auto bytesRead = ReadData(chunk, iRawDataBegin);
        if (bytesRead < 0)
            return bytesRead == static_cast<std::int64_t>(RaKErrBuffering) ? RaKErrBuffering : RaKErrNoFrame;
        const auto bytes = std::span(chunk).first(static_cast<std::size_t>(bytesRead));
        const bool atEnd = bytes.size() < chunk.size();
        const auto found = findFrame(bytes, 0, false, atEnd);
        iRawDataBegin += static_cast<std::int64_t>(found.offset);
        if (found.length > 0) {
            first = *Header::decode(bytes.subspan(found.offset));
            learntUpTo = iRawDataBegin;
            inStep = true;
            current = {-1, iRawDataBegin, 0};
            learnFrom(ReadData(chunk, learntUpTo)); // for a first estimate; small files are through with this
            return RaKErrNone;
        }
        if (atEnd)
            return RaKErrNoFrameAtEnd;
    }
    return RaKErrNoFirstFrame;
}

template <class Header>
MediaTime CRaScanningParser<Header>::timeOf(std::int64_t number) const {
    return samplesToTime(number * first.samplesPerFrame(), first.sampleRate);
}

template <class Header>
MediaTime CRaScanningParser<Header>::MediaDuration() const {
    return timeOf(done ? std::ssize(frames) : estimatedFrames());
}

template <class Header>
std::int64_t CRaScanningParser<Header>::estimatedFrames() const {
    return std::llround(static_cast<double>(iRawDataEnd - iRawDataBegin) / bytesPerFrame());
}

template <class Header>
double CRaScanningParser<Header>::bytesPerFrame() const {
    return frames.size() < 2 ? first.frameLength
                             : static_cast<double>(frames.back().position - frames.front().position) /
                                   static_cast<double>(frames.size() - 1);
}

template <class Header>
std::int64_t CRaScanningParser<Header>::estimatedPosition(std::int64_t number) const {
    return iRawDataBegin + static_cast<std::int64_t>(static_cast<double>(number) * bytesPerFrame());
}

// Only the frame's successor, or the end of the data, tells that it isn't the last one.
template <class Header>
bool CRaScanningParser<Header>::isKnown(std::int64_t number) const {
    return number < std::ssize(frames) - (done ? 0 : 1);
}

template <class Header>
void CRaScanningParser<Header>::learnUntil(std::int64_t number) {
    while (!done && !isKnown(number))
        learnFrom(ReadData(chunk, learntUpTo));
}

// Notes the frames of the chunk, which begins at learntUpTo.
template <class Header>
void CRaScanningParser<Header>::learnFrom(std::int64_t bytesRead) {
    const auto bytes = std::span(chunk).first(static_cast<std::size_t>(std::max<std::int64_t>(bytesRead, 0)));
    if (bytes.empty() && fromNetwork)
        return; // not there yet
    const bool atEnd = bytes.size() < chunk.size();
    std::size_t at = 0;
    for (;;) {
        const auto found = findFrame(bytes, at, inStep, atEnd);
        if (found.length == 0) {
            inStep = inStep && found.offset == at;
            learntUpTo += static_cast<std::int64_t>(found.offset);
            done = atEnd;
            return;
        }
        frames.push_back({static_cast<std::uint64_t>(learntUpTo) + found.offset, found.length});
        at = found.offset + found.length;
        inStep = true;
    }
}

template <class Header>
void CRaScanningParser<Header>::StartFrameIndexBuilding() {
    if (!done && !fromNetwork)
        requestChunk();
}

template <class Header>
void CRaScanningParser<Header>::requestChunk() {
    requestedFrom = learntUpTo;
    const auto length = std::clamp<std::int64_t>(iRawDataEnd - learntUpTo, 0, std::ssize(chunk));
    reader.ReadAsync(std::span(chunk).first(static_cast<std::size_t>(length)), learntUpTo);
}

template <class Header>
void CRaScanningParser<Header>::ReadComplete(std::int64_t result, std::span<std::uint8_t>) {
    // Somebody may have been in a hurry meanwhile.
    if (!done && requestedFrom == learntUpTo)
        learnFrom(result);
    if (done)
        observer.FrameIndexDone();
    else
        requestChunk();
}

template <class Header>
RaResult CRaScanningParser<Header>::GetFrameInfo(std::int64_t number, RaFrameInfo &info) {
    info = {};
    if (number < 0)
        return RaKErrArgument;
    const bool nextToCurrent = number == current.number || number == current.number + 1;
    if (!isKnown(number) && !fromNetwork && !nextToCurrent)
        learnUntil(number);
    auto result = RaKErrNone;
    if (isKnown(number)) {
        const auto &frame = frames[static_cast<std::size_t>(number)];
        current = {number, static_cast<std::int64_t>(frame.position),
                   static_cast<std::int64_t>(frame.length)};
        result = done && number + 1 == std::ssize(frames) ? RaKErrEof : RaKErrNone;
    } else if (done) {
        return RaKErrEof;
    } else {
        result = walkTo(number);
        if (result != RaKErrNone && result != RaKErrEof)
            return result;
    }
    info.position = current.position;
    info.size = current.length;
    info.start = timeOf(number);
    info.end = timeOf(number + 1);
    return result;
}

template <class Header>
RaResult CRaScanningParser<Header>::Seek(MediaTime time, std::int64_t &number) {
    const auto wanted =
        timeToSamples(std::max(time, MediaTime::zero()), first.sampleRate) / first.samplesPerFrame();
    number = std::max<std::int64_t>(wanted - warmUpFrames(), 0);
    if (!isKnown(wanted) && !done && !jumpTo(number))
        learnUntil(wanted);
    const auto count = done ? std::ssize(frames) : estimatedFrames();
    return wanted < count || (!done && !fromNetwork) ? RaKErrNone : RaKErrEof;
}

// Where the frame must lie, by the lengths of the others. The answer is no if it doesn't lie there; of a
// network source nobody can tell yet.
template <class Header>
bool CRaScanningParser<Header>::jumpTo(std::int64_t number) {
    constexpr std::int64_t Padding = 2;
    const auto from = std::clamp(estimatedPosition(number) - Padding, iRawDataBegin, iRawDataEnd);
    if (fromNetwork) {
        current = {number - 1, from, 0};
        return true;
    }
    if (!isConstantRate())
        return false;
    const auto bytes = std::span(chunk).first(NetworkChunkBytes);
    const auto bytesRead = std::max<std::int64_t>(ReadData(bytes, from), 0);
    const auto found =
        findFrame(bytes.first(static_cast<std::size_t>(bytesRead)), 0, false, bytesRead < std::ssize(bytes));
    if (found.length == 0 || found.offset > 2 * Padding)
        return false;
    current = {number - 1, from + static_cast<std::int64_t>(found.offset), 0};
    return true;
}

// The frame after the current one, without the table.
template <class Header>
RaResult CRaScanningParser<Header>::walkTo(std::int64_t number) {
    if (number != current.number && number != current.number + 1)
        (void)jumpTo(number);
    while (number != current.number) {
        const auto bytes = std::span(chunk).first(NetworkChunkBytes);
        const auto from = current.position + current.length;
        const auto bytesRead = ReadData(bytes, from);
        const bool atEnd = from + bytesRead >= iRawDataEnd;
        if (bytesRead < 0 || (bytesRead < std::ssize(bytes) && !atEnd))
            return bytesRead < 0 ? static_cast<RaResult>(bytesRead) : RaKErrNoData;
        const auto found =
            findFrame(bytes.first(static_cast<std::size_t>(bytesRead)), 0, current.length > 0, atEnd);
        current.position = from + static_cast<std::int64_t>(found.offset);
        current.length = static_cast<std::int64_t>(found.length);
        if (found.length > 0)
            ++current.number;
        else if (atEnd)
            return RaKErrEof;
    }
    const auto next = current.position + current.length;
    return next + static_cast<std::int64_t>(Header::Bytes) > iRawDataEnd ? RaKErrEof : RaKErrNone;
}

template class CRaScanningParser<MpegHeader>;
template class CRaScanningParser<AdtsHeader>;
