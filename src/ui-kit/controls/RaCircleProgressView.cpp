/*
 * Paints two shares of a whole as bars or as arcs, the second over the first. Both ways pass the
 * shares through shown, so the setters may store any number.
 */
#include "ui-kit/controls/RaCircleProgressView.h"

#include <QPainter>
#include <algorithm>

namespace {

// What there is to see of it. A song without a duration gives no number at all.
double shown(double share) {
    // The comparison is false for NaN, which therefore shows as 0, as a negative share does; 1.2
    // shows as 1.
    return share > 0 ? std::min(share, 1.0) : 0;
}

} // namespace

void RaCircleProgressView::init() {
    UIView::init();
    // Only a view that was given no frame gets the default size.
    if (frame() == QRectF())
        setFrame({0, 0, 40, 40});
    setBackground(Qt::white);
}

void RaCircleProgressView::paintContent(QPainter &painter) {
    if (type_ == Type::Line)
        paintLines(painter);
    else if (type_ == Type::Ring)
        paintRing(painter);
}

void RaCircleProgressView::paintLines(QPainter &painter) const {
    const auto line = [&](double share, const QColor &color) {
        painter.fillRect(QRectF(0, 0, bounds().width() * shown(share), bounds().height()), color);
    };
    if (!ignoreProgress_)
        line(progress_, tint_);
    line(progress2_, tint2_);
}

void RaCircleProgressView::paintRing(QPainter &painter) const {
    const double side = std::min(bounds().width(), bounds().height());
    // The pen straddles its path, so the ring is smaller by one stroke: a side of 40 has a stroke
    // of 2 and a ring of 38, and its outer edge just touches the bounds.
    const double stroke = 0.05 * side;
    QRectF ring(0, 0, side - stroke, side - stroke);
    ring.moveCenter(bounds().center());
    const auto arc = [&](double share, const QColor &color) {
        constexpr int Sixteenths = 16; // of a degree
        painter.setPen(QPen(color, stroke, Qt::SolidLine, Qt::FlatCap));
        // Qt counts arcs anticlockwise from three o'clock, so 90 degrees is the top and a negative
        // span runs clockwise. A quarter gives -1440.
        painter.drawArc(ring, 90 * Sixteenths, -qRound(360 * Sixteenths * shown(share)));
    };
    painter.setRenderHint(QPainter::Antialiasing);
    arc(1, QColor(255, 255, 255, 77));
    arc(progress_, tint_);
    arc(progress2_, Blue);
}
