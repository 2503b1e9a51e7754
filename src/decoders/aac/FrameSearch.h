#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

namespace decoders::aac {

// Finds the frames of a stream whose headers begin with a sync word. Such bits turn up inside frames too, so
// a header only counts where the last frame ended, or if another of its kind follows the frame, or, when too
// little is held to see that, if it is of the same kind as the last two.
//
// Header has Size, parse(bytes), frameLength (with the header) and sameStream(other).
template <class Header>
class FrameSearch {
public:
    struct Result {
        std::size_t skipped;          // bytes before the frame, or before what may still become one
        std::optional<Header> header; // of a frame that is held whole
    };

    Result find(std::span<const std::uint8_t> bytes) {
        for (std::size_t at = 0; at + Header::Size <= bytes.size(); ++at) {
            const auto rest = bytes.subspan(at);
            const auto header = Header::parse(rest);
            if (!header || !isFrame(*header, rest, at == 0))
                continue;
            if (rest.size() < header->frameLength)
                return {at, {}};
            last_ = header;
            candidate_.reset();
            return {at, header};
        }
        return {bytes.size() - std::min(bytes.size(), Header::Size - 1), {}};
    }

private:
    bool isFrame(const Header &header, std::span<const std::uint8_t> rest, bool isExpected) {
        const auto isLike = [&](const std::optional<Header> &other) {
            return other && other->sameStream(header);
        };
        if (isExpected && isLike(last_))
            return true;
        if (rest.size() >= header.frameLength + Header::Size)
            return isLike(Header::parse(rest.subspan(header.frameLength)));
        if (!last_ || isLike(last_) || isLike(candidate_))
            return true;
        candidate_ = header;
        return false;
    }

    std::optional<Header> last_, candidate_;
};

} // namespace decoders::aac
