/*
 * Turns the range codes of the stream into a complete band layout, or into nothing if they don't
 * fit together. The codes and the output rate first give a start and a stop, between which a
 * master list of borders is laid out. The envelope bands come from the part of that list above the
 * crossover, and the noise bands are groups of the low-resolution ones. Patches are then planned
 * on the master borders, and the limiter bands come last, because they need the patches' ends.
 */
#include "decoders/aac/sbr/FrequencyBands.h"

#include "decoders/aac/sbr/QmfFilterBank.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace decoders::aac {

namespace {

// The ends of the range in QMF subbands, by code.
struct RangeTable {
    int lowestRate; // of the output
    std::array<std::uint8_t, 16> start;
    std::array<std::uint8_t, 14> stop;
};
constexpr RangeTable RangeTables[] = {
    {96000,
     {5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 16, 18, 20, 23, 27, 31},
     {13, 15, 17, 19, 21, 24, 27, 31, 35, 39, 44, 50, 57, 64}},
    {88200,
     {5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 16, 18, 20, 23, 27, 31},
     {15, 17, 19, 21, 23, 26, 29, 33, 37, 41, 46, 51, 57, 64}},
    {64000,
     {6, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 19, 21, 23, 26, 30},
     {20, 22, 24, 26, 28, 31, 34, 37, 41, 45, 49, 54, 59, 64}},
    {48000,
     {7, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 20, 22, 24, 27, 31},
     {21, 23, 25, 27, 29, 32, 35, 38, 41, 45, 49, 54, 59, 64}},
    {44100,
     {8, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 21, 23, 25, 28, 32},
     {23, 25, 27, 29, 31, 34, 37, 40, 43, 47, 51, 55, 59, 64}},
    {32000,
     {10, 12, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 25, 27, 29, 32},
     {32, 34, 36, 38, 40, 42, 44, 46, 49, 52, 55, 58, 61, 64}},
    {24000,
     {11, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 25, 27, 29, 32},
     {32, 34, 36, 38, 40, 42, 44, 46, 49, 52, 55, 58, 61, 64}},
    {22050,
     {12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 26, 28, 30},
     {35, 36, 38, 40, 42, 44, 46, 48, 50, 52, 55, 58, 61, 64}},
    {16000,
     {16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, 28, 29, 30, 31},
     {48, 49, 50, 51, 52, 53, 54, 55, 56, 57, 58, 60, 62, 64}},
};

// The last two codes have no table entry and are multiples of the start instead: start 10 with
// code 14 gives 20.
int stopOf(int code, int start, const RangeTable &table) {
    constexpr int TwiceStart = 14, ThreeTimesStart = 15;
    const int stop = code == ThreeTimesStart ? 3 * start : code == TwiceStart ? 2 * start : table.stop[code];
    return std::min(stop, QmfBands);
}

// The count is kept even. A wide range of 13 subbands gets 6 bands of 2, and the one left over
// widens the top band to 3. With 14 subbands there are 8 bands, two too wide in sum, so the lowest
// two shrink to 1.
std::vector<int> equalWidths(int start, int stop, bool isWide) {
    const int width = isWide ? 2 : 1;
    const int count = isWide ? 2 * ((stop - start + 2) / 4) : 2 * ((stop - start) / 2);
    // A stop below the start would make the count negative; it gives no bands instead, which
    // masterBorders passes on as a failure.
    std::vector widths(static_cast<std::size_t>(std::max(count, 0)), width);
    // What is left over goes to the uppermost bands, what is missing to the lowest.
    int rest = stop - start - count * width;
    for (auto band = widths.rbegin(); rest > 0 && band != widths.rend(); ++band, --rest)
        ++*band;
    for (auto band = widths.begin(); rest < 0 && band != widths.end(); ++band, ++rest)
        --*band;
    return widths;
}

// Of bands that all have the same ratio between their ends, in ascending order.
std::vector<int> growingWidths(int start, int stop, double bandsPerOctave) {
    const double ratio = static_cast<double>(stop) / start;
    const int count = 2 * static_cast<int>(bandsPerOctave * std::log2(ratio) / 2 + 0.5);
    std::vector<int> widths;
    int border = start;
    for (int i = 1; i <= count; ++i) {
        // Each border is rounded from the exact curve, not added up from rounded widths, so errors
        // don't pile up and the last border meets the stop. From 10 to 20 with 8 bands the widths
        // are 1, 1, 1, 1, 1, 2, 1, 2.
        const int next = static_cast<int>(start * std::pow(ratio, static_cast<double>(i) / count) + 0.5);
        widths.push_back(next - border);
        border = next;
    }
    // Rounding can put a wider band below a narrower one; sorting restores the order without
    // changing the sum.
    std::sort(widths.begin(), widths.end());
    return widths;
}

std::vector<int> widthsOfTwoRegions(int start, int stop, double bandsPerOctave, bool isWide) {
    constexpr double Widening = 1.3;
    const int middle = 2 * start;
    auto widths = growingWidths(start, middle, bandsPerOctave);
    auto upper = growingWidths(middle, stop, isWide ? bandsPerOctave / Widening : bandsPerOctave);
    // Widths shouldn't drop where the regions meet, so the narrowest upper band takes subbands
    // from the widest. After a lower width of 4, the upper widths 2, 5, 8 become 4, 5, 6. Taking
    // at most half their difference keeps the first from outgrowing the last, and the sum stays
    // the same.
    if (!widths.empty() && !upper.empty() && upper.front() < widths.back()) {
        const int change = std::min((upper.back() - upper.front()) / 2, widths.back() - upper.front());
        upper.front() += change;
        upper.back() -= change;
        std::sort(upper.begin(), upper.end());
    }
    widths.insert(widths.end(), upper.begin(), upper.end());
    return widths;
}

// All borders from the start of the range to its end, before the crossover is applied.
std::vector<int> masterBorders(const SbrRange &range, int start, int stop) {
    constexpr double BandsPerOctave[] = {12, 10, 8};
    std::vector<int> widths;
    if (range.scale == 0)
        widths = equalWidths(start, stop, range.isWide);
    else if (stop * 10000 > start * 22449)
        widths = widthsOfTwoRegions(start, stop, BandsPerOctave[range.scale - 1], range.isWide);
    else if (stop > start)
        widths = growingWidths(start, stop, BandsPerOctave[range.scale - 1]);
    // Too many bands for a short range round to widths of 0, for example 12 bands between 8 and
    // 16. One such band rejects the whole list.
    if (widths.empty() || *std::min_element(widths.begin(), widths.end()) < 1)
        return {};
    std::vector borders{start};
    for (const int width : widths)
        borders.push_back(borders.back() + width);
    return borders;
}

void makeNoiseBands(FrequencyBands &bands, int bandsPerOctave) {
    const auto &low = bands.envelope[0];
    const double octaves = std::log2(static_cast<double>(bands.first + bands.count) / bands.first);
    const int count = std::clamp(static_cast<int>(bandsPerOctave * octaves + 0.5), 1, MostNoiseBands);
    bands.noise.start[0] = low.start[0];
    for (int i = 0, border = 0; i < count; ++i) {
        // Shares the low-resolution bands out as evenly as whole numbers allow, with the larger
        // groups on top: 7 bands in 3 groups become 2, 2 and 3. The last division is by 1, so the
        // final border is always the end of the range.
        border += (low.count - border) / (count - i);
        bands.noise.add(low.start[border]);
    }
}

// Patches end on borders of the master table. Each one takes as much of the core as there is below it, and
// the first ones end near 16 kHz, so that the seam lies where it is heard least.
bool makePatches(FrequencyBands &bands, const std::vector<int> &borders, int outputRate) {
    constexpr int LeastBands = 3;
    const int start = borders.front();
    const int last = static_cast<int>(borders.size()) - 1;
    // At 48000 Hz a subband is 375 Hz wide, so the goal is 43, or 16125 Hz.
    const int goal = static_cast<int>(2.048e6 / outputRate + 0.5);
    const int end = bands.first + bands.count;
    int top = last;
    if (goal < end)
        top = static_cast<int>(std::lower_bound(borders.begin(), borders.end(), goal) - borders.begin());

    int reached = bands.first; // up to here the range is filled
    int available = start;     // where the last patch ended, and with it what can be copied
    // A round may end without a patch, so the number of rounds is bounded too.
    for (int i = 0; i < 2 * MostPatches && reached < end; ++i) {
        int border = top, odd = 0;
        for (;; --border) {
            odd = (borders[border] + start) % 2;
            // Goes down to the highest border that the core can fill. Taking off `odd` makes every
            // patch move by an even number of subbands. With start and first band both 10, border
            // 18 fits: subbands 2 to 9 are copied to 10 to 17.
            if (borders[border] <= start - 1 + available - odd || border == 0)
                break;
        }
        const int count = borders[border] - reached;
        if (count > 0) {
            // A tiny last patch isn't worth making; the top of the range then stays without a
            // source, and the patches end below it.
            if (count < LeastBands && bands.patchCount > 0 && borders[border] == end)
                break;
            if (bands.patchCount == MostPatches || start - odd - count < 0)
                return false;
            bands.patches[bands.patchCount++] = {start - odd - count, count};
            reached = available = borders[border];
        } else {
            available = bands.first;
        }
        // Once the goal is nearly reached, the remaining patches aim for the end of the range.
        if (borders[top] - borders[border] < LeastBands)
            top = last;
    }
    return bands.patchCount > 0;
}

// The envelope bands and the patches' ends, without those that lie too close to one another.
void makeLimiterBands(FrequencyBands &bands, int code) {
    constexpr double BandsPerOctave[] = {3, 1.2, 2, 3};
    constexpr double Closest = 0.49;
    std::vector seams{bands.first};
    for (int i = 0; i < bands.patchCount; ++i)
        seams.push_back(seams.back() + bands.patches[i].count);
    const auto &low = bands.envelope[0];
    std::vector<int> borders(low.start.begin(), low.start.begin() + low.count + 1);
    // Only the inner seams are added, as the start is already there. This relies on at least one
    // patch, which makePatches guarantees when it succeeds.
    borders.insert(borders.end(), seams.begin() + 1, seams.end() - 1);
    seams.push_back(borders[low.count]); // the end stays too, even where no patch reaches it
    const auto isSeam = [&](int border) {
        return std::find(seams.begin(), seams.end(), border) != seams.end();
    };
    std::sort(borders.begin(), borders.end());
    // The index stays put after a removal, so that the next border is measured against its new
    // neighbour. At 2 bands per octave, 20 and 22 are too close (0.275) while 20 and 24 are not
    // (0.526). Two different seams both stay, however close, and the first and last borders count
    // as seams.
    for (std::size_t i = 1; i < borders.size();) {
        const double octaves = std::log2(static_cast<double>(borders[i]) / borders[i - 1]);
        if (octaves * BandsPerOctave[code] >= Closest)
            ++i;
        else if (borders[i] == borders[i - 1] || !isSeam(borders[i]))
            borders.erase(borders.begin() + static_cast<std::ptrdiff_t>(i));
        else if (!isSeam(borders[i - 1]))
            borders.erase(borders.begin() + static_cast<std::ptrdiff_t>(i - 1));
        else
            ++i;
    }
    bands.limiter.start[0] = static_cast<std::uint8_t>(borders.front());
    for (std::size_t i = 1; i < borders.size(); ++i)
        bands.limiter.add(borders[i]);
}

} // namespace

