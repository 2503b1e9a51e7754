#pragma once

#include "platform/ui/Types.h"

#include <QColor>
#include <QFont>
#include <QRectF>
#include <QStringList>
#include <memory>
#include <optional>

class QPainter;

// Fonts, measuring and drawing of text. Everything that shows text measures it here, unrounded, so that a
// text exactly as wide as its view is neither cut nor scrolled.

QFont systemFont(double size, bool bold = false);
std::optional<QFont> fontNamed(const QString &name, double size);

double lineHeight(const QFont &font);
QSizeF textSize(const QString &text, const QFont &font, QSizeF limit = {},
                LineBreak lineBreak = LineBreak::Word); // {}: one line
QStringList textLines(const QString &text, const QFont &font, double width,
                      LineBreak lineBreak = LineBreak::Word);

// From the top of the rectangle, as many lines as it holds. A glow shines through behind the letters.
void drawText(QPainter &painter, const QString &text, const QRectF &rect, const QFont &font,
              const QColor &color, Alignment alignment = Alignment::Left,
              LineBreak lineBreak = LineBreak::Tail, const QColor &glow = {});

// Tests put one in that knows fixed sizes.
struct TextMeasurer {
    virtual ~TextMeasurer() = default;
    virtual double width(const QString &text, const QFont &font);
    virtual double lineHeight(const QFont &font);
};
void setTextMeasurer(std::shared_ptr<TextMeasurer> measurer); // null: the real one
