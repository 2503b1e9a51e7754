/*
 * Turns a spectrum into levels from 0 to 100 and sums them up as one energy.
 * computeSpectrumLevels() both reads and writes the levels, because they fall gradually from their
 * last values, so a caller must keep the same array from frame to frame.
 */
#include "player-screens/visuals/SpectrumLevels.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

namespace {

// A band's level is the number of these that lie below its sum.
constexpr std::array<int, 100> LevelThresholds = {
    0,     4,     14,    30,    54,    82,    118,   162,   210,   264,   330,   398,   472,   554,   644,
    738,   839,   948,   1052,  1102,  1140,  1192,  1240,  1320,  1380,  1508,  1648,  1798,  1938,  2100,
    2257,  2307,  2364,  2420,  2480,  2510,  2548,  2728,  2916,  3112,  3315,  3527,  3746,  3972,  4208,
    4451,  4702,  4862,  4892,  4920,  4950,  5008,  5056,  5339,  5632,  5935,  6248,  6572,  6907,  7253,
    7610,  7878,  7904,  7998,  8062,  8120,  8194,  8615,  9051,  9511,  9978,  10452, 10960, 11466, 11902,
    11980, 12012, 12068, 12128, 12796, 13421, 14105, 14814, 15500, 16313, 17104, 17923, 18020, 18134, 18297,
    19138, 20447, 21596, 22795, 24047, 26674, 28197, 29127, 30203, 32767};
constexpr std::size_t NarrowBands = 64; // of one value of the spectrum; those above take two

} // namespace

bool computeSpectrumLevels(std::span<int> levels, std::span<const std::int16_t> spectrum) {
    const auto count = levels.size();
    // Two levels are needed because levels[0] is smoothed with levels[1]. 32 bands take 32 values,
    // 128 take 256 - 64 = 192. On failure the levels stay untouched.
    if (count < 2 || spectrum.size() < 2 * count - std::min(count, NarrowBands))
        return false;
    auto value = spectrum.begin();
    for (std::size_t band = 0; band < count; ++band) {
        int sum = *value++;
        if (band >= NarrowBands)
            sum += *value++;
        // A sum of 30 has 0, 4 and 14 below it and gives 3; sums of 0 or less give 0, those above
        // 32767 give 100.
        const auto reached =
            static_cast<int>(std::ranges::lower_bound(LevelThresholds, sum) - LevelThresholds.begin());
        int &level = levels[band];
        // Low bands jump up at once and fall by 6 or 5 a call; higher ones go two thirds of the
        // way. From 60 in silence, a low band drops to 54 and a high one to 57.
        if (band <= 20)
            level = std::max(level - (band <= 10 ? 6 : 5), reached);
        else
            level = (level + 2 * std::max(level - 4, reached)) / 3;
    }
    // Smoothing runs upwards and uses the neighbour already smoothed, so a peak trails off to the
    // right: 30, 0, 0 becomes 20, 6, 2.
    levels[0] = (levels[1] + 2 * levels[0]) / 3;
    for (std::size_t band = 1; band < count; ++band)
        levels[band] = (levels[band - 1] + 2 * levels[band]) / 3;
    return true;
}

// The root of the summed squares, so it grows with the number of bands as well: 32 levels of 10
// give about 56.6.
double energyOfLevels(std::span<const int> levels) {
    return std::sqrt(std::inner_product(levels.begin(), levels.end(), levels.begin(), 0.0));
}
