/*
 * Builds the scale-factor band layouts at compile time and turns a granule's scale factors into
 * one gain for each band. layer3Bands picks a layout by sample rate and block kind, the MPEG-1 or
 * MPEG-2 reader fills the factors in the same band order, and layer3Gains combines them with the
 * granule's gain fields. The MPEG-2 reader must run before layer3Gains, as it may set the preflag
 * that the gains depend on.
 */
#include "decoders/mpeg/Layer3Bands.h"

#include <algorithm>
#include <numbers>

using decoders::BitReader;

namespace {

// Band edges by sample rate: 44100, 48000, 32000 Hz, their halves and their quarters. ISO/IEC 11172-3, Table
// 3-B.8, and ISO/IEC 13818-3; the quarters as encoders agree on them.
constexpr std::uint16_t LongEdges[9][23] = {
    {0, 4, 8, 12, 16, 20, 24, 30, 36, 44, 52, 62, 74, 90, 110, 134, 162, 196, 238, 288, 342, 418, 576},
    {0, 4, 8, 12, 16, 20, 24, 30, 36, 42, 50, 60, 72, 88, 106, 128, 156, 190, 230, 276, 330, 384, 576},
    {0, 4, 8, 12, 16, 20, 24, 30, 36, 44, 54, 66, 82, 102, 126, 156, 194, 240, 296, 364, 448, 550, 576},
    {0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 116, 140, 168, 200, 238, 284, 336, 396, 464, 522, 576},
    {0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 114, 136, 162, 194, 232, 278, 332, 394, 464, 540, 576},
    {0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 116, 140, 168, 200, 238, 284, 336, 396, 464, 522, 576},
    {0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 116, 140, 168, 200, 238, 284, 336, 396, 464, 522, 576},
    {0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 116, 140, 168, 200, 238, 284, 336, 396, 464, 522, 576},
    {0,   12,  24,  36,  48,  60,  72,  88,  108, 132, 160, 192,
     232, 280, 336, 400, 476, 566, 568, 570, 572, 574, 576}};
constexpr std::uint16_t ShortEdges[9][14] = {{0, 4, 8, 12, 16, 22, 30, 40, 52, 66, 84, 106, 136, 192},
                                             {0, 4, 8, 12, 16, 22, 28, 38, 50, 64, 80, 100, 126, 192},
                                             {0, 4, 8, 12, 16, 22, 30, 42, 58, 78, 104, 138, 180, 192},
                                             {0, 4, 8, 12, 18, 24, 32, 42, 56, 74, 100, 132, 174, 192},
                                             {0, 4, 8, 12, 18, 26, 36, 48, 62, 80, 104, 136, 180, 192},
                                             {0, 4, 8, 12, 18, 26, 36, 48, 62, 80, 104, 134, 174, 192},
                                             {0, 4, 8, 12, 18, 26, 36, 48, 62, 80, 104, 134, 174, 192},
                                             {0, 4, 8, 12, 18, 26, 36, 48, 62, 80, 104, 134, 174, 192},
                                             {0, 8, 16, 24, 36, 52, 72, 96, 124, 160, 162, 164, 166, 192}};

// The values index AllBands, Partitions and Groups, so the order here has to match the order of
// the entries there.
enum Kind { Long, Short, Mixed };

constexpr Layer3Bands makeBands(std::size_t rate, Kind kind) {
    Layer3Bands bands;
    const auto add = [&](int end) {
        bands.ends[static_cast<std::size_t>(bands.count++)] = static_cast<std::uint16_t>(end);
    };
    if (kind != Short) {
        for (std::size_t band = 1; band < 23 && (kind == Long || LongEdges[rate][band] <= MixedLongLines);
             ++band)
            add(LongEdges[rate][band]);
        bands.longCount = bands.count;
    }
    if (kind != Long) {
        int start = kind == Mixed ? MixedLongLines / 3 : 0;
        for (std::size_t band = kind == Mixed ? 3 : 0; band < 13; ++band) {
            const int end = ShortEdges[rate][band + 1];
            for (int window = 1; window <= 3; ++window)
                add(3 * start + window * (end - start));
            start = end;
        }
    }
    return bands;
}

constexpr auto AllBands = [] {
    std::array<std::array<Layer3Bands, 3>, 9> all{};
    for (std::size_t rate = 0; rate < all.size(); ++rate)
        all[rate] = {makeBands(rate, Long), makeBands(rate, Short), makeBands(rate, Mixed)};
    return all;
}();

// How many bits a scale factor has, by the MPEG-1 granule's scalefacCompress. ISO/IEC 11172-3, 2.4.2.7.
constexpr std::array<std::uint8_t, 16> LowerBits = {0, 0, 0, 0, 3, 1, 1, 1, 2, 2, 2, 3, 3, 3, 4, 4};
constexpr std::array<std::uint8_t, 16> UpperBits = {0, 1, 2, 3, 0, 1, 2, 3, 1, 2, 3, 1, 2, 3, 2, 3};

// How many MPEG-2 scale factors share a width, for long, short and mixed blocks. ISO/IEC 13818-3, 2.4.3.2.
using Partition = std::array<std::uint8_t, 4>;
// The four parts add up to 21 for long, 36 for short and 33 for mixed blocks. So the last band of
// a long block and the last three of a short one get no factor and stay at 0.
constexpr Partition Partitions[6][3] = {
    {{6, 5, 5, 5}, {9, 9, 9, 9}, {6, 9, 9, 9}},       {{6, 5, 7, 3}, {9, 9, 12, 6}, {6, 9, 12, 6}},
    {{11, 10, 0, 0}, {18, 18, 0, 0}, {15, 18, 0, 0}}, {{7, 7, 7, 0}, {12, 12, 12, 0}, {6, 15, 12, 0}},
    {{6, 6, 6, 3}, {12, 9, 9, 6}, {6, 12, 9, 6}},     {{8, 8, 5, 0}, {15, 12, 9, 0}, {6, 18, 9, 0}},
};

// One value for each long band. layer3Gains adds it to the band's factor when preflag is set;
// short bands go without it.
constexpr std::array<std::uint8_t, 22> PreEmphasis = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,
                                                      1, 1, 1, 1, 2, 2, 3, 3, 3, 2, 0};

