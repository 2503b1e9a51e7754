#pragma once

#include <cstdint>
#include <cstring>

// A SIMD vector of four floats. It has the operators of a float, so a template runs with either.
namespace decoders {

using Float4 [[gnu::vector_size(16)]] = float;

inline Float4 loadFloat4(const float *from) noexcept {
    Float4 value;
    std::memcpy(&value, from, sizeof value);
    return value;
}
template <class Element, class Vector>
inline void store(Element *to, Vector value) noexcept {
    std::memcpy(to, &value, sizeof value);
}

// The nearest 16-bit numbers, full scale being 1.
using Int4 [[gnu::vector_size(16)]] = std::int32_t;
using Short4 [[gnu::vector_size(8)]] = std::int16_t;
inline Short4 toShorts(Float4 value) noexcept {
    // Offset to be positive, where truncation rounds down.
    constexpr Float4 Least{}, Most = Least + 65535;
    value = value * 32768 + 32768.5f;
    value = value > Least ? value : Least;
    value = value < Most ? value : Most;
    return __builtin_convertvector(__builtin_convertvector(value, Int4) - 32768, Short4);
}

// Transposes a 4 x 4 matrix.
inline void transpose(Float4 &a, Float4 &b, Float4 &c, Float4 &d) noexcept {
    const Float4 ab01 = __builtin_shufflevector(a, b, 0, 4, 1, 5),
                 ab23 = __builtin_shufflevector(a, b, 2, 6, 3, 7);
    const Float4 cd01 = __builtin_shufflevector(c, d, 0, 4, 1, 5),
                 cd23 = __builtin_shufflevector(c, d, 2, 6, 3, 7);
    a = __builtin_shufflevector(ab01, cd01, 0, 1, 4, 5);
    b = __builtin_shufflevector(ab01, cd01, 2, 3, 6, 7);
    c = __builtin_shufflevector(ab23, cd23, 0, 1, 4, 5);
    d = __builtin_shufflevector(ab23, cd23, 2, 3, 6, 7);
}

} // namespace decoders
