/*
 * Mixes stereo sound down to mono, fades it at both ends and runs a 512-point FFT in integers,
 * whose results become magnitudes from 0 to 32767. The window and the FFT share one sine table,
 * built at its first use and only read after that. The length of the spectrum sets the size: the
 * wave must hold four values for each magnitude.
 */
#include "engine/control/Spectrum.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <utility>

namespace {

constexpr int Circle = 1024; // steps of the sine table
constexpr int Quarter = Circle / 4;
constexpr int PointsLog = 9;
constexpr int Points = 1 << PointsLog;
constexpr int One = 32768; // in these fixed-point numbers

const std::array<std::int16_t, Circle> &sineTable() {
    static const auto table = [] {
        std::array<std::int16_t, Circle> sines;
        for (int i = 0; i < Circle; ++i)
            sines[static_cast<std::size_t>(i)] =
                static_cast<std::int16_t>(std::lround(32767 * std::sin(2 * std::numbers::pi * i / Circle)));
        return sines;
    }();
    return table;
}
int sine(int step) {
    return sineTable()[static_cast<std::size_t>(step)];
}
// The index doesn't wrap round, so step must stay below 768. Both callers pass less than 512.
int cosine(int step) {
    return sine(step + Quarter);
}

struct Point {
    int re = 0;
    int im = 0;
};

// The window function, against spectral leakage.
void applyWindow(std::span<Point> samples) {
    const std::size_t half = samples.size() / 2;
    const int step = Circle / static_cast<int>(samples.size());
    for (std::size_t i = 0; i < half; ++i) {
        // Runs from 1 at the edges to nearly One in the middle: at i = 0 the cosine is 32767, half
        // of it 16383, and 16384 - 16383 = 1.
        const int factor = One / 2 - (cosine(static_cast<int>(i) * step) >> 1);
        samples[i].re = samples[i].re * factor >> 15;
        samples[2 * half - 1 - i].re = samples[2 * half - 1 - i].re * factor >> 15;
    }
}

// A fixed-point FFT. Each of the stages halves the values, so that they stay within 16 bits.
void transform(std::array<Point, Points> &values) {
    // Sorts the values by their mirrored index bits, so that the stages can work in place.
    // mirrored counts from its top bit downwards: 256, 128, 384.
    for (int i = 1, mirrored = 0; i < Points; ++i) {
        int bit = Points / 2;
        for (; mirrored & bit; bit /= 2)
            mirrored ^= bit;
        mirrored |= bit;
        // Swaps a pair once; without the test it would be swapped back later.
        if (i < mirrored)
            std::swap(values[static_cast<std::size_t>(i)], values[static_cast<std::size_t>(mirrored)]);
    }
    for (int width = 1, shift = 9; width < Points; width *= 2, --shift) {
        for (int i = 0; i < width; ++i) {
            // Halved, as low is below, so that both parts of the sum shrink alike. Nine stages
            // divide by 512 in all.
            const int w = cosine(i << shift) >> 1;
            const int v = -sine(i << shift) >> 1;
            for (int h = i; h < Points; h += 2 * width) {
                Point &low = values[static_cast<std::size_t>(h)];
                Point &high = values[static_cast<std::size_t>(h + width)];
                const Point turned{w * high.re / One - v * high.im / One,
                                   w * high.im / One + v * high.re / One};
                low = {low.re >> 1, low.im >> 1};
                // high comes first, since both results need low as it was before the sum.
                high = {low.re - turned.re, low.im - turned.im};
                low = {low.re + turned.re, low.im + turned.im};
            }
        }
    }
}

} // namespace

void engine::computeSpectrum(std::span<std::int16_t> spectrum, std::span<const std::int16_t> wave) {
    std::array<Point, Circle> samples;
    const std::size_t count = spectrum.size() * 2;
    for (std::size_t i = 0; i < count; ++i)
        samples[i].re = (wave[2 * i] + wave[2 * i + 1]) >> 1;
    applyWindow(std::span(samples).first(count));

    std::array<Point, Points> values;
    std::copy_n(samples.begin(), Points, values.begin());
    transform(values);
    for (std::size_t i = 0; i < spectrum.size(); ++i) {
        const double magnitude = std::hypot(values[i].re, values[i].im);
        // For real input the magnitudes at i and 512 - i are equal, and the doubling counts both;
        // 0 has no such partner. The limit keeps the result within 16 bits.
        spectrum[i] = static_cast<std::int16_t>(std::min(i == 0 ? magnitude : 2 * magnitude, 32767.0));
    }
}
