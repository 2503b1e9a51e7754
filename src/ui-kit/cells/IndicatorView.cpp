/*
 * Paints a strip four points wide down the left edge, where a picture takes precedence over the
 * colour, and repaints only when a setter brings a different value.
 */
#include "ui-kit/cells/IndicatorView.h"

#include <QPainter>

void IndicatorView::setIndicatorImage(const UIImage &image) {
    if (std::exchange(image_, image) != image)
        contentChanged();
}

void IndicatorView::setIndicatorColor(const QColor &color) {
    if (std::exchange(color_, color) != color)
        contentChanged();
}

void IndicatorView::paintContent(QPainter &painter) {
    const QRectF bar(0, 0, 4, bounds().height());
    if (!image_.isNull())
        image_.paint(painter, bar);
    else if (color_.isValid())
        painter.fillRect(bar, color_);
}
