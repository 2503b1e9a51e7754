#pragma once

#include "decoders/aac/AacDecoder.h"
#include "decoders/aac/ChannelLayout.h"

#include <array>
#include <cstdint>

namespace decoders::aac {

constexpr int AllSpeakers = 0xffff;

struct OutputOptions {
    AacChannelMode mode = AacChannelMode::AtMostStereo;
    int speakers = AllSpeakers; // a mask of those that are put out
    bool doublesMono = true;    // the listener has been told to expect stereo
};

// The downmix: which of a frame's channels go into each output channel, and with what gain.
class OutputMix {
public:
    OutputMix(const ChannelLayout &layout, const OutputOptions &options) noexcept;

    [[nodiscard]] int channels() const noexcept { return channels_; }
    // Interleaved, up to two frame lengths. `sound` has the samples of the frame's channels, on the scale of
    // 16 bits.
    void write(const std::array<const float *, MostChannels> &sound, int length,
               std::int16_t *output) const noexcept;

private:
    struct Part {
        int channel;
        float gain;
    };
    struct Sum {
        int count = 0;
        std::array<Part, MostChannels> parts{};
    };
    void add(const ChannelLayout::Place *place, float gain = 1) noexcept;
    void mixSurround(const ChannelLayout &layout) noexcept;

    int channels_ = 0;
    std::array<Sum, MostChannels> sums_;
};

} // namespace decoders::aac
