#pragma once

#include "platform/ui/drawing/UIImage.h"

#include <QColor>

// A menu is a white plate with colours of its own; only a dark skin gives it others.
struct MenuColors {
    QColor ground = Qt::white;
    QColor text;
    QColor markedText = Qt::blue;
    QColor disabledText{128, 128, 128};
    QColor pressed;
    QColor separator;
    QColor stripe; // at the title
    bool isDark = false;

    [[nodiscard]] static MenuColors ofContextMenu();
    [[nodiscard]] static MenuColors ofPopup();

    // Grey icons are made for white, and take the colour of the text on a dark ground. Coloured ones stay.
    [[nodiscard]] UIImage icon(const UIImage &image) const;
};
