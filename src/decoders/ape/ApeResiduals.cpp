#include "decoders/ape/ApeResiduals.h"

#include "decoders/Arithmetic.h"

#include <algorithm>
#include <array>
#include <bit>

namespace {

constexpr std::uint32_t Symbols = 64;
constexpr std::uint32_t Total = 65536; // What the frequencies of all symbols add up to.

// The symbols of a number's upper part. All from some symbol on are equally rare.
struct SymbolTable {
    std::array<std::uint32_t, Symbols + 1> cumulative{};
    std::array<std::uint8_t, Total / 256> firstOf{}; // By the upper byte of a value.

    template <std::size_t Count>
    constexpr explicit SymbolTable(const std::uint32_t (&start)[Count]) {
        std::copy_n(start, Count, cumulative.begin());
        for (std::size_t i = Count; i <= Symbols; ++i)
            cumulative[i] = cumulative[i - 1] + 1;
        std::uint8_t symbol = 0;
        for (std::uint32_t i = 0; i < firstOf.size(); ++i) {
            while (cumulative[symbol + 1u] <= 256 * i)
                ++symbol;
            firstOf[i] = symbol;
        }
    }
};

constexpr SymbolTable Table({0,     19578, 36160, 48417, 56323, 60899, 63265, 64435, 64971, 65232,
                             65351, 65416, 65447, 65466, 65476, 65482, 65485, 65488, 65490, 65491});
constexpr SymbolTable OlderTable({0,     14824, 28224, 39348, 47855, 53994, 58171, 60926,
                                  62682, 63786, 64463, 64878, 65126, 65276, 65365, 65419,
                                  65450, 65469, 65480, 65487, 65491, 65493});
static_assert(Table.cumulative.back() == Total && OlderTable.cumulative.back() == Total);

// The last symbol announces an upper part that stands by itself.
constexpr std::uint32_t Escape = Symbols - 1;

std::uint32_t readSymbol(ApeRangeDecoder &range, const SymbolTable &table, bool &possible) {
    auto value = range.peek16();
    possible &= value < Total;
    value = std::min(value, Total - 1);
    std::uint32_t symbol = table.firstOf[value / 256];
    while (table.cumulative[symbol + 1] <= value)
        ++symbol;
    const auto first = table.cumulative[symbol];
    range.keep(first, table.cumulative[symbol + 1] - first);
    return symbol;
}

std::uint32_t readValue(ApeRangeDecoder &range, const ApeResidualSize &size, bool &possible) {
    const auto unit = std::max(size.sum / 32, 1u);
    auto units = readSymbol(range, Table, possible);
    if (units == Escape) [[unlikely]] {
        units = range.readBits(16) << 16;
        units |= range.readBits(16);
    }
    std::uint32_t rest;
    if (unit < Total) [[likely]] {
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
    auto upper = readSymbol(range, OlderTable, possible);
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
