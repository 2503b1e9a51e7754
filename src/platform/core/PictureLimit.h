#pragma once

#include <QSize>

[[nodiscard]] constexpr qint64 pixelsOf(QSize size) noexcept {
    return qint64{size.width()} * size.height();
}

// Whether a picture of that size may be read. Some kinds are unpacked whole even to be read at a fraction of
// their size, so that a few bytes could take gigabytes.
[[nodiscard]] constexpr bool isReadablePictureSize(QSize size) noexcept {
    constexpr qint64 MostPixels = 110'000'000; // a phone's photo of 108 megapixels
    return pixelsOf(size) <= MostPixels;
}
