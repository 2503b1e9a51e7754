#include "decoders/Arithmetic.h"
#include "decoders/flac/FlacSubframe.h"

#include <bit>

namespace {

using decoders::BitReader;
using decoders::unfold;

// A Rice code whose quotient is too long for one 64-bit load. The data may end in the middle of it.
std::uint32_t readLongRice(BitReader &bits, int parameter) {
    std::uint32_t quotient = 0;
    while (bits.peek(32) == 0 && bits.bitsLeft() > 0) {
        bits.skip(32);
        quotient += 32;
    }
    const int zeros = std::countl_zero(bits.peek(32));
    bits.skip(static_cast<std::size_t>(zeros) + 1);
    return (quotient + static_cast<std::uint32_t>(zeros)) << parameter | bits.read(parameter);
}

void readRicePartition(BitReader &bits, std::span<std::int32_t> samples, int parameter) {
    // One 64-bit load gives several Rice codes. Taking the same number out of each, as many as almost always
    // fit, keeps the loop predictable.
    constexpr int WindowBits = 57;
    const int perWindow = WindowBits / (parameter + 6);
    auto *next = samples.data();
    auto *const end = next + samples.size();
    while (next != end) {
        auto window = bits.window();
        int used = 0;
        for (auto *const stop = next + std::min<std::ptrdiff_t>(perWindow, end - next); next != stop;
             ++next) {
            const int zeros = std::countl_zero(window | 1);
            const int length = zeros + 1 + parameter;
            if (used + length > WindowBits) [[unlikely]]
                break;
            // The one that ends the quotient is read with the low bits and counts 2^parameter.
            const auto low = static_cast<std::uint32_t>(window << zeros >> (63 - parameter));
            *next = unfold((static_cast<std::uint32_t>(zeros - 1) << parameter) + low);
            window <<= length;
            used += length;
        }
        bits.skip(static_cast<std::size_t>(used));
        if (used == 0) [[unlikely]] {
            if (bits.bitsLeft() == 0)
                return;
            *next++ = unfold(readLongRice(bits, parameter));
        }
    }
}

} // namespace

int flacDecodeResidual(BitReader &bits, std::span<std::int32_t> samples, int order) {
    const auto method = bits.read(2);
    if (method > 1)
        return -1;
    const int parameterBits = method == 0 ? 4 : 5;
    const int escape = (1 << parameterBits) - 1;
    const auto partitions = std::size_t{1} << bits.read(4);
    const auto partitionSize = samples.size() / partitions;
    if (partitionSize * partitions != samples.size() || partitionSize < static_cast<std::size_t>(order))
        return -1;

    auto done = static_cast<std::size_t>(order);
    for (std::size_t i = 1; i <= partitions && bits.overrun() == 0; ++i) {
        const auto partition = samples.subspan(done, i * partitionSize - done);
        const auto parameter = static_cast<int>(bits.read(parameterBits));
        if (parameter == escape) {
            const auto width = static_cast<int>(bits.read(5));
            for (auto &sample : partition)
                sample = width == 0 ? 0 : bits.readSigned(width);
        } else {
            readRicePartition(bits, partition, parameter);
        }
        done += partition.size();
    }
    return 0;
}
