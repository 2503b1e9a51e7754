/*
 * Finds whole frames in a stream that arrives in arbitrary blocks. nextFrame walks through the
 * current view, lets judge decide on each possible header and searches for the next sync byte when
 * it refuses. When the input runs short, the tail is copied to a carry buffer, and setBlock
 * appends the start of the next block to it, so a frame that straddles two blocks is still
 * contiguous. After that buffer is worked off, the view switches to the block itself. Once
 * nextFrame has returned nothing, it goes on doing so until setBlock or flush is called.
 */
#include "decoders/mpeg/Mp3InputBuffer.h"

#include <algorithm>
#include <cstring>

namespace {

// A frame start is looked at once more bytes than these are held.
constexpr std::size_t ShortestRest = 8;

// The next byte of 0xff from `from` on, or the place from which there are too few bytes to look at.
std::size_t findSync(std::span<const std::uint8_t> bytes, std::size_t from) {
    // The inner minimum prevents the unsigned difference from wrapping for short input, the
    // maximum keeps the result from falling below `from`. In 20 bytes, places 0 to 11 are
    // searched, and 12 is returned if none fits.
    const std::size_t end = std::max(bytes.size() - std::min(bytes.size(), ShortestRest), from);
    const void *found = end > from ? std::memchr(bytes.data() + from, 0xff, end - from) : nullptr;
    return found == nullptr
               ? end
               : static_cast<std::size_t>(static_cast<const std::uint8_t *>(found) - bytes.data());
}

// Whether another frame seems to start within this one. That may be chance, or this one has lost its end.
bool holdsAnother(std::span<const std::uint8_t> frame) {
    // All frames of a stream have these bits of their headers in common: version, layer and CRC flag,
    // sample rate, copyright and emphasis.
    constexpr std::array<std::uint8_t, 4> Common = {0xff, 0xff, 0x0c, 0x0f};
    // Starts at 1 to pass over the frame's own header.
    for (auto at = findSync(frame, 1); at + ShortestRest < frame.size(); at = findSync(frame, at + 1)) {
        std::size_t same = 0;
        while (same < Common.size() && ((frame[at + same] ^ frame[same]) & Common[same]) == 0)
            ++same;
        if (same == Common.size())
            return true;
    }
    return false;
}

} // namespace

void Mp3InputBuffer::setBlock(std::span<const std::uint8_t> block) noexcept {
    // The previous block wasn't worked off. Only what is left of the bytes carried into it is
    // kept, moved to the front of the buffer.
    if (!keptRest_) {
        const auto rest = view_.subspan(cursor_);
        carried_ -= std::min(carried_, cursor_);
        std::copy_n(rest.begin(), carried_, carry_.begin());
        if (carried_ == 0 && !rest.empty())
            follows_ = false;
    }
    keptRest_ = false;
    cursor_ = 0;
    block_ = view_ = block;
    if (carried_ > 0) {
        // Takes only as much as fits; advance later continues in the block itself.
        const auto appended = std::min(block.size(), carry_.size() - carried_);
        std::copy_n(block.begin(), appended, carry_.begin() + static_cast<std::ptrdiff_t>(carried_));
        view_ = std::span(carry_).first(carried_ + appended);
    }
}

std::optional<MpegFrame> Mp3InputBuffer::nextFrame() noexcept {
    if (keptRest_)
        return {};
    for (;;) {
        const auto rest = view_.subspan(cursor_);
        if (rest.size() <= ShortestRest)
            break;
        MpegFrameHeader header;
        const auto verdict = mp3ParseHeader(rest, header) < 0 ? Verdict::NoFrame : judge(rest, header);
        if (verdict == Verdict::NeedsInput)
            break;
        if (verdict == Verdict::Frame) {
            const auto length = static_cast<std::size_t>(header.frameLength);
            // The frame's bytes are a view into the carry buffer or the caller's block, so they
            // have to be used before the next call of nextFrame or setBlock. `follows_` is read
            // before it is set below: the first frame after a gap says that it doesn't follow.
            const MpegFrame frame{header, rest.first(length), follows_};
            last_ = header;
            // A later free-format stream then has to be measured anew.
            if (!header.freeFormat)
                freeFormatLength_ = 0;
            expected_ = true;
            follows_ = true;
            advance(length);
            return frame;
        }
        // After a refused header, the next candidate needs confirmation by its successor.
        // Searching from 1 guarantees progress.
        expected_ = false;
        follows_ = false;
        advance(findSync(rest, 1));
    }
    keepRest();
    return {};
}

