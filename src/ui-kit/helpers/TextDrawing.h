#pragma once

#include "platform/ui/drawing/Text.h"
#include "platform/ui/drawing/UIImage.h"

// Text where no label can stand, and the room that a label needs.

struct AttributedText {
    QString text;
    QFont font;
    QColor color;
};

// One line of a wrapped text.
struct DrawingTextDescription {
    AttributedText aLine;
    QPointF textPoint; // where its baseline begins, from the top of the text
    QSizeF textSize;
};

// The lines stand one and a half lines apart. None for a width of 0.
struct DecomposedText {
    QList<DrawingTextDescription> lines;
    double totalHeight = 0;
};
[[nodiscard]] DecomposedText decomposeTextForLines(const AttributedText &text, double width);

// A block in the middle, 10 points above the bottom of an area of this size. Answers the room above it.
QRectF drawMultiLine(QPainter &painter, const AttributedText &text, QSizeF area);

// The picture with such a block on it.
[[nodiscard]] UIImage blendWithSentence(const UIImage &image, const AttributedText &sentence);
// The picture under a mask, which leaves a band of its own height free at the top, and over that the texts'
// lines: centred, the last one 20 points above the bottom.
[[nodiscard]] UIImage blendWithText(const UIImage &image, const QList<AttributedText> &texts,
                                    const UIImage &mask);
[[nodiscard]] UIImage blendWithText(const UIImage &image, const QStringList &texts, const QFont &font,
                                    const QColor &color, const UIImage &mask);

[[nodiscard]] int calcLabelLine(const QString &text, const QFont &font, double width); // 0 for no text
[[nodiscard]] QSizeF calcLabelSize(const QString &text, const QFont &font, int maxLines, double width);
