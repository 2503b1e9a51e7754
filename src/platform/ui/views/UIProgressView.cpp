/*
 * Paints a track across the middle of the view and over it the done part, whose width is the
 * track's times the progress. Subclasses can move both by overriding trackRect.
 */
#include "platform/ui/views/UIProgressView.h"

#include "platform/ui/accessibility/AccessibleElement.h"

#include <QPainter>
#include <algorithm>

void UIProgressView::init() {
    UIView::init();
    setUserInteractionEnabled(false);
}

void UIProgressView::setProgress(double progress) {
    // Limits to 0 to 1. A NaN fails the comparison and becomes 0.
    progress = progress > 0 ? std::min(progress, 1.0) : 0;
    if (std::exchange(progress_, progress) != progress)
        contentChanged();
}

void UIProgressView::setProgressColor(const QColor &color) {
    progressColor_ = color;
    contentChanged();
}

void UIProgressView::setTrackColor(const QColor &color) {
    trackColor_ = color;
    contentChanged();
}

AccessibleElement UIProgressView::accessibleElement() {
    return {.role = QAccessible::StaticText, .name = QString::number(std::lround(progress_ * 100)) + u'%'};
}

QRectF UIProgressView::trackRect() const {
    // A height of 10 gives a margin of 4 and leaves 2; a view lower than 2 is filled whole.
    const double margin = std::max(0.0, bounds().height() / 2 - 1);
    return bounds().adjusted(0, margin, 0, -margin);
}

void UIProgressView::paintContent(QPainter &painter) {
    auto line = trackRect();
    painter.fillRect(line, trackColor_);
    line.setWidth(line.width() * progress_);
    painter.fillRect(line, progressColor_);
}
