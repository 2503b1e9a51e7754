#pragma once

#include "platform/ui/drawing/UIImage.h"

#include <QColor>

// Of all menus and popups, after the skin.
struct MenuColors {
    QColor ground;
    QColor text;
    QColor markedText;
    QColor disabledText;
    QColor pressed;
    QColor separator;
    bool isDark = false;

    [[nodiscard]] static MenuColors current();

    // Grey icons are made for white, and take the colour of the text on a dark ground. Coloured ones stay.
    [[nodiscard]] UIImage icon(const UIImage &image) const;
};
