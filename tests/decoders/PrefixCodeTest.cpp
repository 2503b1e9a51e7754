/*
 * Checks that PrefixCode finds symbols by their bits, for codes of 1 to 20 bits, and that it
 * throws on tables that don't form a complete prefix code.
 */
#include "decoders/PrefixCode.h"

#include <gtest/gtest.h>
#include <stdexcept>

using decoders::BitReader;
using decoders::PrefixCode;

TEST(PrefixCode, readsShortAndLongCodes) {
    // 1, 01, 001, ... with the longest two of 20 bits; symbol 3 has no code.
    std::vector<std::uint8_t> lengths;
    std::vector<std::uint32_t> codes;
    for (int zeros = 0; zeros < 20; ++zeros) {
        if (zeros == 3) {
            lengths.push_back(0);
            codes.push_back(0);
        }
        lengths.push_back(static_cast<std::uint8_t>(zeros + 1));
        codes.push_back(1);
    }
    // Twenty zeros complete the code. Without them that path would lead nowhere, which the
    // constructor refuses.
    lengths.push_back(20);
    codes.push_back(0);
    const PrefixCode code(lengths, codes);

    // Read as 1, 001, 00001, 18 zeros and a 1, 1, and 19 zeros and a 1: together 1 + 3 + 5 + 19 +
    // 1 + 20 = 49 bits. Symbols above 3 have one zero less than their number, because 3 takes an
    // index without a code.
    const std::uint8_t bytes[] = {0b10010000, 0b10000000, 0b00000000, 0b00011000, 0, 0, 0b10000000};
    BitReader bits(bytes, sizeof bytes);
    EXPECT_EQ(code.read(bits), 0);
    EXPECT_EQ(code.read(bits), 2);
    EXPECT_EQ(code.read(bits), 5);
    EXPECT_EQ(code.read(bits), 19);
    EXPECT_EQ(code.read(bits), 0);
    EXPECT_EQ(code.read(bits), 20);
    EXPECT_EQ(bits.position(), 49u);
    // Only 7 bits are left, so the other 13 zeros come from beyond the end.
    EXPECT_EQ(code.read(bits), 21);
}

TEST(PrefixCode, refusesBrokenTables) {
    const auto build = [](std::vector<std::uint8_t> lengths, std::vector<std::uint32_t> codes) {
        PrefixCode code(lengths, codes);
    };
    // Complete, as 1/2 + 1/4 + 1/4 = 1. Each of the tables below breaks one rule.
    EXPECT_NO_THROW(build({1, 2, 2}, {0, 2, 3}));
    EXPECT_THROW(build({1, 2}, {0, 2}), std::invalid_argument) << "11 is missing";
    EXPECT_THROW(build({1, 2, 2}, {0, 1, 3}), std::invalid_argument) << "01 begins with 0";
    EXPECT_THROW(build({1, 2, 2}, {0, 2, 7}), std::invalid_argument) << "wider than its length";
    EXPECT_THROW(build({1, 1}, {0}), std::invalid_argument);
    EXPECT_THROW(build({}, {}), std::invalid_argument);
}