Mp3InputBuffer::Verdict Mp3InputBuffer::judge(std::span<const std::uint8_t> rest,
                                              MpegFrameHeader &header) noexcept {
    const bool expected = expected_ && header.sameStream(last_);
    if (header.freeFormat) {
        if (expected && freeFormatLength_ > 0) {
            header.frameLength = freeFormatLength_ + header.paddingBytes();
            header.bitRate = header.bitRateOf(header.frameLength);
        } else if (const auto verdict = measureFreeFormat(rest, header); verdict != Verdict::Frame) {
            return verdict;
        }
    }
    const auto length = static_cast<std::size_t>(header.frameLength);
    if (rest.size() < length)
        return Verdict::NeedsInput;
    // A frame where one was expected is accepted without its successor, so the last one of a
    // stream isn't held back. If another seems to start inside it, the header behind it has to
    // decide.
    if (expected && !holdsAnother(rest.first(length)))
        return Verdict::Frame;

    if (rest.size() < length + MpegHeaderReach)
        return Verdict::NeedsInput;
    MpegFrameHeader next;
    const bool confirmed = mp3ParseHeader(rest.subspan(length), next) > 0 && next.sameStream(header);
    return confirmed ? Verdict::Frame : Verdict::NoFrame;
}

// A free-format frame ends where the next one of its stream starts.
Mp3InputBuffer::Verdict Mp3InputBuffer::measureFreeFormat(std::span<const std::uint8_t> rest,
                                                          MpegFrameHeader &header) noexcept {
    constexpr int LeastBitRate = 8000;
    for (std::size_t at = static_cast<std::size_t>(header.headerLength);; ++at) {
        at = findSync(rest, at);
        const int length = static_cast<int>(at), bitRate = header.bitRateOf(length);
        // The rate grows with the length, so once it is too high no later sync can fit. As this
        // comes before the check for more input, a false header can't keep asking for data without
        // limit.
        if (bitRate > MostMpegBitRate)
            return Verdict::NoFrame;
        if (at + ShortestRest >= rest.size())
            return Verdict::NeedsInput;
        MpegFrameHeader next;
        if (bitRate >= LeastBitRate && mp3ParseHeader(rest.subspan(at), next) > 0 && next.freeFormat &&
            next.sameStream(header)) {
            header.frameLength = length;
            header.bitRate = bitRate;
            // Stored without padding, which judge adds for each frame: a measured 418 with one
            // byte of padding is kept as 417.
            freeFormatLength_ = length - header.paddingBytes();
            return Verdict::Frame;
        }
    }
}

void Mp3InputBuffer::advance(std::size_t count) noexcept {
    cursor_ += count;
    // Past the carried bytes, the same place is found in the block: with 100 carried, a frame of
    // 417 leaves the cursor at 317 there.
    if (carried_ > 0 && cursor_ >= carried_) {
        view_ = block_;
        cursor_ -= carried_;
        carried_ = 0;
    }
}

void Mp3InputBuffer::keepRest() noexcept {
    const auto rest = view_.subspan(cursor_);
    // The rest may already lie in the carry buffer, further up, so it has to be copied from front
    // to back.
    std::copy(rest.begin(), rest.end(), carry_.begin());
    carried_ = rest.size();
    keptRest_ = true;
}

void Mp3InputBuffer::flush() noexcept {
    block_ = view_ = {};
    cursor_ = carried_ = 0;
    keptRest_ = false;
    expected_ = true;
    follows_ = false;
}

int Mp3InputBuffer::position() const noexcept {
    if (keptRest_)
        return static_cast<int>(block_.size());
    // Relative to the current block, and negative while carried bytes are unread: a cursor of 60
    // with 100 carried gives -40, so the next frame began 40 bytes before this block.
    return static_cast<int>(cursor_) - static_cast<int>(carried_);
}
