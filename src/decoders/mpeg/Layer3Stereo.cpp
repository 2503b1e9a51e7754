/*
 * Turns a joint-stereo granule into left and right in place. Without intensity stereo, mid/side
 * covers the whole spectrum or nothing is done. With it, the code first finds where the right
 * channel falls silent in each window, then decides band by band: a band above that point with a
 * valid position is derived from the left channel alone, and the others get mid/side if that is on
 * as well, or stay as they are.
 */
#include "decoders/mpeg/Layer3Stereo.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace {

// Bits of one field, so both can be set at once.
enum ModeExtension { Intensity = 1, MidSide = 2 };

struct Balance {
    float left;
    float right;
};

// By intensity position; the next one, 7, says that there is none.
constexpr int NoMpeg1Position = 7;
constexpr Balance Mpeg1Balances[NoMpeg1Position] = {
    // r / (1 + r) and 1 / (1 + r) with r = tan(position pi / 12).
    {0, 1},       {0.2113248654f, 0.7886751346f}, {0.3660254038f, 0.6339745962f},
    {0.5f, 0.5f}, {0.6339745962f, 0.3660254038f}, {0.7886751346f, 0.2113248654f},
    {1, 0},
};

Balance mpeg2Balance(int position, bool coarse) {
    // The steps come in pairs, odd ones lowering the left and even ones the right. Position 3
    // gives 2^(-2/4) = 0.707 for the left, or 2^(-2/2) = 0.5 when coarse; position 0 leaves both
    // at 1.
    const float fainter = std::exp2(static_cast<float>(-((position + 1) / 2)) / (coarse ? 2 : 4));
    return position % 2 != 0 ? Balance{fainter, 1} : Balance{1, fainter};
}

// For each window, or once for the long bands: the first band of which the right channel sends nothing.
std::array<int, 4> silentFrom(const Layer3Bands &bands, const Layer3Spectrum &right, int rightLines) {
    // Entry 0 is for long bands, 1 to 3 are for the windows. Short bands take the windows in turn,
    // so the next band of the same window is three further on: sound in band longCount + 4, of the
    // second window, moves entry 2 to longCount + 7.
    std::array<int, 4> from{0, bands.longCount, bands.longCount + 1, bands.longCount + 2};
    for (int band = 0; band < bands.count && bands.start(band) < rightLines; ++band) {
        const bool sounds = std::any_of(right.begin() + bands.start(band), right.begin() + bands.end(band),
                                        [](float line) { return line != 0; });
        if (!sounds)
            continue;
        if (band < bands.longCount)
            from[0] = band + 1;
        else
            from[static_cast<std::size_t>(1 + (band - bands.longCount) % 3)] = band + 3;
    }
    // Short bands that sound lie above all long ones.
    if (from[1] > bands.longCount || from[2] > bands.longCount + 1 || from[3] > bands.longCount + 2)
        from[0] = bands.longCount;
    return from;
}

void midSide(float *left, float *right, int count) {
    constexpr auto Half = static_cast<float>(1 / std::numbers::sqrt2);
    for (int i = 0; i < count; ++i) {
        // Both inputs are read before either is overwritten. The factor keeps the energy: a mid of
        // 1 with a side of 0 gives 0.707 in each channel.
        const float mid = left[i] * Half, side = right[i] * Half;
        left[i] = mid + side;
        right[i] = mid - side;
    }
}

} // namespace

void layer3Stereo(const Layer3StereoGranule &granule, Layer3Spectrum &left, Layer3Spectrum &right) noexcept {
    const auto &[header, bands, positions, coarse, rightLines] = granule;
    const bool allMidSide = (header.modeExtension & MidSide) != 0;
    if ((header.modeExtension & Intensity) == 0) {
        if (allMidSide)
            midSide(left.data(), right.data(), Layer3Lines);
        return;
    }

    const auto silent = silentFrom(bands, right, rightLines);
    for (int band = 0; band < bands.count; ++band) {
        const bool isLong = band < bands.longCount;
        const int start = bands.start(band), width = bands.end(band) - start;
        const int window = isLong ? 0 : 1 + (band - bands.longCount) % 3;
        // The last band has no scale factor, so it takes the position of the one below.
        const bool last = isLong ? band == 21 : band >= bands.count - 3;
        // Three bands down is the same window again for short blocks.
        const auto at = static_cast<std::size_t>(last ? band - (isLong ? 1 : 3) : band);
        const int position = positions.values[at];
        // At low sample rates a separate flag marks a missing position; otherwise 7 does, and
        // testing for it also keeps the index within Mpeg1Balances.
        const bool hasPosition =
            band >= silent[static_cast<std::size_t>(window)] &&
            (header.lowSampleRate() ? !positions.noPosition[at] : position < NoMpeg1Position);
        if (hasPosition) {
            const auto balance =
                header.lowSampleRate() ? mpeg2Balance(position, coarse) : Mpeg1Balances[position];
            for (int line = start; line < start + width; ++line) {
                const auto i = static_cast<std::size_t>(line);
                // The right channel has to come first, since the next line scales the left value
                // it is made from.
                right[i] = left[i] * balance.right;
                left[i] *= balance.left;
            }
        } else if (allMidSide) {
            midSide(left.data() + start, right.data() + start, width);
        }
    }
}
