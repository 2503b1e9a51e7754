/*
 * Assigns a speaker to each channel of a frame. groupsOf says how many channels stand in front, at
 * the sides, at the back and for low frequencies, from the program config if it fits and from a
 * table otherwise. channelLayout then fills the places group by group, so that a place's index is
 * also its channel's number, except where the centre moves between the front pair.
 */
#include "decoders/aac/ChannelLayout.h"

#include <algorithm>

namespace decoders::aac {

namespace {

struct Groups {
    int front, side, back, lowFrequency;
};
// By the number of channels, where no program config tells.
constexpr Groups UsualGroups[MostChannels + 1] = {
    {},           {1, 0, 0, 0}, {2, 0, 0, 0}, {3, 0, 0, 0}, {3, 0, 1, 0},
    {3, 0, 2, 0}, {3, 0, 2, 1}, {3, 2, 2, 0}, {3, 2, 2, 1},
};

Groups groupsOf(int channels, const StreamFormat &format) {
    // A program with another number of channels doesn't describe this frame. One or two channels
    // are a centre or a front pair whatever it says.
    const bool isTold = format.program && format.program->channels() == channels;
    if (!isTold || channels <= 2)
        return UsualGroups[channels];
    const auto &program = *format.program;
    return {ProgramConfig::channelsOf(program.front), ProgramConfig::channelsOf(program.side),
            ProgramConfig::channelsOf(program.back), program.lowFrequencyCount};
}

} // namespace

const ChannelLayout::Place *ChannelLayout::find(Speaker speaker) const noexcept {
    const auto *end = places.data() + count;
    const auto *place =
        std::find_if(places.data(), end, [&](const Place &p) { return p.speaker == speaker; });
    return place == end ? nullptr : place;
}

ChannelLayout channelLayout(int channels, bool beginsWithPair, const StreamFormat &format) noexcept {
    ChannelLayout layout;
    const auto add = [&](Speaker speaker, int channel) {
        layout.places[layout.count++] = {speaker, channel};
    };
    const auto addPairs = [&](int end, Speaker left, Speaker right) {
        while (layout.count + 2 <= end) {
            add(left, layout.count);
            add(right, layout.count);
        }
    };

    const Groups groups = groupsOf(channels, format);
    if (groups.front == 1) {
        add(Centre, 0);
    } else if (groups.front % 2 == 0) {
        addPairs(std::min(groups.front, 2), FrontLeft, FrontRight);
    } else {
        add(FrontLeft, beginsWithPair ? 0 : 1);
        add(Centre, beginsWithPair ? 2 : 0);
        add(FrontRight, beginsWithPair ? 1 : 2);
    }
    // Front channels beyond the first two or three count as sides: with five in front, channels 3
    // and 4 go here.
    addPairs(groups.front + groups.side, SideLeft, SideRight);
    const int backEnd = groups.front + groups.side + groups.back;
    addPairs(backEnd, BackLeft, BackRight);
    // An odd one is left over: with 3 in front and 1 at the back, channel 3 is the back centre.
    while (layout.count < backEnd)
        add(BackCentre, layout.count);
    while (layout.count < channels)
        add(LowFrequency, layout.count);
    return layout;
}

} // namespace decoders::aac
