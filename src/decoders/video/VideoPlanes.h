#pragma once

#include <cstdint>

namespace decoders {

// How the numbers of a video stand for colours.
struct VideoColors {
    static constexpr int Unknown = 2;
    int matrix = Unknown;     // as ITU-T H.273 counts them
    bool isFullRange = false; // black is 0 instead of 16
};

// A decoded picture: how bright it is, and at half its width and height how blue and how red. One in black
// and white has null for these.
struct VideoPlanes {
    int width, height;
    const std::uint8_t *brightness, *blueness, *redness;
    int brightnessStride, colorStride; // from one row to the next

    // Opaque pixels with red in the upper and blue in the lower bytes, row after row.
    void writeRgb(std::uint32_t *pixels, const VideoColors &colors) const;
};

} // namespace decoders