Kind kindOf(const Mp3GranuleInfo &info) {
    return !info.isShort() ? Long : info.mixedBlock ? Mixed : Short;
}

// 2^(quarters / 4).
float powerOfQuarters(int quarters) {
    // From the smallest gain with every scale factor at its largest to the largest with none.
    constexpr int Lowest = -210 - 8 * 7 - 4 * (31 + 3), Highest = 255 - 210;
    static constexpr auto Powers = [] {
        constexpr double Steps[] = {1, 1.189207115002721067, std::numbers::sqrt2, 1.681792830507429086};
        std::array<float, Highest - Lowest + 1> powers{};
        for (int i = Lowest; i <= Highest; ++i) {
            // i & 3 is a remainder that isn't negative, below 0 too: -3 gives 1 and a whole part
            // of -1, so the result is 2^(1/4) * 0.5 = 2^(-3/4).
            double power = Steps[i & 3];
            for (int whole = (i - (i & 3)) / 4; whole != 0; whole += whole < 0 ? 1 : -1)
                power *= whole < 0 ? 0.5 : 2;
            powers[static_cast<std::size_t>(i - Lowest)] = static_cast<float>(power);
        }
        return powers;
    }();
    // The index isn't checked, so quarters has to lie between -402 and 45. That holds for a global
    // gain of 0 to 255, subblock gains up to 7 and scale factors up to 31.
    return Powers[static_cast<std::size_t>(quarters - Lowest)];
}

} // namespace

const Layer3Bands &layer3Bands(int sampleRateIndex, const Mp3GranuleInfo &info) noexcept {
    return AllBands[static_cast<std::size_t>(sampleRateIndex)][kindOf(info)];
}

