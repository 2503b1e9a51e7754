/*
 * Checks the bit reader against a plain loop that picks single bits, highest first, and then tries
 * aligning, skipping and an empty reader. Reading past the end must give zeros while the position
 * keeps counting.
 */
#include "decoders/BitReader.h"

#include <gtest/gtest.h>
#include <random>
#include <vector>

using decoders::BitReader;

TEST(BitReader, readsLikeOneLongNumber) {
    std::mt19937 random(1);
    std::vector<std::uint8_t> bytes(200);
    std::generate(bytes.begin(), bytes.end(), [&] { return static_cast<std::uint8_t>(random()); });

    BitReader reader(bytes.data(), bytes.size());
    std::size_t position = 0;
    // Goes at least 100 bits past the end, to cover reads across it and wholly behind it.
    while (position < 8 * bytes.size() + 100) {
        const int count = static_cast<int>(random() % 33);
        std::uint64_t expected = 0;
        for (int i = 0; i < count; ++i, ++position) {
            const bool bit =
                position < 8 * bytes.size() && (bytes[position / 8] >> (7 - position % 8) & 1) != 0;
            expected = expected << 1 | (bit ? 1 : 0);
        }
        // A copy, so that the signed read starts from the same position.
        BitReader same = reader;
        ASSERT_EQ(reader.peek(count), expected);
        ASSERT_EQ(reader.read(count), expected);
        const auto sign = count > 0 ? std::uint64_t{1} << (count - 1) : 0;
        // Extends the sign: for the three bits 110, 6 ^ 4 is 2, and 2 - 4 is -2.
        ASSERT_EQ(same.readSigned(count), static_cast<std::int64_t>((expected ^ sign) - sign));
        ASSERT_EQ(reader.position(), position);
    }
    EXPECT_EQ(reader.overrun(), position - 8 * bytes.size());
    EXPECT_EQ(reader.bitsLeft(), 0u);
}

TEST(BitReader, alignsAndSkips) {
    const std::uint8_t bytes[] = {0x80, 0x0f, 0xff};
    BitReader reader(bytes, sizeof bytes);
    // At a byte boundary already, so this must not move; the next one goes from bit 1 to 8.
    reader.alignToByte();
    EXPECT_TRUE(reader.readBit());
    reader.alignToByte();
    EXPECT_EQ(reader.position(), 8u);
    reader.skip(4);
    EXPECT_EQ(reader.readSigned(4), -1);
    EXPECT_EQ(reader.bitsLeft(), 8u);
    EXPECT_EQ(reader.overrun(), 0u);
    reader.setPosition(0);
    EXPECT_EQ(reader.read(12), 0x800u);

    BitReader empty;
    EXPECT_EQ(empty.read(32), 0u);
    EXPECT_EQ(empty.overrun(), 32u);
}
