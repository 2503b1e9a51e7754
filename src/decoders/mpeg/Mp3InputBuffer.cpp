#include "decoders/mpeg/Mp3InputBuffer.h"

#include <algorithm>
#include <cstring>

namespace {

// A frame start is looked at once more bytes than these are held.
constexpr std::size_t ShortestRest = 8;

// The next byte of 0xff from `from` on, or the place from which there are too few bytes to look at.
std::size_t findSync(std::span<const std::uint8_t> bytes, std::size_t from) {
    const std::size_t end = std::max(bytes.size() - std::min(bytes.size(), ShortestRest), from);
    const void *found = end > from ? std::memchr(bytes.data() + from, 0xff, end - from) : nullptr;
    return found == nullptr
               ? end
               : static_cast<std::size_t>(static_cast<const std::uint8_t *>(found) - bytes.data());
}

// Whether another frame seems to start within this one. That may be chance, or this one has lost its end.
bool holdsAnother(std::span<const std::uint8_t> frame) {
    // All frames of a stream have these bits of their headers in common: version, layer and check word,
    // sample rate, copyright and emphasis.
    constexpr std::array<std::uint8_t, 4> Common = {0xff, 0xff, 0x0c, 0x0f};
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
    if (!m_keptRest) {
        const auto rest = m_view.subspan(m_cursor);
        m_carried -= std::min(m_carried, m_cursor);
        std::copy_n(rest.begin(), m_carried, m_carry.begin());
        if (m_carried == 0 && !rest.empty())
            m_follows = false;
    }
    m_keptRest = false;
    m_cursor = 0;
    m_block = m_view = block;
    if (m_carried > 0) {
        const auto appended = std::min(block.size(), m_carry.size() - m_carried);
        std::copy_n(block.begin(), appended, m_carry.begin() + static_cast<std::ptrdiff_t>(m_carried));
        m_view = std::span(m_carry).first(m_carried + appended);
    }
}

std::optional<MpegFrame> Mp3InputBuffer::nextFrame() noexcept {
    if (m_keptRest)
        return {};
    for (;;) {
        const auto rest = m_view.subspan(m_cursor);
        if (rest.size() <= ShortestRest)
            break;
        MpegFrameHeader header;
        const auto verdict = mp3ParseHeader(rest, header) < 0 ? Verdict::NoFrame : judge(rest, header);
        if (verdict == Verdict::NeedsInput)
            break;
        if (verdict == Verdict::Frame) {
            const auto length = static_cast<std::size_t>(header.frameLength);
            const MpegFrame frame{header, rest.first(length), m_follows};
            m_last = header;
            if (!header.freeFormat)
                m_freeFormatLength = 0;
            m_expected = true;
            m_follows = true;
            advance(length);
            return frame;
        }
        m_expected = false;
        m_follows = false;
        advance(findSync(rest, 1));
    }
    keepRest();
    return {};
}

Mp3InputBuffer::Verdict Mp3InputBuffer::judge(std::span<const std::uint8_t> rest,
                                              MpegFrameHeader &header) noexcept {
    const bool expected = m_expected && header.sameStream(m_last);
    if (header.freeFormat) {
        if (expected && m_freeFormatLength > 0) {
            header.frameLength = m_freeFormatLength + header.paddingBytes();
            header.bitRate = header.bitRateOf(header.frameLength);
        } else if (const auto verdict = measureFreeFormat(rest, header); verdict != Verdict::Frame) {
            return verdict;
        }
    }
    const auto length = static_cast<std::size_t>(header.frameLength);
    if (rest.size() < length)
        return Verdict::NeedsInput;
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
        if (bitRate > MostMpegBitRate)
            return Verdict::NoFrame;
        if (at + ShortestRest >= rest.size())
            return Verdict::NeedsInput;
        MpegFrameHeader next;
        if (bitRate >= LeastBitRate && mp3ParseHeader(rest.subspan(at), next) > 0 && next.freeFormat &&
            next.sameStream(header)) {
            header.frameLength = length;
            header.bitRate = bitRate;
            m_freeFormatLength = length - header.paddingBytes();
            return Verdict::Frame;
        }
    }
}

void Mp3InputBuffer::advance(std::size_t count) noexcept {
    m_cursor += count;
    if (m_carried > 0 && m_cursor >= m_carried) {
        m_view = m_block;
        m_cursor -= m_carried;
        m_carried = 0;
    }
}

void Mp3InputBuffer::keepRest() noexcept {
    const auto rest = m_view.subspan(m_cursor);
    std::copy(rest.begin(), rest.end(), m_carry.begin());
    m_carried = rest.size();
    m_keptRest = true;
}

void Mp3InputBuffer::flush() noexcept {
    m_block = m_view = {};
    m_cursor = m_carried = 0;
    m_keptRest = false;
    m_expected = true;
    m_follows = false;
}

int Mp3InputBuffer::position() const noexcept {
    if (m_keptRest)
        return static_cast<int>(m_block.size());
    return static_cast<int>(m_cursor) - static_cast<int>(m_carried);
}
