#pragma once

#include "decoders/mpeg/Cosine.h"

#include <array>
#include <cstddef>

namespace decoders {

// The DCT-II of the polyphase filter bank: x[n] = sum of x[k] cos(pi n (2k + 1) / 2 Size), for floats or SIMD
// vectors. Sums and differences of mirrored inputs lead to two transforms of half the size.
template <class Value, std::size_t Size>
inline void cosineTransform(std::array<Value, Size> &x) {
    constexpr std::size_t Half = Size / 2;
    constexpr auto Factors = [] {
        std::array<float, Half> factors{};
        for (std::size_t i = 0; i < Half; ++i)
            factors[i] = static_cast<float>(
                0.5 / cosine(Pi * static_cast<double>(2 * i + 1) / static_cast<double>(2 * Size)));
        return factors;
    }();
    std::array<Value, Half> even, odd;
    for (std::size_t i = 0; i < Half; ++i) {
        even[i] = x[i] + x[Size - 1 - i];
        odd[i] = (x[i] - x[Size - 1 - i]) * Factors[i];
    }
    if constexpr (Half > 1) {
        cosineTransform(even);
        cosineTransform(odd);
    }
    for (std::size_t i = 0; i < Half; ++i) {
        x[2 * i] = even[i];
        x[2 * i + 1] = i + 1 < Half ? odd[i] + odd[i + 1] : odd[i];
    }
}

template <class Value>
inline void mp3Dct32(std::array<Value, 32> &x) {
    cosineTransform(x);
}

} // namespace decoders
