/*
 * Finds the frames of a headerless stream by testing each 0xff byte for a header, and keeps their
 * places in a table. findFirstFrame has to succeed first, since it sets the bounds of the data and
 * the first part on which all times rest. After that, learnFrom extends the table chunk by chunk,
 * driven either by ReadComplete in the background or by learnUntil when a caller can't wait. Where
 * the table doesn't reach, jumpTo and walkTo move current_ through the source instead, and
 * GetFrameInfo answers from whichever of the two has the frame. Synchronous and asynchronous reads
 * share chunk_.
 */
#include "engine/parsers/CRaScanningParser.h"

#include "engine/parsers/AdtsHeader.h"
#include "engine/parsers/MpegHeader.h"
#include "engine/parsers/Tags.h"

#include <cmath>

using namespace engine;

namespace {
constexpr std::size_t ChunkBytes = 128 * 1024;
constexpr std::size_t NetworkChunkBytes = 16 * 1024; // two of the longest frames
// Counted from the end of the leading tags, so a long tag doesn't use up the allowance.
constexpr std::int64_t MaxFirstFrameOffset = 0x50000;
} // namespace

// fromNetwork_ has to stay declared before chunk_ in the class: members are initialised in that
// order, and the size of the chunk depends on it.
template <class Header>
CRaScanningParser<Header>::CRaScanningParser(IRaDataReader &dataReader,
                                             IRaMediaParserObserver &parserObserver)
    : CRaMediaParser(dataReader),
      observer_(parserObserver),
      fromNetwork_(dataReader.ReaderId() == RaReaderId::Http),
      chunk_(fromNetwork_ ? NetworkChunkBytes : ChunkBytes) {
    reader_.SetObserver(this);
}

template <class Header>
CRaScanningParser<Header>::~CRaScanningParser() {
    // A read under way fills chunk_ and reports to this object, so it is cancelled while both
    // still exist.
    reader_.Cancel();
    reader_.SetObserver(nullptr);
}

// Where the last frame ended the next header is believed if it is of the same kind. Any other counts only if
// one like it follows.
template <class Header>
auto CRaScanningParser<Header>::findFrame(std::span<const std::uint8_t> bytes, std::size_t from,
                                          const Header *last, bool frameEndedThere, bool atEnd) -> Found {
    // An answer of length 0 asks the caller to come back with more bytes, beginning at the
    // returned offset.
    std::size_t at = from;
    for (; at + Header::Bytes <= bytes.size(); ++at) {
        if (bytes[at] != 0xff)
            continue;
        const auto header = Header::decode(bytes.subspan(at));
        if (!header)
            continue;
        const bool isExpected = !last || header->sameStream(*last);
        const auto length = static_cast<std::size_t>(header->frameLength);
        const auto next = at + length;
        // The frame reaches beyond the bytes, so its successor can't be checked. Unless the data
        // ends here, the search stops at this candidate and is repeated with it at the front of
        // the next chunk.
        if (next > bytes.size()) {
            if (atEnd)
                continue; // cut short
            return {at, 0};
        }
        if (frameEndedThere && at == from && isExpected)
            return {at, length, *header};
        // The frame is whole but the next header isn't. At the end of the data no successor can
        // confirm it, so only a frame of the expected kind is taken; otherwise more bytes are
        // asked for.
        if (next + Header::Bytes > bytes.size()) {
            if (atEnd && !isExpected)
                continue;
            return {at, atEnd ? length : 0, *header};
        }
        const auto following = Header::decode(bytes.subspan(next));
        if (following && following->sameStream(*header))
            return {at, length, *header};
    }
    // The last Header::Bytes - 1 bytes are left over, as a header may begin in them. With a header
    // of 4 bytes and 16384 bytes read, the offset is 16381 and the next chunk starts with the 3
    // remaining ones.
    return {at, 0};
}

