/*
 * Copies a menu's colours from the current skin, so a later change of skin does not reach them,
 * and tints dark grey icons for a dark ground.
 */
#include "ui-kit/menus/MenuColors.h"

#include "themes/SkinColors.h"

#include <algorithm>

namespace {

// A single bright or coloured pixel that is at least half opaque decides against it: (90, 90, 90)
// passes, (200, 200, 200) is too bright, and (150, 60, 60) spreads by 90. A fully transparent
// image passes.
bool isDarkGrey(const QImage &image) {
    const auto pixels = image.convertToFormat(QImage::Format_ARGB32);
    const auto *first = reinterpret_cast<const QRgb *>(pixels.constBits());
    return std::all_of(first, first + qsizetype(pixels.width()) * pixels.height(), [](QRgb pixel) {
        const auto [low, high] = std::minmax({qRed(pixel), qGreen(pixel), qBlue(pixel)});
        return qAlpha(pixel) < 128 || (high < 170 && high - low < 75);
    });
}

} // namespace

MenuColors MenuColors::current() {
    const auto skin = SkinColors::current();
    return {.ground = skin.raisedGround,
            .text = skin.text,
            .markedText = skin.accent,
            .disabledText = skin.secondaryText,
            .pressed = skin.selectedGround,
            .separator = skin.isDark ? skin.separator : skin.selectedGround,
            .isDark = skin.isDark};
}

UIImage MenuColors::icon(const UIImage &image) const {
    // A light skin skips the scan, and the null test comes before the pixels are read.
    return isDark && !image.isNull() && isDarkGrey(image.pixels()) ? image.tinted(text) : image;
}
