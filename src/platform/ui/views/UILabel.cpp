/*
 * Draws a text in one font and colour, centred vertically in the bounds. paintContent hands the
 * bounds to drawTextInRect, which shrinks the font where allowed, measures the text and places it.
 * contentExtent makes room for a line taller than the view.
 */
#include "platform/ui/views/UILabel.h"

#include <QPainter>
#include <algorithm>

void UILabel::init() {
    UIView::init();
    setUserInteractionEnabled(false);
}

void UILabel::setText(const QString &text) {
    change(text_, text);
}

void UILabel::setFont(const QFont &font) {
    change(font_, font);
}

void UILabel::setTextColor(const QColor &color) {
    change(textColor_, color);
}

void UILabel::setHighlightedTextColor(const QColor &color) {
    change(highlightedTextColor_, color);
}

void UILabel::setAlignment(Alignment alignment) {
    change(alignment_, alignment);
}

void UILabel::setLineBreak(LineBreak lineBreak) {
    change(lineBreak_, lineBreak);
}

void UILabel::setNumberOfLines(int lines) {
    change(numberOfLines_, lines);
}

void UILabel::setMinimumFontSize(double size) {
    change(minimumFontSize_, size);
}

void UILabel::setHighlighted(bool highlighted) {
    if (highlighted == this->highlighted())
        return;
    UIView::setHighlighted(highlighted);
    contentChanged();
}

void UILabel::sizeToFit() {
    // One line is measured without a limit. Several keep the present width, so that must be set
    // before.
    const bool oneLine = numberOfLines_ == 1;
    const auto size = textSize(
        text_, font_, oneLine ? QSizeF() : QSizeF(bounds().width(), numberOfLines_ * lineHeight(font_)));
    setFrame({frame().topLeft(), size});
}

QRectF UILabel::contentExtent() const {
    // One line is shown even where it is a little too tall for the view.
    const double over = std::max(0.0, lineHeight(font_) - bounds().height()) / 2;
    return bounds().adjusted(0, -over, 0, over);
}

void UILabel::paintContent(QPainter &painter) {
    drawTextInRect(painter, bounds());
}

QFont UILabel::fittingFont(double width) const {
    auto font = font_;
    if (minimumFontSize_ <= 0 || numberOfLines_ != 1)
        return font;
    // Goes down pixel by pixel until the text fits or the minimum is reached; at the minimum it
    // may still be too wide. Qt reports -1 for a font set in points, which ends the loop at once.
    while (font.pixelSize() > minimumFontSize_ && textSize(text_, font).width() > width)
        font.setPixelSize(font.pixelSize() - 1);
    return font;
}

void UILabel::drawTextInRect(QPainter &painter, const QRectF &rect) {
    if (text_.isEmpty() || rect.isEmpty())
        return;
    const auto font = fittingFont(rect.width());
    const double line = lineHeight(font);
    double height = line;
    if (numberOfLines_ != 1) {
        // Two lines of 20 in a height of 100 get 40. The limit below is one line, even in a lower
        // view.
        const double room =
            numberOfLines_ > 0 ? std::min(rect.height(), numberOfLines_ * line) : rect.height();
        height = textSize(text_, font, {rect.width(), std::max(room, line)}).height();
    }
    const QRectF place(rect.left(), rect.top() + (rect.height() - height) / 2, rect.width(), height);
    const auto &color = highlighted() && highlightedTextColor_.isValid() ? highlightedTextColor_ : textColor_;
    drawText(painter, text_, place, font, color, alignment_, lineBreak_);
}
