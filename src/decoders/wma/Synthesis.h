#pragma once

#include "decoders/Dct4.h"

#include <cstdint>
#include <span>
#include <vector>

namespace decoders::wma {

// From spectra to sound, for all kinds of WMA: the inverse MDCT of blocks that have several lengths, sine
// windows and overlap-add. Two neighbours overlap by the length of the shorter one, so a frame's sound is
// complete only up to its middle: what is put out lies half a frame behind.
class Synthesis {
public:
    Synthesis() = default;
    // Both lengths are powers of two from 32 on.
    Synthesis(int channels, int frameLength, int shortestBlock);

    // The block that begins at this place in the frame, not normalised:
    // y[n] = sum of lines[k] cos(pi / length (n + 1/2 + length / 2)(k + 1/2)). The lines are used up.
    void addBlock(int channel, int start, std::span<float> lines, int previousLength) noexcept;
    // A frame's worth of one channel, once all its blocks are added.
    [[nodiscard]] std::span<const float> sound(int channel) const noexcept;
    void nextFrame() noexcept;
    void silence() noexcept; // after a damaged frame: nothing of it is heard

private:
    struct BlockSize {
        Dct4 transform;
        std::vector<float> window; // the rising half
    };
    [[nodiscard]] BlockSize &sizeOf(int length) noexcept;

    int frameLength_ = 0;
    std::vector<BlockSize> sizes_; // the whole frame, its half, and so on
    // One and a half frames of each channel. The end of the last block still has its aliasing folded in.
    std::vector<std::vector<float>> channels_;
};

// The nearest 16-bit number; halves go away from 0.
[[nodiscard]] inline std::int16_t roundedSample(float value) noexcept {
    value += __builtin_copysignf(0.5f, value);
    value = value > -32768.f ? value : -32768.f;
    return static_cast<std::int16_t>(value < 32767.f ? value : 32767.f);
}

} // namespace decoders::wma
