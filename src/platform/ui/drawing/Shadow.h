#pragma once

#include <QColor>
#include <QRectF>

class QPainter;

// The soft shadow of a box with round corners. It reaches twice its radius beyond the box.
struct Shadow {
    QColor color;
    double radius = 0;

    [[nodiscard]] double reach() const { return 2 * radius; }
    // What lies under the box is left out when the box hides it.
    void paint(QPainter &painter, const QRectF &box, double cornerRadius, bool hidden) const;
};
