#include "decoders/ape/ApeResiduals.h"

#include "decoders/Arithmetic.h"

#include <algorithm>
#include <array>
#include <bit>

namespace {

constexpr std::uint32_t Symbols = 64;
constexpr std::uint32_t Parts = 65536; // of the range

// The upper part of a number is one of 64 symbols. Entry i is the first part of the range that means symbol
// i; from some symbol on each has just one.
using SymbolTable = std::array<std::uint32_t, Symbols + 1>;

template <std::size_t Count>
constexpr SymbolTable makeTable(const std::uint32_t (&start)[Count]) {
    SymbolTable table{};
    std::copy_n(start, Count, table.begin());
    for (std::size_t i = Count; i <= Symbols; ++i)
        table[i] = table[i - 1] + 1;
    return table;
}

constexpr SymbolTable Table =
    makeTable({0,     19578, 36160, 48417, 56323, 60899, 63265, 64435, 64971, 65232,
               65351, 65416, 65447, 65466, 65476, 65482, 65485, 65488, 65490, 65491});
constexpr SymbolTable OlderTable =
    makeTable({0,     14824, 28224, 39348, 47855, 53994, 58171, 60926, 62682, 63786, 64463,
               64878, 65126, 65276, 65365, 65419, 65450, 65469, 65480, 65487, 65491, 65493});
static_assert(Table.back() == Parts && OlderTable.back() == Parts);

// The last symbol is the escape to an upper part written out in full.
constexpr std::uint32_t Escape = Symbols - 1;

template <const SymbolTable &table>
std::uint32_t readSymbol(ApeRangeDecoder &range, bool &possible) {
    // Comparing with all of the frequent ones is faster than a division or a branch.
    constexpr std::uint32_t Frequent = 7;
    const auto [low, part] = range.split();
    std::uint32_t symbol = 0;
    for (std::uint32_t i = 1; i <= Frequent; ++i)
        symbol += low >= part * table[i];
    if (symbol == Frequent) [[unlikely]] {
        while (symbol < Escape && low >= part * table[symbol + 1])
            ++symbol;
        possible &= low < part * Parts;
    }
    range.keep(table[symbol], table[symbol + 1] - table[symbol]);
    return symbol;
}

std::uint32_t readValue(ApeRangeDecoder &range, const ApeResidualSize &size, bool &possible) {
    const auto unit = std::max(size.sum / 32, 1u);
    auto units = readSymbol<Table>(range, possible);
    if (units == Escape) [[unlikely]] {
        units = range.readBits(16) << 16;
        units |= range.readBits(16);
    }
    std::uint32_t rest;
    if (unit < Parts) [[likely]] {
        rest = range.read(unit);
    } else {
        const int lowBits = static_cast<int>(std::bit_width(unit)) - 16;
        rest = range.read((unit >> lowBits) + 1) << lowBits;
        rest += range.readBits(lowBits);
    }
    return units * unit + rest;
}

std::uint32_t readOlderValue(ApeRangeDecoder &range, const ApeResidualSize &size, bool &possible) {
    auto lowBits = std::max(size.width - 1, 0);
    auto upper = readSymbol<OlderTable>(range, possible);
    if (upper == Escape) [[unlikely]] {
        lowBits = static_cast<int>(range.readBits(5) & 31);
        upper = 0;
    }
    const int firstBits = std::min(lowBits, 16);
    auto value = range.readBits(firstBits);
    if (lowBits > firstBits)
        value |= range.readBits(lowBits - firstBits) << firstBits;
    return value + (upper << lowBits);
}

// The width comes after the sum, by one bit at a time.
void followWidth(ApeResidualSize &size) {
    if (size.width > 0 && size.sum >> (size.width + 4) == 0)
        --size.width;
    else if (size.width < 27 && size.sum >> (size.width + 5) != 0)
        ++size.width;
}

// With all calls inlined, what is decoded stays in registers.
template <bool Older>
[[gnu::flatten]] bool readResiduals(ApeRangeDecoder &source, std::span<std::int32_t> left,
                                    ApeResidualSize &leftSize, std::span<std::int32_t> right,
                                    ApeResidualSize &rightSize) {
    auto range = source;
    bool possible = true;
    const auto next = [&](ApeResidualSize &size) {
        const auto value = Older ? readOlderValue(range, size, possible) : readValue(range, size, possible);
        size.sum += (value + 1) / 2 - ((size.sum + 16) >> 5);
        if (Older)
            followWidth(size);
        return decoders::wrappingSubtract(0, decoders::unfold(value));
    };
    for (std::size_t i = 0; i < left.size(); ++i) {
        left[i] = next(leftSize);
        if (!right.empty())
            right[i] = next(rightSize);
    }
    source = range;
    return possible;
}

} // namespace

bool apeReadResiduals(ApeRangeDecoder &range, int version, std::span<std::int32_t> left,
                      ApeResidualSize &leftSize, std::span<std::int32_t> right, ApeResidualSize &rightSize) {
    const auto read = version >= 3990 ? readResiduals<false> : readResiduals<true>;
    return read(range, left, leftSize, right, rightSize);
}
