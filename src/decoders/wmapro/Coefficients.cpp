/*
 * Reads the quantised lines of a channel in two phases. Vector codes give four lines at a time
 * until a long row of zeros shows that the rest is sparse; from there a run-level code places
 * single lines up to an end symbol or the end of the span. The position where the first phase
 * stops is where the second begins. Both need a length that is a power of two.
 */
#include "decoders/wmapro/Coefficients.h"

#include "decoders/Arithmetic.h"
#include "decoders/Float4.h"

namespace decoders::wmapro {

namespace {

using wma::CodeTable;

// The prefixes 0, 10, 110 and 111 choose 8, 16, 24 or 31 bits.
std::uint32_t readLargeValue(BitReader &bits) {
    for (const int width : {8, 16, 24})
        if (!bits.readBit())
            return bits.read(width);
    return bits.read(31);
}

// Null for the escape.
const CodeTable::Values *readVector(BitReader &bits, const CodeTable &table) {
    const auto *const values = &table.values[table.code.read(bits)];
    return values == &table.values.back() ? nullptr : values;
}

// Escaped values count from 100: a prefix of 0 and then 5 in 8 bits make 105. The sum is formed in
// 64 bits and saturated, as 31 bits plus 100 can exceed an int.
int readSingle(BitReader &bits, const WmaTables &tables) {
    const auto *const single = readVector(bits, tables.singles);
    return single ? single->front() : saturate<int>(std::int64_t{100} + readLargeValue(bits));
}

std::array<int, 2> readPair(BitReader &bits, const WmaTables &tables) {
    if (const auto *const pair = readVector(bits, tables.pairs))
        return {(*pair)[0], (*pair)[1]};
    // A braced list is evaluated from left to right, which keeps the singles in the order of the
    // stream.
    return {readSingle(bits, tables), readSingle(bits, tables)};
}

Int4 readQuadruple(BitReader &bits, const WmaTables &tables) {
    if (const auto *const all = readVector(bits, tables.quadruples))
        return Int4{(*all)[0], (*all)[1], (*all)[2], (*all)[3]};
    const auto first = readPair(bits, tables), second = readPair(bits, tables);
    return Int4{first[0], first[1], second[0], second[1]};
}

// Returns how far they reach: to the end of the quadruple with the first long row of zeros.
std::size_t readVectors(BitReader &bits, const WmaTables &tables, std::span<float> lines) {
    // With 2048 lines the ninth zero in a row ends this phase; below 256 lines the first one does.
    const std::size_t mostZeros = lines.size() >> 8;
    std::size_t at = 0, zeros = 0;
    for (bool isSparse = false; at < lines.size() && !isSparse;) {
        // Only what isn't 0 has a sign. No branch asks: it couldn't be foreseen.
        const Int4 magnitudes = readQuadruple(bits, tables);
        const std::uint32_t signs = bits.peek(4);
        int signCount = 0;
        Int4 isPositive{};
        for (int i = 0; i < 4; ++i) {
            const bool isZero = magnitudes[i] == 0;
            // Tests the next unused sign, 1 being positive. Magnitudes 3, 0, 1, 0 with the bits 1
            // and 0 become 3, 0, -1, 0, and two bits are skipped.
            isPositive[i] = signs << signCount & 8;
            signCount += !isZero;
            // The mask is all ones for a zero and 0 otherwise, so the count either grows or starts
            // again.
            zeros = (zeros + 1) & -std::size_t{isZero};
            isSparse |= zeros > mostZeros;
        }
        bits.skip(signCount);
        store(&lines[at], __builtin_convertvector(isPositive ? magnitudes : -magnitudes, Float4));
        at += 4;
    }
    return at;
}

void readRunsAndLevels(BitReader &bits, const CodeTable &table, std::span<float> lines, std::size_t at) {
    const int longRunBits = std::countr_zero(lines.size());
    for (; at < lines.size(); ++at) {
        const int symbol = table.code.read(bits);
        if (symbol == wma::EndOfBlock)
            return;
        std::int64_t level = table.values[symbol][1];
        at += table.values[symbol][0];
        if (symbol == wma::Escape) {
            level = readLargeValue(bits);
            // After an escaped level, 0 means no further run, 10 a run of 1 to 4 in two bits, 110
            // one of at least 4 in as many bits as a line number has, and 111 the end, which drops
            // the level.
            if (bits.readBit()) {
                const bool isLong = bits.readBit();
                if (isLong && bits.readBit())
                    return;
                at += isLong ? bits.read(longRunBits) + 4 : bits.read(2) + 1;
            }
        }
        // A run can lead past the end. The mask then wraps the position, 2050 of 2048 lines
        // becoming 2, so that the write stays inside, and the loop ends.
        lines[at & (lines.size() - 1)] = static_cast<float>((2 * bits.readBit() - 1) * level);
    }
}

} // namespace

[[gnu::flatten]] void readCoefficients(BitReader &bits, const WmaTables &tables, std::span<float> lines) {
    BitReader copy = bits; // stays in registers
    // The bit that chooses the run-level table comes before the vectors, although the table is
    // used after them.
    const CodeTable &runLevel = tables.proCoefficients[copy.read(1)];
    readRunsAndLevels(copy, runLevel, lines, readVectors(copy, tables, lines));
    bits = copy;
}

} // namespace decoders::wmapro
