#pragma once

#include <algorithm>
#include <concepts>
#include <cstdint>
#include <limits>
#include <type_traits>

// Integer arithmetic whose result is fixed for every operand,
// where the plain operators of C++ would be undefined.
namespace decoders {

// Modulo 2^32.
[[nodiscard]] constexpr std::int32_t wrappingAdd(std::int32_t a, std::int32_t b) noexcept {
    return static_cast<std::int32_t>(static_cast<std::uint32_t>(a) + static_cast<std::uint32_t>(b));
}
[[nodiscard]] constexpr std::int32_t wrappingSubtract(std::int32_t a, std::int32_t b) noexcept {
    return static_cast<std::int32_t>(static_cast<std::uint32_t>(a) - static_cast<std::uint32_t>(b));
}
[[nodiscard]] constexpr std::int32_t wrappingMultiply(std::int32_t a, std::int32_t b) noexcept {
    return static_cast<std::int32_t>(static_cast<std::uint32_t>(a) * static_cast<std::uint32_t>(b));
}

// Shifts by any count from 0: whatever leaves the word is lost, and a right shift ends at 0 or -1.
template <std::integral T>
[[nodiscard]] constexpr T shiftLeft(T value, int count) noexcept {
    using Unsigned = std::make_unsigned_t<T>;
    return count >= std::numeric_limits<Unsigned>::digits
               ? T{0}
               : static_cast<T>(static_cast<Unsigned>(value) << count);
}
template <std::integral T>
[[nodiscard]] constexpr T shiftRight(T value, int count) noexcept {
    constexpr int Width = std::numeric_limits<std::make_unsigned_t<T>>::digits;
    if (count >= Width)
        return value < 0 ? static_cast<T>(-1) : T{0};
    return static_cast<T>(value >> count);
}

// -1, 0 or 1.
[[nodiscard]] constexpr std::int32_t signOf(std::int32_t value) noexcept {
    return (value > 0) - (value < 0);
}

// Zigzag decoding: 0, 1, 2, 3, 4 ... stand for 0, -1, 1, -2, 2 ...
[[nodiscard]] constexpr std::int32_t unfold(std::uint32_t folded) noexcept {
    return static_cast<std::int32_t>(folded >> 1 ^ (0 - (folded & 1)));
}

// The nearest value that the narrower type can hold. NaN gives 0.
template <std::integral To, std::integral From>
[[nodiscard]] constexpr To saturate(From value) noexcept {
    static_assert(sizeof(From) >= sizeof(To) && std::is_signed_v<From> && std::is_signed_v<To>);
    return static_cast<To>(
        std::clamp<From>(value, std::numeric_limits<To>::min(), std::numeric_limits<To>::max()));
}
template <std::integral To, std::floating_point From>
[[nodiscard]] constexpr To saturate(From value) noexcept {
    // The upper limit itself may not exist as a floating-point number, the power of two above it does.
    constexpr From Lowest = static_cast<From>(std::numeric_limits<To>::min());
    constexpr From Beyond = static_cast<From>(std::numeric_limits<To>::max() / 2 + 1) * 2;
    if (value >= Beyond)
        return std::numeric_limits<To>::max();
    if (value <= Lowest)
        return std::numeric_limits<To>::min();
    return value == value ? static_cast<To>(value) : To{0};
}

} // namespace decoders
