/*
 * Turns the channels of a frame into interleaved 16-bit output. The constructor decides once, from
 * the layout and the options, which channels each output channel sums up and with what gain, and
 * keeps that in sums_. From then on write only applies this table, so a change of layout or
 * options needs a new object.
 */
#include "decoders/aac/OutputMix.h"

#include <algorithm>

namespace decoders::aac {

namespace {

// Rounds to the nearest sample. NaN gives a harmless value, not undefined behaviour.
std::int16_t toPcm(float sample) noexcept {
    constexpr float Lowest = -32768, Highest = 32767;
    // NaN fails the first comparison and becomes Lowest. For the rounding, -2.6 turns into
    // 32765.9, is cut to 32765 and ends as -3; cutting -2.6 + 0.5 directly would give -2.
    const float bounded = sample > Lowest ? (sample < Highest ? sample : Highest) : Lowest;
    // Counted from the lowest sample, cutting off the fraction always rounds down.
    return static_cast<std::int16_t>(static_cast<std::int32_t>(bounded + (0.5f - Lowest)) +
                                     static_cast<std::int32_t>(Lowest));
}

} // namespace

OutputMix::OutputMix(const ChannelLayout &layout, const OutputOptions &options) noexcept {
    const auto *places = layout.places.data();
    // One common bit is enough for a place to count as wanted.
    const auto isWanted = [&](const ChannelLayout::Place &place) {
        return (options.speakers & place.speaker) != 0;
    };
    if (layout.count == 1) {
        add(&places[0]);
        if (options.doublesMono || options.mode == AacChannelMode::DoubleMono)
            add(&places[0]);
    } else if (layout.count == 2) {
        if (options.mode == AacChannelMode::StereoToMono) {
            channels_ = 1;
            // Halves keep the sum within range even when both channels are at full scale.
            sums_[0] = {2, {{{0, 0.5f}, {1, 0.5f}}}};
        } else if (options.mode == AacChannelMode::LeftOnBoth ||
                   options.mode == AacChannelMode::RightOnBoth) {
            const int side = options.mode == AacChannelMode::LeftOnBoth ? 0 : 1;
            add(&places[side]);
            add(&places[side]);
        } else {
            // An unwanted side falls silent but keeps its place, so the output still has two
            // channels.
            for (int i = 0; i < 2; ++i)
                add(isWanted(places[i]) ? &places[i] : nullptr);
        }
    } else if (std::any_of(places, places + layout.count,
                           [&](const auto &place) { return !isWanted(place); }) &&
               std::any_of(places, places + layout.count, isWanted)) {
        // Reached only if the mask takes some of the speakers and leaves others. A mask that meets
        // none of them is ignored, and the branches below decide as if all were wanted. Unlike
        // with two channels, unwanted ones are dropped, so the output has fewer channels.
        for (int i = 0; i < layout.count; ++i)
            if (isWanted(places[i]))
                add(&places[i]);
    } else if (options.mode != AacChannelMode::AtMostStereo) {
        for (int i = 0; i < layout.count; ++i)
            add(&places[i]);
    } else if (layout.count == 6) {
        mixSurround(layout);
    } else {
        add(layout.find(FrontLeft));
        add(layout.find(FrontRight));
    }
}

// One more channel, silent without a place.
void OutputMix::add(const ChannelLayout::Place *place, float gain) noexcept {
    Sum &sum = sums_[channels_++];
    if (place != nullptr)
        sum = {1, {{{place->channel, gain}}}};
}

// Leaves out the LFE channel.
void OutputMix::mixSurround(const ChannelLayout &layout) noexcept {
    // The gains come to about 0.320 and 0.227. A side fed by one front, the centre and one
    // surround channel adds up to about 0.775, so full scale in all three still fits.
    constexpr float Total = 5248.0f / 16384;
    constexpr float Other = Total * 5818 / 8192;
    constexpr struct {
        int left, right; // speakers
        float gain;
    } Gains[] = {
        {FrontLeft, FrontRight, Total},
        {Centre | BackCentre | SideLeft | BackLeft, Centre | BackCentre | SideRight | BackRight, Other}};
    channels_ = 2;
    for (int i = 0; i < layout.count; ++i) {
        const auto &place = layout.places[i];
        // The centre speakers stand in both masks and so go to both sides, each time with the
        // smaller gain.
        for (const auto &[left, right, gain] : Gains) {
            if ((place.speaker & left) != 0)
                sums_[0].parts[sums_[0].count++] = {place.channel, gain};
            if ((place.speaker & right) != 0)
                sums_[1].parts[sums_[1].count++] = {place.channel, gain};
        }
    }
}

void OutputMix::write(const std::array<const float *, MostChannels> &sound, int length,
                      std::int16_t *output) const noexcept {
    // Where more channels are put out, they stay as they are.
    std::array<std::array<float, 2 * FrameLength>, 2> mixed;
    std::array<const float *, MostChannels> sums{};
    for (int channel = 0; channel < channels_; ++channel) {
        const Sum &sum = sums_[channel];
        // A single channel at full gain is used where it lies, without a copy.
        if (sum.count == 1 && sum.parts[0].gain == 1) {
            sums[channel] = sound[sum.parts[0].channel];
            continue;
        }
        // Two buffers suffice: only mixes of one or two output channels have silent sums or gains
        // other than 1.
        auto &target = mixed[channel];
        // A sum without parts stays at these zeros, which makes the silent channel.
        target.fill(0);
        for (int i = 0; i < sum.count; ++i) {
            const float *from = sound[sum.parts[i].channel];
            for (int j = 0; j < length; ++j)
                target[j] += sum.parts[i].gain * from[j];
        }
        sums[channel] = target.data();
    }

    // Gives the same order as the general loop below, with a constant stride.
    if (channels_ == 2) {
        const float *left = sums[0], *right = sums[1];
        for (int i = 0; i < length; ++i) {
            output[2 * i] = toPcm(left[i]);
            output[2 * i + 1] = toPcm(right[i]);
        }
        return;
    }
    for (int channel = 0; channel < channels_; ++channel)
        for (int i = 0; i < length; ++i)
            output[i * channels_ + channel] = toPcm(sums[channel][i]);
}

} // namespace decoders::aac
