#pragma once

#include "decoders/mpeg/Cosine.h"

#include <array>
#include <cstddef>

// The IMDCTs of Layer III's hybrid filter bank. Each works on floats or on SIMD vectors.
namespace decoders {

// x[n] = sum of x[k] cos(pi k (2n + 1) / 2N), for N = 9 and N = 3.
template <class Value>
inline void mp3Dct9(std::array<Value, 9> &x) {
    constexpr auto C = [](int ninths) { return static_cast<float>(cosine(ninths * Pi / 18)); };
    constexpr float C4 = C(4), C8 = C(8), C3 = C(3), C5 = C(5), C7 = C(7); // cos 20° = cos 40° + cos 80°

    const Value base = x[0] + x[6] * 0.5f, other = x[0] - x[6], middle = x[2] - x[4] - x[8];
    const Value sum24 = x[2] + x[4], sum28 = x[2] + x[8], difference48 = x[4] - x[8];
    const Value even0 = base + sum24 * C4 + sum28 * C8;
    const Value even1 = other + middle * 0.5f;
    const Value even2 = base - difference48 * C4 - sum24 * C8;
    const Value even3 = base - sum28 * C4 + difference48 * C8;

    const Value third = x[3] * C3, sum15 = x[1] + x[5], sum17 = x[1] + x[7], difference57 = x[5] - x[7];
    const Value odd0 = sum15 * C5 + sum17 * C7 + third;
    const Value odd1 = (x[1] - x[5] - x[7]) * C3;
    const Value odd2 = sum17 * C5 - difference57 * C7 - third;
    const Value odd3 = difference57 * C5 + sum15 * C7 - third;

    x = {even0 + odd0, even1 + odd1, even2 + odd2, even3 + odd3, other - middle,
         even3 - odd3, even2 - odd2, even1 - odd1, even0 - odd0};
}
template <class Value>
inline void dct3(std::array<Value, 9> &x) {
    mp3Dct9(x);
}
template <class Value>
inline void dct3(std::array<Value, 3> &x) {
    constexpr auto C1 = static_cast<float>(cosine(Pi / 6));
    const Value even = x[0] + x[2] * 0.5f, odd = x[1] * C1;
    x = {even + odd, x[0] - x[2], even - odd};
}

// 1 / (2 cos(pi (2n + 1) / 4 Size)): what remains to be done when a transform is made from a smaller one.
constexpr double twiddle(std::size_t n, std::size_t size) {
    return 0.5 / cosine(Pi * static_cast<double>(2 * n + 1) / static_cast<double>(4 * size));
}

// The IMDCT of 18 or 6 lines without its last factors, which the windows have: 18 or 6 different values, of
// which imdctSource tells where they go.
template <class Value, std::size_t Size>
inline std::array<Value, Size> foldedImdct(const std::array<Value, Size> &lines) {
    constexpr std::size_t Half = Size / 2;
    constexpr auto Factors = [] {
        std::array<float, Half> factors{};
        for (std::size_t n = 0; n < Half; ++n)
            factors[n] = static_cast<float>(twiddle(n, Half));
        return factors;
    }();
    std::array<Value, Half> even, odd;
    even[0] = lines[0];
    odd[0] = lines[0] + lines[1];
    Value previous = odd[0];
    for (std::size_t i = 1; i < Half; ++i) {
        even[i] = lines[2 * i - 1] + lines[2 * i];
        const Value next = lines[2 * i] + lines[2 * i + 1];
        odd[i] = previous + next;
        previous = next;
    }
    dct3(even);
    dct3(odd);
    std::array<Value, Size> result;
    for (std::size_t n = 0; n < Half; ++n) {
        const Value turned = odd[n] * Factors[n];
        result[n] = even[n] + turned;
        result[Size - 1 - n] = even[n] - turned;
    }
    return result;
}

// Output i of the 2 * size that an IMDCT has is this one of the folded values, with this factor.
struct ImdctSource {
    std::size_t index;
    double factor;
};
constexpr ImdctSource imdctSource(std::size_t i, std::size_t size) {
    const auto half = size / 2;
    const auto index = i < half ? half + i : i < size + half ? size + half - 1 - i : i - size - half;
    return {index, i < half ? twiddle(index, size) : -twiddle(index, size)};
}

} // namespace decoders
