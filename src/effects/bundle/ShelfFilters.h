/*
 * Works out biquad coefficients for shelves and peaks from a corner and a gain in dB. cornerOf()
 * supplies the corner, and amplitude() turns dB into a factor. Each filter divides its
 * coefficients by `scale`, so that the leading feedback coefficient is 1 and need not be stored.
 */
#pragma once

#include "effects/dsp/EqBiquad.h"

#include <cmath>
#include <numbers>

// The filters of the equalizer and the boost stages. `corner` is tan(π · frequency / sample rate); a negative
// gain makes the filter that undoes the positive one.
namespace effects {

// The frequency must stay below half the sample rate, where the tangent grows without bound. At a
// quarter of the rate the result is 1.
inline double cornerOf(double frequency, double sampleRate) {
    return std::tan(std::numbers::pi * frequency / sampleRate);
}

// 20 dB gives 10, 0 dB gives 1, and -20 dB gives 0.1.
inline double amplitude(double decibels) {
    return std::pow(10.0, decibels / 20);
}

// Multiplies the lowest frequencies by `gain` and leaves the highest alone. At 0 dB both widths
// are equal, the two halves of the filter cancel, and sound passes unchanged.
inline BiquadCoefficients lowShelf(double corner, double decibels) {
    // The call goes only one level deep, since the negated gain is positive.
    if (decibels < 0)
        return lowShelf(corner, -decibels).inverse();
    const double gain = amplitude(decibels);
    const double k = corner;
    const double width = std::numbers::sqrt2 * k;
    const double raisedWidth = std::sqrt(2 * gain) * k;
    const double scale = 1 + width + k * k;
    return {.b0 = (1 + raisedWidth + gain * k * k) / scale,
            .b1 = 2 * (gain * k * k - 1) / scale,
            .b2 = (1 - raisedWidth + gain * k * k) / scale,
            .a1 = 2 * (k * k - 1) / scale,
            .a2 = (1 - width + k * k) / scale};
}

// The mirror image of lowShelf(): `gain` moves from the k² terms to the constant ones, so the
// highest frequencies are raised and the lowest stay.
inline BiquadCoefficients highShelf(double corner, double decibels) {
    if (decibels < 0)
        return highShelf(corner, -decibels).inverse();
    const double gain = amplitude(decibels);
    const double k = corner;
    const double width = std::numbers::sqrt2 * k;
    const double raisedWidth = std::sqrt(2 * gain) * k;
    const double scale = 1 + width + k * k;
    return {.b0 = (gain + raisedWidth + k * k) / scale,
            .b1 = 2 * (k * k - gain) / scale,
            .b2 = (gain - raisedWidth + k * k) / scale,
            .a1 = 2 * (k * k - 1) / scale,
            .a2 = (1 - width + k * k) / scale};
}

// Reaches `gain` at the corner and falls back to 1 at both ends of the spectrum. A higher quality
// makes a narrower peak.
inline BiquadCoefficients peak(double corner, double quality, double decibels) {
    if (decibels < 0)
        return peak(corner, quality, -decibels).inverse();
    const double gain = amplitude(decibels);
    const double k = corner;
    const double width = k / quality;
    const double raisedWidth = gain * k / quality;
    const double scale = 1 + width + k * k;
    return {.b0 = (1 + raisedWidth + k * k) / scale,
            .b1 = 2 * (k * k - 1) / scale,
            .b2 = (1 - raisedWidth + k * k) / scale,
            .a1 = 2 * (k * k - 1) / scale,
            .a2 = (1 - width + k * k) / scale};
}

} // namespace effects
