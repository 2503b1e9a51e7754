/*
 * Holds the scale-factor bands and prediction limits for each sampling rate. The widths of the
 * bands are summed into start positions at compile time, and a static assertion checks that these
 * end with the frame. At run time there are only two lookups: rateIndex goes from a rate in Hz to
 * an index, and rateTables from the index to the table.
 */
#include "decoders/aac/RateTables.h"

#include <span>

namespace decoders::aac {

namespace {

// Band widths and limits of ISO/IEC 14496-3, subpart 4.
constexpr int Long96000[] = {4,  4,  4,  4,  4,  4,  4,  4,  4,  4,  4,  4,  4,  4,
                             8,  8,  8,  8,  8,  12, 12, 12, 12, 12, 16, 16, 24, 28,
                             36, 44, 64, 64, 64, 64, 64, 64, 64, 64, 64, 64, 64};
constexpr int Long64000[] = {4,  4,  4,  4,  4,  4,  4,  4,  4,  4,  4,  4,  4,  4,  8,  8,
                             8,  8,  12, 12, 12, 16, 16, 16, 20, 24, 24, 28, 36, 40, 40, 40,
                             40, 40, 40, 40, 40, 40, 40, 40, 40, 40, 40, 40, 40, 40, 40};
// Same as the widths for 32000 up to the end, where one band of 96 stands in place of three of 32.
constexpr int Long48000[] = {4,  4,  4,  4,  4,  4,  4,  4,  4,  4,  8,  8,  8,  8,  8,  8,  8,
                             12, 12, 12, 12, 16, 16, 20, 20, 24, 24, 28, 28, 32, 32, 32, 32, 32,
                             32, 32, 32, 32, 32, 32, 32, 32, 32, 32, 32, 32, 32, 32, 96};
// With 51 bands the longest list; its 52 limits just fill BandTable::start.
constexpr int Long32000[] = {4,  4,  4,  4,  4,  4,  4,  4,  4,  4,  8,  8,  8,  8,  8,  8,  8,
                             12, 12, 12, 12, 16, 16, 20, 20, 24, 24, 28, 28, 32, 32, 32, 32, 32,
                             32, 32, 32, 32, 32, 32, 32, 32, 32, 32, 32, 32, 32, 32, 32, 32, 32};
constexpr int Long24000[] = {4,  4,  4,  4,  4,  4,  4,  4,  4,  4,  4,  8,  8,  8,  8,  8,
                             8,  8,  8,  8,  8,  12, 12, 12, 12, 16, 16, 16, 20, 20, 24, 24,
                             28, 28, 32, 36, 36, 40, 44, 48, 52, 52, 64, 64, 64, 64, 64};
constexpr int Long16000[] = {8,  8,  8,  8,  8,  8,  8,  8,  8,  8,  8,  12, 12, 12, 12,
                             12, 12, 12, 12, 12, 16, 16, 16, 16, 20, 20, 20, 24, 24, 28,
                             28, 32, 36, 40, 40, 44, 48, 52, 56, 60, 64, 64, 64};
constexpr int Long8000[] = {12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 16, 16, 16, 16, 16, 16, 16,
                            20, 20, 20, 20, 24, 24, 24, 28, 28, 32, 36, 36, 40, 44, 48, 52, 56, 60, 64, 80};
// The short lists cover a single window of 128 lines, not the whole frame.
constexpr int Short96000[] = {4, 4, 4, 4, 4, 4, 8, 8, 8, 16, 28, 36};
constexpr int Short48000[] = {4, 4, 4, 4, 4, 8, 8, 8, 12, 12, 12, 16, 16, 16};
constexpr int Short24000[] = {4, 4, 4, 4, 4, 4, 4, 8, 8, 8, 12, 12, 16, 16, 20};
constexpr int Short16000[] = {4, 4, 4, 4, 4, 4, 4, 4, 8, 8, 12, 12, 16, 20, 20};
constexpr int Short8000[] = {4, 4, 4, 4, 4, 4, 4, 8, 8, 8, 8, 12, 16, 20, 20};

// Widths of 12, 12, 12 give the starts 0, 12, 24, 36. There is one start more than bands, so that
// start[b + 1] also exists for the last band. A list too long for the array would not compile, as
// the tables are constant expressions.
constexpr BandTable bands(std::span<const int> widths, int shapedCount) {
    BandTable table{static_cast<int>(widths.size()), shapedCount, {}};
    for (std::size_t i = 0; i < widths.size(); ++i)
        table.start[i + 1] = static_cast<std::uint16_t>(table.start[i] + widths[i]);
    return table;
}

// The position in the array is the index of the headers, so the order must not change. Rates may
// share widths and still differ in limits: shaping ends at band 40 for 48000 and at 42 for 44100.
// The second number must not exceed 41, the size of MainPrediction::used.
constexpr std::array<RateTables, RateCount> Tables{{
    {96000, 33, bands(Long96000, 31), bands(Short96000, 9)},
    {88200, 33, bands(Long96000, 31), bands(Short96000, 9)},
    {64000, 38, bands(Long64000, 34), bands(Short96000, 10)},
    {48000, 40, bands(Long48000, 40), bands(Short48000, 14)},
    {44100, 40, bands(Long48000, 42), bands(Short48000, 14)},
    {32000, 40, bands(Long32000, 51), bands(Short48000, 14)},
    {24000, 41, bands(Long24000, 46), bands(Short24000, 14)},
    {22050, 41, bands(Long24000, 46), bands(Short24000, 14)},
    {16000, 37, bands(Long16000, 42), bands(Short16000, 14)},
    {12000, 37, bands(Long16000, 42), bands(Short16000, 14)},
    {11025, 37, bands(Long16000, 42), bands(Short16000, 14)},
    {8000, 34, bands(Long8000, 39), bands(Short8000, 14)},
}};

// The start behind the last band is the sum of all widths, so a mistyped width shows here unless
// another one makes up for it.
constexpr bool complete() {
    for (const RateTables &rate : Tables)
        if (rate.longBands.start[static_cast<std::size_t>(rate.longBands.count)] != 1024 ||
            rate.shortBands.start[static_cast<std::size_t>(rate.shortBands.count)] != 128)
            return false;
    return true;
}
static_assert(complete(), "the bands have to end with the frame");

} // namespace

// The index is used as it is: it has to lie from 0 to 11, so the -1 of rateIndex must be caught
// before.
const RateTables &rateTables(int index) noexcept {
    return Tables[static_cast<std::size_t>(index)];
}

// Takes exact rates only: 44100 gives 4, but 44000 gives -1.
int rateIndex(int sampleRate) noexcept {
    for (int i = 0; i < RateCount; ++i)
        if (rateTables(i).sampleRate == sampleRate)
            return i;
    return -1;
}

} // namespace decoders::aac
