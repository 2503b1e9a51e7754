#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

namespace decoders::aac {

// Finds the frames of a stream whose headers begin with a sync word. Such bits turn up inside frames too, so
// a header only counts where the last frame ended, if it is of the same kind, or if another of its kind
// follows the frame. When too little is held to see that, one of the same kind is believed, and any other
// waits.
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
            if (!header)
                continue;
            const bool isLikeLast = last_ && last_->sameStream(*header);
            const bool showsNext = rest.size() >= header->frameLength + Header::Size;
            if (showsNext && !(isLikeLast && at == 0)) {
                const auto next = Header::parse(rest.subspan(header->frameLength));
                if (!next || !next->sameStream(*header))
                    continue;
            }
            const bool isBelieved = showsNext || isLikeLast || !last_;
            if (!isBelieved || rest.size() < header->frameLength)
                return {at, {}};
            last_ = header;
            return {at, header};
        }
        return {bytes.size() - std::min(bytes.size(), Header::Size - 1), {}};
    }

private:
    std::optional<Header> last_;
};

} // namespace decoders::aac
