/*
 * Pins down the results of integer helpers in cases where plain C++ arithmetic would overflow,
 * shift too far or convert out of range.
 */
#include "decoders/Arithmetic.h"

#include <cmath>
#include <gtest/gtest.h>

using namespace decoders;

namespace {
constexpr auto Max = std::numeric_limits<std::int32_t>::max();
constexpr auto Min = std::numeric_limits<std::int32_t>::min();
} // namespace

TEST(Arithmetic, wraps) {
    EXPECT_EQ(wrappingAdd(Max, 1), Min);
    EXPECT_EQ(wrappingSubtract(Min, 1), Max);
    // The product is 2^32 + 131073, of which the lowest 32 bits remain.
    EXPECT_EQ(wrappingMultiply(65537, 65537), 131073);
    EXPECT_EQ(wrappingMultiply(Min, -1), Min);
}

TEST(Arithmetic, shiftsByAnyCount) {
    EXPECT_EQ(shiftLeft(-3, 30), 1 << 30);
    EXPECT_EQ(shiftLeft(1, 31), Min);
    EXPECT_EQ(shiftLeft(1, 32), 0);
    EXPECT_EQ(shiftRight(Min, 31), -1);
    // Counts beyond the width leave just the sign: -1 for negative numbers, 0 for others.
    EXPECT_EQ(shiftRight(Min, 32), -1);
    EXPECT_EQ(shiftRight(Max, 40), 0);
    EXPECT_EQ(shiftRight(0xffffffffu, 32), 0u);
    EXPECT_EQ(shiftLeft(std::int64_t{1}, 40), std::int64_t{1} << 40);
}

TEST(Arithmetic, saturates) {
    EXPECT_EQ(saturate<std::int16_t>(32768), 32767);
    EXPECT_EQ(saturate<std::int16_t>(-40000), -32768);
    EXPECT_EQ(saturate<std::int32_t>(std::int64_t{Max} + 1), Max);
    // Fractions are cut towards 0, and NaN, which has no nearest limit, becomes 0.
    EXPECT_EQ(saturate<std::int16_t>(-7.9f), -7);
    EXPECT_EQ(saturate<std::int16_t>(32767.5f), 32767);
    EXPECT_EQ(saturate<std::int32_t>(3e9f), Max);
    EXPECT_EQ(saturate<std::int32_t>(-INFINITY), Min);
    EXPECT_EQ(saturate<std::int32_t>(std::nan("")), 0);
}
