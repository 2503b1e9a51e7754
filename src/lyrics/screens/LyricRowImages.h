#pragma once

#include "platform/ui/drawing/UIImage.h"

#include <QColor>
#include <QFont>

// A row's text and its effects. An invalid colour leaves its effect out.
struct LyricRowLook {
    static constexpr double Margin = 6; // around the text, for the effects

    QString text;
    QFont font;
    QColor shadow = {};
    QColor glow = {};
    QColor outline = {};
    QColor sungOutline = {}; // lies over the other as far as the row is sung
    bool operator==(const LyricRowLook &) const = default;

    [[nodiscard]] QSizeF textSize() const;
    // With the margin, in whole pixels.
    [[nodiscard]] QSizeF size(double scale) const { return sizeAround(textSize(), scale); }
    [[nodiscard]] static QSizeF sizeAround(QSizeF letters, double scale);
    void drawLetters(QPainter &painter, const QColor &color, QPointF shift = {}) const;
};

// What is slow to draw of a row, several milliseconds in all. Any thread may draw it.
struct LyricRowImages {
    [[nodiscard]] static LyricRowImages draw(const LyricRowLook &look, double scale);

    double scale = 0; // 0: not drawn
    UIImage letters;  // white, to be tinted; null if some have colours of their own, as emoji do
    UIImage sungOutline;
    UIImage back; // glow, and outline or shadow
};
