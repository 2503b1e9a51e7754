#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>

namespace decoders::aac {

// One frame of one channel element on its way through spectral band replication. Samples are on the scale of
// 16-bit PCM, 32768 being full scale.
struct SbrFrame {
    // The fill element's payload, beginning with the 4 bits of its extension type (13, or 14 with a
    // checksum). Empty when this frame brought none for the element.
    std::span<const std::uint8_t> data;
    int channels;                      // 1 or 2: what the element has. An LFE channel never gets data.
    int streamChannels;                // what all elements of the frame have together
    bool parametricStereo;             // whether a single channel may become two
    std::array<const float *, 2> core; // 1024 samples a channel
    std::array<float *, 2> output;     // room for 2048 samples each, always for two channels
};

// Spectral band replication for one channel element: gives the core's sound at twice its rate, with the high
// band rebuilt from the data that travel in the fill element behind it, and by parametric stereo two channels
// of one.
//
// A stream's elements all get one when the first such data arrive, and from then on each frame goes through
// it, with data or without, so that the output rate stays doubled. Data that start late find filled filters:
// the frame before is played into the new element first, without data, and its output dropped.
class SbrElement {
public:
    // Null when this rate can't be doubled; the stream then plays its core at the core's rate.
    static std::unique_ptr<SbrElement> create(int coreSampleRate);
    ~SbrElement();

    // How many channels were written, or 0 when the data are damaged: the frame is then lost.
    int process(const SbrFrame &frame);
    // Forgets the headers, after a seek.
    void reset();

private:
    SbrElement();
    struct State;
    std::unique_ptr<State> state_;
};

} // namespace decoders::aac
