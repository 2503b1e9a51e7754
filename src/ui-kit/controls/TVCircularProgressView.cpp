/*
 * Paints the picture first, then a full ring in the track colour, then the arc of the value on
 * top. The setters store what they get and ask for a repaint only on a real change; the shapes are
 * worked out in drawRect. Angles stay in radians until ringSector turns them into the degrees of
 * Qt's paths.
 */
#include "ui-kit/controls/TVCircularProgressView.h"

#include <QLinearGradient>
#include <QPainter>
#include <QPainterPath>
#include <QtMath>
#include <algorithm>

namespace {

QRectF circle(QPointF center, double radius) {
    return {center - QPointF(radius, radius), center + QPointF(radius, radius)};
}

QPainterPath ringSector(QPointF center, double outer, double inner, double start, double sweep) {
    // Paths count degrees, and the other way round.
    const double from = -qRadiansToDegrees(start), length = -qRadiansToDegrees(sweep);
    // Runs along the outer edge and back along the inner one. Start pi/2 and sweep pi/2 give from
    // -90 and length -90, which is bottom to left. Without a hole the shape is a slice that meets
    // in the center.
    QPainterPath path;
    path.arcMoveTo(circle(center, outer), from);
    path.arcTo(circle(center, outer), from, length);
    if (inner > 0)
        path.arcTo(circle(center, inner), from + length, -length);
    else
        path.lineTo(center);
    path.closeSubpath();
    return path;
}

} // namespace

void TVCircularProgressView::init() {
    UIView::init();
    circleWidth_ = 0.2 * std::min(bounds().width(), bounds().height());
}

void TVCircularProgressView::setValue(double value) {
    // The comparison is false for NaN, which so becomes 0.
    change(value_, value > 0 ? std::min(value, 1.0) : 0.0);
}

double TVCircularProgressView::usedAngle() const {
    const double angle = endAngle_ - startingAngle_;
    return angle > 0 ? angle : angle + 2 * std::numbers::pi;
}

void TVCircularProgressView::drawRect(QPainter &painter, const QRectF &) {
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    backgroundImage_.paint(painter, bounds());
    if (circleWidth_ <= 0)
        return;
    const auto center = bounds().center();
    const double half = std::min(bounds().width(), bounds().height()) / 2;
    const double outer = radius_ > 0 ? radius_ : half;
    const double inner = outer - circleWidth_;
    painter.fillPath(ringSector(center, outer, inner, 0, 2 * std::numbers::pi), trackColor_);
    if (value_ == 0)
        return;
    // The gradient spans the smaller side of the view and not the arc, so a short arc shows only
    // some of its colours.
    QLinearGradient gradient(0, center.y() - half, 0, center.y() + half);
    gradient.setColorAt(0, endColor_);
    gradient.setColorAt(1, beginColor_);
    painter.fillPath(ringSector(center, outer, inner, startingAngle_, value_ * usedAngle()), gradient);
}
