/*
 * Encodes random numbers with a range coder and checks that the APE reader gets them back, for
 * both ways of writing them. The encoder keeps the whole code as one long number in `digits_`;
 * each write adds to it and narrows `range_`. The test tracks the running sum and width just as
 * the reader must, since they decide how the next number is split.
 */
#include "decoders/ape/ApeResiduals.h"

#include <gtest/gtest.h>

#include <array>
#include <bit>
#include <cstdlib>
#include <random>
#include <vector>

namespace {

// The opposite of ApeRangeDecoder.
class RangeEncoder {
public:
    // One of `count` values that are all as likely.
    void write(std::uint32_t value, std::uint32_t count) {
        grow();
        narrow(range_ / count, value, 1);
    }
    void writeBits(std::uint32_t value, int bits) { write(value, 1u << bits); }
    // `count` of 65536 values mean the same.
    void writeShare(std::uint32_t first, std::uint32_t count) {
        grow();
        narrow(range_ >> 16, first, count);
    }

    // In words, each from its last byte to its first.
    std::vector<std::uint8_t> finish() {
        // Appends at least 9 zeros and rounds to whole words: 6 digits become 16.
        digits_.resize((digits_.size() + 12) & ~std::size_t{3});
        std::vector<std::uint8_t> bytes(digits_.size());
        // Shifts by one bit, as the first digit has only 7. The first byte of the code stays 0,
        // and ^ 3 turns the bytes of each word around: 1 goes to 2, 4 to 7.
        for (std::size_t i = 0; i + 2 < bytes.size(); ++i)
            bytes[(i + 1) ^ 3] = static_cast<std::uint8_t>(digits_[i] << 1 | digits_[i + 1] >> 7);
        return bytes;
    }

private:
    void grow() {
        // Leaves the range above 2^23, so dividing it by 65536 still gives at least 128.
        for (; range_ <= 1u << 23; range_ <<= 8)
            digits_.push_back(0);
    }
    void narrow(std::uint32_t unit, std::uint32_t first, std::uint32_t count) {
        range_ = unit * count;
        std::uint64_t carry = std::uint64_t{unit} * first;
        // Adds from the last digit backwards for as long as something is carried.
        for (std::size_t i = digits_.size(); carry > 0; carry >>= 8) {
            carry += digits_[--i];
            digits_[i] = static_cast<std::uint8_t>(carry);
        }
    }

    std::vector<std::uint8_t> digits_{0}; // the first has 7 bits, the others 8
    std::uint32_t range_ = 128;
};

constexpr std::uint32_t Escape = 65535;

void write(RangeEncoder &encoder, std::uint32_t value, std::uint32_t sum) {
    constexpr std::array<std::uint32_t, 5> Shares{0, 19578, 36160, 48417, 56323};
    // A sum of 16384 gives a unit of 512, so 1300 is written as 2 units and a rest of 276.
    const auto unit = std::max(sum / 32, 1u), units = value / unit, rest = value % unit;
    if (units < 4) {
        encoder.writeShare(Shares[units], Shares[units + 1] - Shares[units]);
    } else {
        encoder.writeShare(Escape, 1);
        encoder.writeBits(units >> 16, 16);
        encoder.writeBits(units & 0xffff, 16);
    }
    int lowBits = 0;
    while (unit >> lowBits >= 65536)
        ++lowBits;
    // One more value when bits are cut off: a unit of 100001 becomes 50000, but a rest of 100000
    // becomes 50000 too.
    encoder.write(rest >> lowBits, (unit >> lowBits) + (lowBits > 0 ? 1 : 0));
    if (lowBits > 0)
        encoder.writeBits(rest & ((1u << lowBits) - 1), lowBits);
}

void writeOlder(RangeEncoder &encoder, std::uint32_t value, int width) {
    constexpr std::array<std::uint32_t, 5> Shares{0, 14824, 28224, 39348, 47855};
    int lowBits = std::max(width - 1, 0);
    // With width 10, 1300 is 2 and 9 low bits of 276. 3000 would be 5, so it is escaped and
    // written whole with its length of 12 bits.
    if (const auto upper = value >> lowBits; upper < 4) {
        encoder.writeShare(Shares[upper], Shares[upper + 1] - Shares[upper]);
    } else {
        lowBits = static_cast<int>(std::bit_width(value));
        encoder.writeShare(Escape, 1);
        encoder.writeBits(static_cast<std::uint32_t>(lowBits), 5);
    }
    const int first = std::min(lowBits, 16);
    encoder.writeBits(value & ((1u << first) - 1), first);
    if (lowBits > 16)
        encoder.writeBits(value >> 16 & ((1u << (lowBits - 16)) - 1), lowBits - 16);
}

} // namespace

// From silence to far more than the samples have, where numbers are written in other ways.
TEST(ApeResiduals, readsNumbersOfEverySize) {
    std::mt19937 random(1);
    std::vector<std::int32_t> expected;
    for (const int bits : {0, 1, 5, 12, 26, 21, 3, 18, 0})
        for (int i = 0; i < 200; ++i)
            expected.push_back(static_cast<std::int32_t>(random() >> 1 & ((1u << bits) - 1)) *
                               (random() % 2 == 0 ? 1 : -1));

    for (const int version : {3990, 3980}) {
        SCOPED_TRACE(version);
        RangeEncoder encoder;
        // These starting values have to agree with those of a fresh ApeResidualSize.
        std::uint32_t sum = 16384;
        int width = 10;
        for (const auto residual : expected) {
            const auto size = static_cast<std::uint32_t>(std::abs(residual));
            // Here positive numbers are the odd ones: 1, -1, 2 become 1, 2, 3.
            const auto value = residual > 0 ? 2 * size - 1 : 2 * size;
            if (version == 3990)
                write(encoder, value, sum);
            else
                writeOlder(encoder, value, width);
            // (value + 1) / 2 is the size again, so the sum settles near 32 times the average
            // size.
            sum += (value + 1) / 2 - ((sum + 16) >> 5);
            // Keeps the sum between 16 and 32 times 2^width, but moves just one step per number,
            // so the width can lag behind a jump.
            if (sum < (width == 0 ? 0 : 16ull << width))
                --width;
            else if (sum >= 32ull << width)
                ++width;
        }
        const auto bytes = encoder.finish();
        ApeRangeDecoder range(bytes, 0);
        range.start();
        ApeResidualSize size;
        std::vector<std::int32_t> residuals(expected.size());
        EXPECT_TRUE(apeReadResiduals(range, version, residuals, size, {}, size));
        EXPECT_TRUE(residuals == expected);
        EXPECT_LE(range.position(), bytes.size());
    }
}