template <class Header>
RaResult CRaScanningParser<Header>::findFirstFrame() {
    dataBegin_ = endOfLeadingTags(reader_);
    dataEnd_ = fromNetwork_ ? reader_.Size() : startOfTrailingTags(reader_);
    const auto limit = dataBegin_ + MaxFirstFrameOffset;
    while (dataBegin_ < limit) {
        const auto bytesRead = ReadData(chunk_, dataBegin_);
        if (bytesRead < 0)
            return bytesRead == static_cast<std::int64_t>(RaKErrBuffering) ? RaKErrBuffering : RaKErrNoFrame;
        const auto bytes = std::span(chunk_).first(static_cast<std::size_t>(bytesRead));
        const bool atEnd = bytes.size() < chunk_.size();
        const auto found = findFrame(bytes, 0, nullptr, false, atEnd);
        // Moves past the bytes that were ruled out, whether or not a frame was found; the next
        // pass reads from here.
        dataBegin_ += static_cast<std::int64_t>(found.offset);
        if (found.length > 0) {
            // Replaces the placeholder part. The first part has number 0 and start 0, which partOf
            // and numberAt rely on to find a part for any number or time that isn't negative.
            parts_ = {{.header = found.header}};
            learntUpTo_ = dataBegin_;
            inStep_ = true;
            // Number -1 with length 0 stands just before the first frame, so walkTo(0) begins to
            // search at dataBegin_.
            current_ = {-1, dataBegin_, 0, parts_.front()};
            learnFrom(
                ReadData(chunk_, learntUpTo_)); // for a first estimate; small files are through with this
            return RaKErrNone;
        }
        if (atEnd)
            return RaKErrNoFrameAtEnd;
    }
    return RaKErrNoFirstFrame;
}

template <class Header>
auto CRaScanningParser<Header>::frameBehind(std::int64_t position) -> Found {
    if (fromNetwork_)
        return {};
    const auto bytes = std::span(chunk_).first(NetworkChunkBytes);
    const auto bytesRead = std::max<std::int64_t>(ReadData(bytes, position), 0);
    return findFrame(bytes.first(static_cast<std::size_t>(bytesRead)), 0, &parts_.back().header, false,
                     bytesRead < std::ssize(bytes));
}

template <class Header>
auto CRaScanningParser<Header>::partOf(std::int64_t number) const -> const Part & {
    // The last part whose first number isn't greater. With parts beginning at 0 and 100, frame 99
    // belongs to the first and frame 100 to the second.
    return *std::prev(std::ranges::upper_bound(parts_, number, {}, &Part::number));
}

template <class Header>
std::int64_t CRaScanningParser<Header>::numberAt(MediaTime time) const {
    // The time mustn't be negative, or there would be no part before the bound. At 44100 Hz and
    // 1152 samples per frame, one second into a part is 44100 / 1152, hence its frame 38.
    const Part &part = *std::prev(std::ranges::upper_bound(parts_, time, {}, &Part::start));
    return part.number +
           timeToSamples(time - part.start, part.header.sampleRate) / part.header.samplesPerFrame();
}

template <class Header>
MediaTime CRaScanningParser<Header>::MediaDuration() const {
    const auto count = done_ ? std::ssize(frames_) : estimatedFrames();
    // The count is also the number of the frame after the last one, and the start of that is the
    // end of the sound.
    return partOf(count).timeOf(count);
}

template <class Header>
std::int64_t CRaScanningParser<Header>::estimatedFrames() const {
    return std::llround(static_cast<double>(dataEnd_ - dataBegin_) / bytesPerFrame());
}

template <class Header>
double CRaScanningParser<Header>::bytesPerFrame() const {
    // Measured from start to start, so the length of the last known frame isn't counted. Frames at
    // 0, 417 and 835 give 835 / 2 = 417.5 bytes.
    return frames_.size() < 2 ? firstHeader().frameLength
                              : static_cast<double>(frames_.back().position - frames_.front().position) /
                                    static_cast<double>(frames_.size() - 1);
}

template <class Header>
std::int64_t CRaScanningParser<Header>::estimatedPosition(std::int64_t number) const {
    return dataBegin_ + static_cast<std::int64_t>(static_cast<double>(number) * bytesPerFrame());
}

// Only the frame's successor, or the end of the data, tells that it isn't the last one.
template <class Header>
bool CRaScanningParser<Header>::isKnown(std::int64_t number) const {
    // With 10 frames noted, numbers up to 8 are known while the scan goes on, and up to 9 once it
    // is done.
    return number < std::ssize(frames_) - (done_ ? 0 : 1);
}

