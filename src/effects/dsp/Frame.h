#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

namespace effects {

// The left and the right sample of one moment, in the scale of 16-bit samples. A SIMD pair.
using Frame = double __attribute__((vector_size(2 * sizeof(double))));

constexpr Frame Unity = {1, 1};

constexpr double Loudest = 32767;
constexpr double QuietestBelowZero = -32768;

// What the effects work on at a time.
constexpr std::size_t BlockFrames = 256;
using Block = std::array<Frame, BlockFrames>;

template <typename Values>
Values larger(Values a, Values b) {
    return a > b ? a : b;
}
template <typename Values>
Values smaller(Values a, Values b) {
    return a < b ? a : b;
}
template <typename Values>
Values magnitude(Values a) {
    return larger(a, -a);
}

inline Frame clipped(Frame frame) {
    return larger(smaller(frame, Frame{Loudest, Loudest}), Frame{QuietestBelowZero, QuietestBelowZero});
}

// A filter that decays in silence would end at denormals, which are very slow.
template <typename Values>
Values withoutDust(Values values) {
    const Values dust = Values{} + 1e-15F;
    return magnitude(values) < dust ? Values{} : values;
}

} // namespace effects
