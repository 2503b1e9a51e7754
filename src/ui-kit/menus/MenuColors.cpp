#include "ui-kit/menus/MenuColors.h"

#include "themes/SkinColors.h"

#include <algorithm>

namespace {

MenuColors unlessDark(const MenuColors &light) {
    const auto skin = SkinColors::current();
    if (!skin.isDark)
        return light;
    return {.ground = skin.raisedGround,
            .text = skin.text,
            .markedText = skin.accent,
            .pressed = skin.selectedGround,
            .separator = skin.separator,
            .stripe = skin.accent,
            .isDark = true};
}

bool isDarkGrey(const QImage &image) {
    const auto pixels = image.convertToFormat(QImage::Format_ARGB32);
    const auto *first = reinterpret_cast<const QRgb *>(pixels.constBits());
    return std::all_of(first, first + qsizetype(pixels.width()) * pixels.height(), [](QRgb pixel) {
        const auto [low, high] = std::minmax({qRed(pixel), qGreen(pixel), qBlue(pixel)});
        return qAlpha(pixel) < 128 || (high < 170 && high - low < 75);
    });
}

} // namespace

MenuColors MenuColors::ofContextMenu() {
    return unlessDark({.text = {71, 67, 66},
                       .pressed = {243, 249, 250},
                       .separator = {212, 235, 243},
                       .stripe = {14, 153, 203}});
}

MenuColors MenuColors::ofPopup() {
    return unlessDark({.text = QColor(0x4f6a74),
                       .pressed = {0x1b, 0x3b, 0x43, 13},
                       .separator = QColor(0xeff8fb),
                       .stripe = QColor(0x0d99ca)});
}

UIImage MenuColors::icon(const UIImage &image) const {
    return isDark && !image.isNull() && isDarkGrey(image.pixels()) ? image.tinted(text) : image;
}
