/*
 * Turns the lines of one block at a time into samples and joins them to the block before. Each
 * channel's buffer starts with the half frame left over from the last frame, so blocks are written
 * half a frame in. This holds only if all blocks of a frame are added first, then the sound is
 * taken, and nextFrame comes last.
 */
#include "decoders/wma/Synthesis.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>

namespace decoders::wma {

Synthesis::Synthesis(int channels, int frameLength, int shortestBlock)
    : frameLength_(frameLength), channels_(channels, std::vector<float>(frameLength * 3 / 2)) {
    for (int length = frameLength; length >= shortestBlock; length /= 2) {
        std::vector<float> window(length);
        for (int i = 0; i < length; ++i)
            window[i] = static_cast<float>(std::sin((i + 0.5) * std::numbers::pi / (2 * length)));
        sizes_.push_back({Dct4(length, -1), std::move(window)});
    }
}

Synthesis::BlockSize &Synthesis::sizeOf(int length) noexcept {
    // Each entry has half the length of the one before, so 2048 / 512 = 4 leads to entry 2.
    return sizes_[std::countr_zero(static_cast<unsigned>(frameLength_ / length))];
}

void Synthesis::addBlock(int channel, int start, std::span<float> lines, int previousLength) noexcept {
    // The middle half of the inverse MDCT is the negated DCT-IV, read backwards. The rest mirrors it.
    const auto length = static_cast<int>(lines.size());
    float *const border = channels_[channel].data() + frameLength_ / 2 + start;
    sizeOf(length).transform.transform(lines.data(), lines.data());
    std::ranges::reverse_copy(lines, border);

    // Unfolding both sides of the border cancels their aliasing.
    const int half = std::min(length, previousLength) / 2;
    // The window spans just the overlap: with 2048 before and 512 now, 256 samples on either side
    // change and the others stay as they are. The two weights are the sine and cosine of one
    // angle, so their squares add up to 1.
    const float *const middle = sizeOf(2 * half).window.data() + half;
    for (int i = 0; i < half; ++i) {
        const float before = border[-1 - i], after = border[i];
        const float strong = middle[i], weak = middle[-1 - i];
        border[-1 - i] = before * strong - after * weak;
        border[i] = after * strong + before * weak;
    }
}

std::span<const float> Synthesis::sound(int channel) const noexcept {
    return std::span(channels_[channel]).first(frameLength_);
}

void Synthesis::nextFrame() noexcept {
    // What lies behind the copied half frame needs no clearing, since addBlock overwrites it
    // before reading it.
    for (auto &samples : channels_)
        std::copy(samples.begin() + frameLength_, samples.end(), samples.begin());
}

void Synthesis::silence() noexcept {
    for (auto &samples : channels_)
        std::ranges::fill(samples, 0.f);
}

} // namespace decoders::wma
