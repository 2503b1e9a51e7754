/*
 * Checks the conversion of video planes to RGB against the color formulas, computed here in
 * floating point. Planes of one single color are converted for a grid of brightness and color
 * values, and the largest deviation of a channel is what the test limits. This is done for three
 * color matrices in both ranges, and for video that names no matrix, where the height decides.
 */
#include "decoders/video/VideoPlanes.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <vector>

using namespace decoders;

namespace {

// The farthest that a red, a green or a blue is from what the standards say.
double worstError(const VideoColors &colors, int height, double redShare, double blueShare) {
    // Limited range has 219 steps of brightness above a black of 16, and 224 steps of color around
    // 128. Full range uses all 255 for both.
    const double white = colors.isFullRange ? 255 : 219, color = colors.isFullRange ? 255 : 224;
    const int black = colors.isFullRange ? 0 : 16;
    std::vector<std::uint32_t> pixels(3 * static_cast<std::size_t>(height));
    double worst = 0;
    for (int bright = 0; bright < 256; bright += 15)
        for (int blueness = 0; blueness < 256; blueness += 15)
            for (int redness = 0; redness < 256; redness += 15) {
                const std::vector<std::uint8_t> y(pixels.size(), static_cast<std::uint8_t>(bright));
                const std::vector<std::uint8_t> u(pixels.size(), static_cast<std::uint8_t>(blueness));
                const std::vector<std::uint8_t> v(pixels.size(), static_cast<std::uint8_t>(redness));
                // The width is odd, so the last pixel of a row has no partner to share its color
                // sample with. That pixel is the one looked at below.
                VideoPlanes{3, height, y.data(), u.data(), v.data(), 3, 2}.writeRgb(pixels.data(), colors);
                const double gray = (bright - black) / white;
                const double red = gray + 2 * (1 - redShare) * (redness - 128) / color;
                const double blue = gray + 2 * (1 - blueShare) * (blueness - 128) / color;
                // Solved from gray = redShare * red + greenShare * green + blueShare * blue, where
                // the shares add up to 1. Red and blue must not be clamped before this, or green
                // would come out wrong.
                const double green = (gray - redShare * red - blueShare * blue) / (1 - redShare - blueShare);
                const auto last = pixels.back();
                EXPECT_EQ(last >> 24, 255u);
                for (const auto &[level, shift] : {std::pair(red, 16), {green, 8}, {blue, 0}})
                    worst =
                        std::max(worst, std::abs(255 * std::clamp(level, 0.0, 1.0) - (last >> shift & 255)));
            }
    return worst;
}

TEST(VideoPlanes, HaveTheColorsOfTheirStandard) {
    for (const bool isFullRange : {false, true}) {
        SCOPED_TRACE(isFullRange);
        EXPECT_LT(worstError({1, isFullRange}, 4, 0.2126, 0.0722), 1.1);
        EXPECT_LT(worstError({5, isFullRange}, 4, 0.299, 0.114), 1.1);
        EXPECT_LT(worstError({9, isFullRange}, 4, 0.2627, 0.0593), 1.1);
    }
    // With no matrix given, 576 lines get the shares of standard definition and 720 those of high
    // definition.
    EXPECT_LT(worstError({}, 576, 0.299, 0.114), 1.1);
    EXPECT_LT(worstError({}, 720, 0.2126, 0.0722), 1.1);
}

} // namespace