template <class Header>
void CRaScanningParser<Header>::learnUntil(std::int64_t number) {
    // Ends because each pass either adds to the table or sets done_. An empty read from the
    // network does neither, so callers keep network sources out of here.
    while (!done_ && !isKnown(number))
        learnFrom(ReadData(chunk_, learntUpTo_));
}

// Notes the frames of the chunk, which begins at learntUpTo.
template <class Header>
void CRaScanningParser<Header>::learnFrom(std::int64_t bytesRead) {
    const auto bytes =
        std::span(chunk_).first(static_cast<std::size_t>(std::max<std::int64_t>(bytesRead, 0)));
    if (bytes.empty() && fromNetwork_)
        return; // not there yet
    // A short chunk counts as the end of the data. For a local file that includes a failed read,
    // which arrives here as no bytes at all and so closes the table.
    const bool atEnd = bytes.size() < chunk_.size();
    std::size_t at = 0;
    for (;;) {
        const auto found = findFrame(bytes, at, &parts_.back().header, inStep_, atEnd);
        if (found.length == 0) {
            // Still in step only if nothing was skipped since the last frame. After a gap the next
            // header needs a like one behind it to be believed.
            inStep_ = inStep_ && found.offset == at;
            // Changed only now, because the positions noted below are offsets from the beginning
            // of this chunk.
            learntUpTo_ += static_cast<std::int64_t>(found.offset);
            done_ = atEnd;
            return;
        }
        // The new part starts where the old one ends by its own rate: after 100 frames of 1152
        // samples at 44100 Hz, at about 2.61 s. Earlier times stay as they were.
        if (const auto number = std::ssize(frames_); !found.header.sameStream(parts_.back().header))
            parts_.push_back({number, parts_.back().timeOf(number), found.header});
        frames_.push_back({static_cast<std::uint64_t>(learntUpTo_) + found.offset, found.length});
        at = found.offset + found.length;
        inStep_ = true;
    }
}

template <class Header>
void CRaScanningParser<Header>::StartFrameIndexBuilding() {
    if (!done_ && !fromNetwork_)
        requestChunk();
}

template <class Header>
void CRaScanningParser<Header>::requestChunk() {
    // Lets ReadComplete notice that the table has grown since; bytes from an old place would be
    // noted at wrong positions.
    requestedFrom_ = learntUpTo_;
    const auto length = std::clamp<std::int64_t>(dataEnd_ - learntUpTo_, 0, std::ssize(chunk_));
    reader_.ReadAsync(std::span(chunk_).first(static_cast<std::size_t>(length)), learntUpTo_);
}

template <class Header>
void CRaScanningParser<Header>::ReadComplete(std::int64_t result, std::span<std::uint8_t>) {
    // A seek may have scanned ahead meanwhile.
    if (!done_ && requestedFrom_ == learntUpTo_)
        learnFrom(result);
    // Each completed read starts the next one, until the end is reached. The observer is also told
    // here if a seek finished the table in the meantime.
    if (done_)
        observer_.FrameIndexDone();
    else
        requestChunk();
}

template <class Header>
RaResult CRaScanningParser<Header>::GetFrameInfo(std::int64_t number, RaFrameInfo &info) {
    info = {};
    if (number < 0)
        return RaKErrArgument;
    // Steps from current_ are served by walkTo, so playing on after a jump doesn't force a scan of
    // everything before it.
    const bool nextToCurrent = number == current_.number || number == current_.number + 1;
    if (!isKnown(number) && !fromNetwork_ && !nextToCurrent)
        learnUntil(number);
    auto result = RaKErrNone;
    if (isKnown(number)) {
        const auto &frame = frames_[static_cast<std::size_t>(number)];
        // Kept up to date from the table too, so that walkTo can go on where the table ends.
        current_ = {number, static_cast<std::int64_t>(frame.position),
                    static_cast<std::int64_t>(frame.length), partOf(number)};
        // RaKErrEof goes with the last frame, whose data is valid. Beyond it the same code comes
        // with an empty info.
        result = done_ && number + 1 == std::ssize(frames_) ? RaKErrEof : RaKErrNone;
    } else if (done_) {
        return RaKErrEof;
    } else {
        // RaKErrEof may also mean that no further frame was found; the size is then 0.
        result = walkTo(number);
        if (result != RaKErrNone && result != RaKErrEof)
            return result;
    }
    info.position = current_.position;
    info.size = current_.length;
    info.start = current_.part.timeOf(number);
    info.end = current_.part.timeOf(number + 1);
    return result;
}