// The result is built in an object of its own, so earlier may be the very one that the caller
// assigns it to. Bands without a sent factor stay 0.
Layer3ScaleFactors readMpeg1ScaleFactors(BitReader &bits, const Mp3GranuleInfo &info,
                                         const std::array<bool, 4> *selection,
                                         const Layer3ScaleFactors &earlier) noexcept {
    struct Group {
        int end;
        bool upper;
    };
    // The ends count each window as a band: 17 is 8 long bands and 3 short ones in three windows.
    // Repeated ends make empty groups, as short and mixed blocks need just two.
    static constexpr std::array<Group, 4> Groups[3] = {
        {{{6, false}, {11, false}, {16, true}, {21, true}}},
        {{{18, false}, {36, true}, {36, true}, {36, true}}},
        {{{17, false}, {35, true}, {35, true}, {35, true}}},
    };
    const auto compress = static_cast<std::size_t>(info.scalefacCompress);
    Layer3ScaleFactors factors;
    std::size_t band = 0;
    for (std::size_t group = 0; group < 4; ++group) {
        const auto [end, upper] = Groups[kindOf(info)][group];
        const int width = upper ? UpperBits[compress] : LowerBits[compress];
        // Copied bands take no bits from the stream. Short and mixed blocks ignore the selection.
        const bool copied = selection != nullptr && !info.isShort() && (*selection)[group];
        for (; band < static_cast<std::size_t>(end); ++band)
            factors.values[band] =
                copied ? earlier.values[band] : static_cast<std::uint8_t>(bits.read(width));
    }
    return factors;
}

Layer3ScaleFactors readMpeg2ScaleFactors(BitReader &bits, Mp3GranuleInfo &info,
                                         bool intensityChannel) noexcept {
    std::size_t row = 0;
    std::array<int, 4> widths{};
    int code = info.scalefacCompress;
    if (intensityChannel) {
        // The lowest bit isn't part of the widths; decodeGranule takes it as the coarse flag. Code
        // 300 halves to 150 and gives widths 150 / 36 = 4, 6 / 6 = 1 and 150 % 6 = 0.
        code /= 2;
        if (code < 180) {
            row = 3;
            widths = {code / 36, code % 36 / 6, code % 6, 0};
        } else if (code < 244) {
            row = 4;
            code -= 180;
            widths = {code / 16, code / 4 % 4, code % 4, 0};
        } else {
            row = 5;
            code -= 244;
            widths = {code / 3, code % 3, 0, 0};
        }
    } else if (code < 400) {
        row = 0;
        // The widths are packed as digits of different bases: 300 gives 18 / 5 = 3, 18 % 5 = 3, 75
        // % 4 = 3 and 300 % 4 = 0 bits.
        widths = {code / 16 / 5, code / 16 % 5, code / 4 % 4, code % 4};
    } else if (code < 500) {
        row = 1;
        code -= 400;
        widths = {code / 4 / 5, code / 4 % 5, code % 4, 0};
    } else {
        row = 2;
        code -= 500;
        widths = {code / 3, code % 3, 0, 0};
        // MPEG-2 sends no preflag bit; this range of codes implies it.
        info.preflag = true;
    }

    Layer3ScaleFactors factors;
    std::size_t band = 0;
    const Partition &partition = Partitions[row][kindOf(info)];
    for (std::size_t part = 0; part < partition.size(); ++part) {
        for (int i = 0; i < partition[part]; ++i, ++band) {
            const auto value = bits.read(widths[part]);
            factors.values[band] = static_cast<std::uint8_t>(value);
            // The largest value of the width marks a band without a position, such as 7 in 3 bits.
            factors.noPosition[band] = intensityChannel && value == (1u << widths[part]) - 1;
        }
    }
    return factors;
}

std::array<float, Layer3Bands::Most> layer3Gains(const Mp3GranuleInfo &info, const Layer3Bands &bands,
                                                 const Layer3ScaleFactors &factors) noexcept {
    std::array<float, Layer3Bands::Most> gains;
    // Exponents count quarters, and a globalGain of 210 stands for a factor of 1. With that gain,
    // scalefacScale 0 and a scale factor of 3, the exponent is -(3 << 1) = -6, which gives
    // 2^(-1.5) = 0.354.
    const int base = info.globalGain - 210, shift = 1 + info.scalefacScale;
    std::size_t band = 0;
    for (; band < static_cast<std::size_t>(bands.longCount); ++band) {
        const int factor = factors.values[band] + (info.preflag ? PreEmphasis[band] : 0);
        gains[band] = powerOfQuarters(base - (factor << shift));
    }
    // The bands behind longCount begin with window 0, so counting modulo 3 follows the windows.
    // One step of subblock gain takes off 8 quarters and so divides by 4. Entries from bands.count
    // on are left unset.
    for (std::size_t window = 0; band < static_cast<std::size_t>(bands.count);
         ++band, window = (window + 1) % 3)
        gains[band] = powerOfQuarters(base - 8 * info.subblockGain[window] - (factors.values[band] << shift));
    return gains;
}
