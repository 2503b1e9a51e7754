#include "ui-kit/controls/ColorLabel.h"

void ColorLabel::addText(const QString &text, const QColor &color) {
    if (text.isEmpty())
        return;
    runs_.push_back({text, color});
    contentChanged();
}

void ColorLabel::clearColorTexts() {
    runs_.clear();
    contentChanged();
}

QString ColorLabel::readableText() const {
    QString all;
    for (const auto &run : runs_)
        all += run.text;
    return runs_.empty() ? text() : all;
}

void ColorLabel::drawTextInRect(QPainter &painter, const QRectF &rect) {
    if (runs_.empty())
        return UILabel::drawTextInRect(painter, rect);
    // The run that meets the right edge is cut there; those beyond it wait for a wider label.
    QRectF room(rect.topLeft(), QSizeF(rect.width(), lineHeight(font())));
    for (const auto &run : runs_) {
        if (room.width() <= 0)
            break;
        drawText(painter, run.text, room, font(), run.color);
        room.setLeft(room.left() + textSize(run.text, font()).width());
    }
}
