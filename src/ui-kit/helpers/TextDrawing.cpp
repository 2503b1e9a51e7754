/*
 * Wraps, measures and paints text onto pictures, and works out the size of labels. The blend
 * functions go through drawOver, which paints the picture first and the text above it.
 * decomposeTextForLines splits texts into single lines, which blendWithText then stacks from the
 * bottom up by their heights, without using their textPoint.
 */
#include "ui-kit/helpers/TextDrawing.h"

#include <QFontMetricsF>
#include <QPainter>
#include <algorithm>
#include <cmath>

namespace {

constexpr double BlockMargin = 10;
constexpr double LowestBaseline = 20;
constexpr int MostLines = 1000;

UIImage drawOver(const UIImage &image, const std::function<void(QPainter &)> &drawing) {
    // Without a picture the result is an empty one and the drawing is not called.
    if (image.isNull())
        return {};
    return UIImage::draw(image.size(), [&](QPainter &painter) {
        image.paint(painter, {{}, image.size()});
        drawing(painter);
    });
}

} // namespace

DecomposedText decomposeTextForLines(const AttributedText &text, double width) {
    DecomposedText result;
    if (width <= 0 || text.text.isEmpty())
        return result;
    const double height = lineHeight(text.font);
    const double ascent = QFontMetricsF(text.font).ascent();
    double top = 0;
    for (const auto &line : textLines(text.text, text.font, width)) {
        result.lines.append(
            {{line, text.font, text.color}, {0, top + ascent}, {textSize(line, text.font).width(), height}});
        top += 1.5 * height;
    }
    result.totalHeight = std::round(top);
    return result;
}

QRectF drawMultiLine(QPainter &painter, const AttributedText &text, QSizeF area) {
    const auto size = textSize(text.text, text.font, area);
    // The block is centred as a whole, with its lines flush left inside it. Text of 100 by 40 in
    // an area of 300 by 200 starts at (100, 150); the maximum keeps wider text from starting left
    // of the area.
    const QPointF corner(std::max(0.0, (area.width() - size.width()) / 2),
                         area.height() - size.height() - BlockMargin);
    drawText(painter, text.text, {corner, QSizeF(area.width(), size.height())}, text.font, text.color,
             Alignment::Left, LineBreak::Word);
    return {0, 0, area.width(), corner.y()};
}

UIImage blendWithSentence(const UIImage &image, const AttributedText &sentence) {
    return drawOver(
        image, [&](QPainter &painter) { drawMultiLine(painter, sentence, image.size()); });
}

UIImage blendWithText(const UIImage &image, const QList<AttributedText> &texts, const UIImage &mask) {
    const QRectF whole({}, image.size());
    QList<DrawingTextDescription> lines;
    for (const auto &text : texts)
        lines += decomposeTextForLines(text, whole.width()).lines;
    return drawOver(image, [&](QPainter &painter) {
        // A mask as high as the picture or higher would have no room below its free band, so it is
        // left out.
        if (!mask.isNull() && mask.size().height() < whole.height())
            mask.paint(painter, whole.adjusted(0, mask.size().height(), 0, 0));
        double baseline = whole.height() - LowestBaseline;
        for (auto line = lines.crbegin(); line != lines.crend(); ++line) {
            const auto &[text, font, color] = line->aLine;
            const double height = line->textSize.height();
            drawText(painter, text, {0, baseline - QFontMetricsF(font).ascent(), whole.width(), height}, font,
                     color, Alignment::Center, LineBreak::Clip);
            baseline -= height * 4 / 3;
        }
    });
}

UIImage blendWithText(const UIImage &image, const QStringList &texts, const QFont &font, const QColor &color,
                      const UIImage &mask) {
    QList<AttributedText> attributed;
    for (const auto &text : texts)
        attributed.append({text, font, color});
    return blendWithText(image, attributed, mask);
}

int calcLabelLine(const QString &text, const QFont &font, double width) {
    return text.isEmpty() ? 0 : std::min(MostLines, static_cast<int>(textLines(text, font, width).size()));
}

QSizeF calcLabelSize(const QString &text, const QFont &font, int maxLines, double width) {
    // Three wrapped lines of 20 with maxLines 2 give a height of 40. A maxLines of 0 gives no
    // height, not an unlimited one.
    return {width, lineHeight(font) * std::min(maxLines, calcLabelLine(text, font, width))};
}