std::optional<FrequencyBands> makeFrequencyBands(const SbrRange &range, int limiterBands, int outputRate) {
    // The rows descend by rate, so 50000 takes the row for 48000. The last row is left out of the
    // search and thereby becomes the result for all lower rates.
    const auto *table = std::find_if(std::begin(RangeTables), std::end(RangeTables) - 1,
                                     [&](const auto &entry) { return outputRate >= entry.lowestRate; });
    const int start = table->start[range.start];
    const auto borders = masterBorders(range, start, stopOf(range.stop, start, *table));
    const int masterCount = static_cast<int>(borders.size()) - 1;
    // An empty list makes the count -1 and is turned away here as well.
    if (masterCount <= range.crossover || masterCount > MostSbrBands)
        return std::nullopt;

    FrequencyBands bands;
    bands.first = borders[range.crossover];
    bands.count = borders.back() - bands.first;
    if (bands.first > CoreBands || bands.count >= MostSbrBands)
        return std::nullopt;
    auto &[low, high] = bands.envelope;
    low.start[0] = high.start[0] = static_cast<std::uint8_t>(bands.first);
    const int highCount = masterCount - range.crossover;
    for (int i = 1; i <= highCount; ++i) {
        const int border = borders[range.crossover + i];
        high.add(border);
        // Counting from the top makes both resolutions end on the same border. With 5 high bands
        // the low ones hold 1, 2 and 2 of them.
        if ((highCount - i) % 2 == 0)
            low.add(border);
    }
    makeNoiseBands(bands, range.noiseBands);
    if (!makePatches(bands, borders, outputRate))
        return std::nullopt;
    makeLimiterBands(bands, limiterBands);
    return bands;
}

} // namespace decoders::aac