template <class Header>
RaResult CRaScanningParser<Header>::Seek(MediaTime time, std::int64_t &number) {
    time = std::max(time, MediaTime::zero());
    // Computed anew on each call, since parts found by scanning can change which frame a time
    // falls into. Frame 500 with a warm-up of 10 gives 490.
    const auto first = [&] { return std::max<std::int64_t>(numberAt(time) - warmUpFrames(), 0); };
    // A successful jump leaves current_ just before the wanted frame, where the following
    // GetFrameInfo picks it up. Only if that fails is the file scanned up to the time.
    if (!isKnown(numberAt(time)) && !done_ && !jumpTo(first()))
        while (!done_ && !isKnown(numberAt(time)))
            learnUntil(numberAt(time)); // which may be another one once more is known
    number = first();
    const auto count = done_ ? std::ssize(frames_) : estimatedFrames();
    // While a local file is still being scanned the count is a mere estimate and doesn't justify
    // an end; for the network it has to do.
    return numberAt(time) < count || (!done_ && !fromNetwork_) ? RaKErrNone : RaKErrEof;
}

// Where the frame must lie, by the lengths of the others. The answer is no if it doesn't lie there; of a
// network source nobody can tell yet.
template <class Header>
bool CRaScanningParser<Header>::jumpTo(std::int64_t number) {
    constexpr std::int64_t Padding = 2;
    const auto from = std::clamp(estimatedPosition(number) - Padding, dataBegin_, dataEnd_);
    if (fromNetwork_) {
        // The length 0 says that no frame is known to end here, so walkTo accepts a header only
        // with a like one behind it.
        current_ = {number - 1, from, 0, parts_.back()};
        return true;
    }
    if (!isConstantRate())
        return false;
    const auto found = frameBehind(from);
    // For an estimate of 10000 the search begins at 9998 and takes a frame up to 10002. Anything
    // later means the estimate doesn't hold.
    if (found.length == 0 || found.offset > 2 * Padding)
        return false;
    current_ = {number - 1, from + static_cast<std::int64_t>(found.offset), 0, parts_.back()};
    return true;
}

// The frame after the current one, without the table.
template <class Header>
RaResult CRaScanningParser<Header>::walkTo(std::int64_t number) {
    // Only network sources come here with a distant number, as GetFrameInfo scans local files
    // instead; for them the jump always succeeds.
    if (number != current_.number && number != current_.number + 1)
        (void)jumpTo(number);
    while (number != current_.number) {
        const auto bytes = std::span(chunk_).first(NetworkChunkBytes);
        const auto from = current_.position + current_.length;
        const auto bytesRead = ReadData(bytes, from);
        const bool atEnd = from + bytesRead >= dataEnd_;
        // The number in current_ hasn't moved yet, so the same frame can be asked for again once
        // data has arrived.
        if (bytesRead < 0 || (bytesRead < std::ssize(bytes) && !atEnd))
            return bytesRead < 0 ? static_cast<RaResult>(bytesRead) : RaKErrNoData;
        const auto found = findFrame(bytes.first(static_cast<std::size_t>(bytesRead)), 0,
                                     &current_.part.header, current_.length > 0, atEnd);
        // Without a frame this skips the searched bytes and sets the length to 0, and the next
        // pass reads on from there.
        current_.position = from + static_cast<std::int64_t>(found.offset);
        current_.length = static_cast<std::int64_t>(found.length);
        if (found.length > 0) {
            ++current_.number;
            // This part belongs to current_ alone and isn't entered in parts_, because the frames
            // before it may never have been counted.
            if (!found.header.sameStream(current_.part.header))
                current_.part = {current_.number, current_.part.timeOf(current_.number), found.header};
        } else if (atEnd) {
            return RaKErrEof;
        }
    }
    // No room for another header means that this frame is the last; it is valid all the same.
    const auto next = current_.position + current_.length;
    return next + static_cast<std::int64_t>(Header::Bytes) > dataEnd_ ? RaKErrEof : RaKErrNone;
}

// The member definitions are visible only in this source, so each header type in use needs its
// instantiation here, or linking fails.
template class CRaScanningParser<MpegHeader>;
template class CRaScanningParser<AdtsHeader>;
