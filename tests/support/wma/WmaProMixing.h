/*
 * Draws a random grouping of the channels and a matrix for each group, and writes both as bits
 * while it changes the spectral lines in place. mixInGroups drives it: it takes a matrix from
 * writeMatrix and has mixLine apply the inverse band by band, so that multiplying by the written
 * matrix gives the old lines back. Bits must be written in the order in which the choices are
 * drawn.
 */
#pragma once

#include "decoders/wmapro/WmaProConfig.h"
#include "support/wma/Encoding.h"

// The channel groups of the tests' WMA Pro encoder.
namespace wmatest {

using Matrix = std::vector<std::vector<double>>;

// Starts from a diagonal of random signs and rotates every pair of rows by an angle of its own:
// four channels take 6 angles of 6 bits, then 4 sign bits. Neither step spoils the orthogonal
// columns that mixLine needs.
inline Matrix writeRotations(BitWriter &bits, int count, Dice &dice) {
    std::vector<int> angles;
    while (std::ssize(angles) < count * (count - 1) / 2)
        bits.write(angles.emplace_back(dice.below(64)), 6);
    Matrix matrix(count, std::vector<double>(count));
    for (int i = 0; i < count; ++i) {
        matrix[i][i] = dice.oneIn(2) ? 1 : -1;
        bits.write(matrix[i][i] > 0, 1);
    }
    const auto sineOf = [](int index) { return std::sin(index * std::numbers::pi / 64); };
    auto angle = angles.begin();
    for (int i = 1; i < count; ++i) {
        for (int x = 0; x < i; ++x, ++angle) {
            // Both values come from the quarter wave of 0 to 32: an angle of 48 gives sineOf(16) =
            // 0.707 and a cosine of -sineOf(16) = -0.707.
            const double sine = sineOf(*angle < 32 ? *angle : 64 - *angle);
            const double cosine = *angle < 32 ? sineOf(32 - *angle) : -sineOf(*angle - 32);
            for (int y = 0; y <= i; ++y) {
                const double a = matrix[x][y], b = matrix[i][y];
                matrix[x][y] = a * sine - b * cosine;
                matrix[i][y] = a * cosine + b * sine;
            }
        }
    }
    return matrix;
}

// The one that the decoder is to apply; empty for none.
inline Matrix writeMatrix(BitWriter &bits, int count, bool isStereo, Dice &dice) {
    constexpr double Root = 181. / 256;
    if (count == 1 || dice.oneIn(4)) {
        bits.write(count == 2 ? 0b11 : 0, count == 2 ? 2 : count > 2);
        return {};
    }
    if (count == 2) {
        bits.write(0, 1);
        const double weight = isStereo ? 1 : Root;
        return {{weight, -weight}, {weight, weight}};
    }
    const bool isCoded = count > 6 || dice.oneIn(2);
    bits.write(0b10 | isCoded, 2);
    if (isCoded)
        return writeRotations(bits, count, dice);
    if (count == 3)
        return {
            {148. / 256, Root, 105. / 256}, {148. / 256, -Root, 105. / 256}, {148. / 256, 0, -209. / 256}};
    Matrix matrix(count);
    for (int i = 0; i < count * count; ++i)
        matrix[i / count].push_back(Tables::matrix(count, i / count, i % count));
    return matrix;
}

// The inverse of a matrix whose columns are orthogonal.
inline void mixLine(Sound &lines, const std::vector<int> &group, const Matrix &matrix, int line) {
    // Kept apart until every column is summed, as each needs the old lines. With the stereo
    // matrix, 3 and 5 become 8 / 2 = 4 and 2 / 2 = 1, which decode to 4 - 1 = 3 and 4 + 1 = 5.
    double mixed[WmaProConfig::MostChannels] = {};
    for (std::size_t column = 0; column < group.size(); ++column) {
        double norm = 0;
        for (std::size_t row = 0; row < group.size(); ++row) {
            mixed[column] += matrix[row][column] * lines[group[row]][line];
            norm += matrix[row][column] * matrix[row][column];
        }
        mixed[column] /= norm;
    }
    for (std::size_t i = 0; i < group.size(); ++i)
        lines[group[i]][line] = mixed[i];
}

inline void mixInGroups(BitWriter &bits, Sound &lines, std::vector<int> ungrouped,
                        const WmaProConfig::SubframeSize &size, Dice &dice) {
    const bool isStereo = lines.size() == 2;
    const Matrix louder{{181. / 128, 0}, {0, 181. / 128}};
    while (!ungrouped.empty()) {
        std::vector<int> group, others;
        for (const int channel : ungrouped) {
            // The last channel always joins, so no group is empty and the loop ends. With fewer
            // than three left all join, and the flag takes no bits.
            const bool joins = ungrouped.size() < 3 || channel == ungrouped.back() || !dice.oneIn(4);
            bits.write(joins, ungrouped.size() < 3 ? 0 : 1);
            (joins ? group : others).push_back(channel);
        }
        ungrouped = others;
        const Matrix matrix = writeMatrix(bits, static_cast<int>(group.size()), isStereo, dice);
        if (matrix.empty())
            continue;
        const bool inAllBands = dice.oneIn(2);
        bits.write(inAllBands, 1);
        for (int band = 0; band < size.bandCount(); ++band) {
            const bool isMixed = inAllBands || dice.oneIn(2);
            bits.write(isMixed, inAllBands ? 0 : 1);
            // In stereo, an unmixed band of a pair with a matrix is still divided by 181 / 128,
            // about 1.41; with more channels it stays as it is.
            for (int i = size.bandOffsets[band]; i < size.bandOffsets[band + 1] && (isMixed || isStereo); ++i)
                mixLine(lines, group, isMixed ? matrix : louder, i);
        }
    }
}

} // namespace wmatest
