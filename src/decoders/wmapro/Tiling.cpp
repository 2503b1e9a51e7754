/*
 * Rebuilds how each channel's frame is cut up. Each round starts at the earliest point that some
 * channel hasn't filled yet, picks channels waiting there and gives them one length, until all
 * reach the frame's end. Rounds with equal start and length are merged.
 */
#include "decoders/wmapro/Tiling.h"

#include <array>
#include <span>

namespace decoders::wmapro {

namespace {

// How often the frame is halved. Where that leaves a power of two of other choices, the whole frame takes a
// single bit.
std::size_t readSizeCode(BitReader &bits, std::size_t most) {
    const auto width = static_cast<int>(std::bit_width(most));
    // For 4, a 0 is the whole frame and a 1 is followed by two bits for 1 to 4 halvings. Other
    // widths can yield codes that are too large, which the caller rejects.
    if (most == 2 || most == 4)
        return bits.readBit() ? bits.read(width - 1) + 1 : 0;
    return bits.read(width);
}

} // namespace

bool readTiling(BitReader &bits, const WmaProConfig &config, std::vector<Subframe> &subframes) {
    subframes.clear();
    const std::size_t shortest = config.sizes.size() - 1;
    const bool sameLayout = shortest == 0 || bits.readBit();
    std::array<int, WmaProConfig::MostChannels> ends{};
    const auto filled = std::span(ends).first(config.channels);
    for (int start = 0; start < config.frameLength; start = std::ranges::min(filled)) {
        // Only the shortest size still fits here, so neither a size nor a choice of channels is
        // sent.
        const bool isLast = start == config.frameLength - config.sizes[shortest].length;
        const bool hasChoice = !sameLayout && !isLast && std::ranges::count(filled, start) > 1;
        unsigned channels = 0;
        for (int channel = 0; channel < config.channels; ++channel)
            if (filled[channel] == start && (!hasChoice || bits.readBit()))
                channels |= 1u << channel;
        const std::size_t size = isLast ? shortest : readSizeCode(bits, shortest);
        // A round without channels would never advance.
        if (channels == 0 || size > shortest || start + config.sizes[size].length > config.frameLength)
            return false;
        const int length = config.sizes[size].length;
        for (int channel = 0; channel < config.channels; ++channel)
            filled[channel] += channels >> channel & 1 ? length : 0;

        // If channels 0 and 2 take 1024 lines at 0 and another round gives 1 and 3 the same, they
        // become one subframe with the mask 0b1111.
        const auto same = std::ranges::find_if(
            subframes, [&](const Subframe &other) { return other.start == start && other.length == length; });
        if (same == subframes.end())
            subframes.push_back({start, length, channels});
        else
            same->channels |= channels;
    }
    std::ranges::sort(subframes, {}, [](const Subframe &subframe) {
        return std::pair(subframe.start, std::countr_zero(subframe.channels));
    });
    return true;
}

} // namespace decoders::wmapro
