#pragma once

#include "decoders/aac/StreamFormat.h"

#include <array>

namespace decoders::aac {

// Bits of the channel mask.
enum Speaker {
    Centre = 1,
    FrontLeft = 2,
    FrontRight = 4,
    SideLeft = 8,
    SideRight = 16,
    BackLeft = 32,
    BackRight = 64,
    BackCentre = 128,
    LowFrequency = 256,
};

// Where a frame's channels belong, in the order in which they are put out: front left, centre, front right,
// and the others as they stand in the stream.
struct ChannelLayout {
    struct Place {
        Speaker speaker;
        int channel; // in the frame
    };
    int count = 0;
    std::array<Place, MostChannels> places{};

    // The place of a speaker, or null.
    [[nodiscard]] const Place *find(Speaker speaker) const noexcept;
};

// `beginsWithPair`: whether the first element is a pair, and the centre comes after it.
ChannelLayout channelLayout(int channels, bool beginsWithPair, const StreamFormat &format) noexcept;

} // namespace decoders::aac
