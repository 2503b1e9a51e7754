/*
 * Turns a decoded picture into 32-bit pixels with integer arithmetic. The factors are worked out
 * once a picture; then each even row turns its colour samples into amounts for red, green and
 * blue, and every row adds these to its brightness. An odd row uses the amounts of the row above
 * it, so the rows must be handled from top to bottom.
 */
#include "decoders/video/VideoPlanes.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace decoders {
namespace {

constexpr int LargestStandardHeight = 576; // of a video that doesn't tell its colours

// The shares that red and blue have in the brightness.
struct Shares {
    double red, blue;
};

// Green has what is left of 1. Unknown and all codes not listed go by the height: 576 rows still
// get Standard, 577 get High.
Shares sharesOf(int matrix, int height) {
    constexpr Shares Standard{0.299, 0.114}, High{0.2126, 0.0722}, UltraHigh{0.2627, 0.0593};
    switch (matrix) {
    case 1:
        return High;
    case 5:
    case 6:
        return Standard;
    case 9:
        return UltraHigh;
    default:
        return height > LargestStandardHeight ? High : Standard;
    }
}

// In 1/32: with 16 bits for each, the compiler makes loops that handle eight at a time.
using Level = std::int16_t;
constexpr int LevelBits = 5;
constexpr Level Half = 1 << (LevelBits - 1); // rounds

// The factors are for numbers that fill 16 bits, too.
constexpr int BrightnessShift = 7, ColorShift = 8;
struct Matrix {
    int black;
    Level brightness, redFromRedness, greenFromRedness, greenFromBlueness, blueFromBlueness;
};

Matrix matrixOf(const VideoColors &colors, int height) {
    const auto [red, blue] = sharesOf(colors.matrix, height);
    const double green = 1 - red - blue;
    // Redness is the difference of red and brightness, scaled to fit one unit, and this undoes the
    // scaling. In the limited range colours span 224 steps and brightness 219, which are stretched
    // to 255.
    const double fromRedness = 2 * (1 - red) * (colors.isFullRange ? 1 : 255.0 / 224);
    const double fromBlueness = 2 * (1 - blue) * (colors.isFullRange ? 1 : 255.0 / 224);
    const auto factor = [](double value, int shift) {
        // product shifts its number up by `shift` and drops 16 bits, so this scale leaves
        // LevelBits of fraction. Limited brightness: 255 / 219 * 2^14 is 19077.
        return static_cast<Level>(std::lround(std::ldexp(value, 16 + LevelBits - shift)));
    };
    return {.black = colors.isFullRange ? 0 : 16,
            .brightness = factor(colors.isFullRange ? 1 : 255.0 / 219, BrightnessShift),
            .redFromRedness = factor(fromRedness, ColorShift),
            .greenFromRedness = factor(-fromRedness * red / green, ColorShift),
            .greenFromBlueness = factor(-fromBlueness * blue / green, ColorShift),
            .blueFromBlueness = factor(fromBlueness, ColorShift)};
}

// The shifted number must fit 16 signed bits, which sets the shifts: 255 * 128 = 32640 for
// brightness, -128 * 256 = -32768 for colours. White at 235 becomes 219 * 128 * 19077 >> 16 =
// 8159; with Half that is 8175, and 8175 >> 5 = 255.
Level product(int number, int shift, Level factor) {
    return static_cast<Level>(static_cast<Level>(number * (1 << shift)) * factor >> 16);
}

// What the colours of a row add to each of its pixels.
struct ColorRow {
    std::vector<Level> red, green, blue;
};

// Each sample serves two neighbouring pixels. Half is added here, once for each colour, so that
// writePixels needs a single addition and still rounds.
void readColors(const std::uint8_t *blueness, const std::uint8_t *redness, Matrix matrix, ColorRow &row) {
    const std::size_t pairs = row.red.size() / 2;
    Level *red = row.red.data(), *green = row.green.data(), *blue = row.blue.data();
    for (std::size_t pair = 0; pair < pairs; ++pair) {
        const int u = blueness[pair] - 128, v = redness[pair] - 128;
        red[2 * pair] = red[2 * pair + 1] =
            static_cast<Level>(Half + product(v, ColorShift, matrix.redFromRedness));
        green[2 * pair] = green[2 * pair + 1] =
            static_cast<Level>(Half + product(v, ColorShift, matrix.greenFromRedness) +
                               product(u, ColorShift, matrix.greenFromBlueness));
        blue[2 * pair] = blue[2 * pair + 1] =
            static_cast<Level>(Half + product(u, ColorShift, matrix.blueFromBlueness));
    }
}

std::uint16_t byteOf(Level level) {
    // Brightness and colour are independent numbers, so their sum can fall below 0 or above 255.
    return static_cast<std::uint16_t>(std::clamp<Level>(static_cast<Level>(level >> LevelBits), 0, 255));
}

void writePixels(const std::uint8_t *brightness, const ColorRow &row, Matrix matrix, std::uint32_t *pixels,
                 int count) {
    const Level *red = row.red.data(), *green = row.green.data(), *blue = row.blue.data();
    for (int index = 0; index < count; ++index) {
        const Level level = product(brightness[index] - matrix.black, BrightnessShift, matrix.brightness);
        // The pixel is put together from two 16-bit halves, opacity with red and green with blue,
        // which keeps the numbers as narrow as the levels.
        const auto upper =
            static_cast<std::uint16_t>(0xff00 | byteOf(static_cast<Level>(level + red[index])));
        const auto lower = static_cast<std::uint16_t>(byteOf(static_cast<Level>(level + green[index])) << 8 |
                                                      byteOf(static_cast<Level>(level + blue[index])));
        pixels[index] = static_cast<std::uint32_t>(upper) << 16 | lower;
    }
}

} // namespace

void VideoPlanes::writeRgb(std::uint32_t *pixels, const VideoColors &colors) const {
    const auto matrix = matrixOf(colors, height);
    // Rounded up to an even count, as readColors writes whole pairs: a width of 5 needs 6. Without
    // colour planes the rows keep Half, so the pixels come out grey and still rounded.
    const std::vector<Level> levels(static_cast<std::size_t>(width + 1) / 2 * 2, Half);
    ColorRow row{levels, levels, levels};
    for (int y = 0; y < height; ++y, pixels += width) {
        if (blueness && y % 2 == 0)
            readColors(blueness + y / 2 * colorStride, redness + y / 2 * colorStride, matrix, row);
        writePixels(brightness + y * brightnessStride, row, matrix, pixels, width);
    }
}

} // namespace decoders
