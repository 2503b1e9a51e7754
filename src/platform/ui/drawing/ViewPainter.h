#pragma once

#include <QImage>
#include <QPainter>

struct ShownView;
class UIView;

// Paints views as they are shown now, each with all it holds.
class ViewPainter {
public:
    explicit ViewPainter(QPainter &painter) : painter_(painter) {}

    void paint(UIView &view); // in its superview's coordinates
    static QImage picture(UIView &view, double scale);
    // Nothing shines through that area of its superview: what lies behind needn't be painted.
    static bool hides(const UIView &view, const QRectF &area);

private:
    static QRectF uncovered(const UIView &view, const QRectF &area, const QRectF &limit);
    static QRectF extent(const UIView &view, const ShownView &shown, std::size_t subviews);
    [[nodiscard]] QRect visiblePart(const QRect &area) const;
    void paintVisible(UIView &view, const ShownView &shown);
    bool paintStillPart(UIView &view, const ShownView &shown, std::size_t subviews);
    void paintParts(UIView &view, const ShownView &shown);
    void paintBack(UIView &view, const ShownView &shown, std::size_t subviews);
    void paintFront(UIView &view, const ShownView &shown, std::size_t firstSubview);
    void paintContent(UIView &view, const ShownView &shown);
    void paintChildren(UIView &view, const ShownView &shown, std::size_t first, std::size_t end);
    static QImage blankPicture(const UIView &view, const ShownView &shown, const QRectF &area, double scale,
                               std::size_t subviews);
    static void paintInto(QImage &picture, const QRectF &area, UIView &view, const ShownView &shown,
                          const QRectF &wanted, std::size_t subviews);
    static bool isRounded(const UIView &view); // with all that it holds
    bool needsSmoothEdge(const UIView &view) const;

    QPainter &painter_;
};

// Of what the painter paints on, leaving aside how its present view is scaled.
double pixelsPerPoint(const QPainter &painter);
// As much more as it takes to end between two pixels everywhere. A view that is turned has no such place.
QRectF onWholePixels(const QRectF &area, const QPainter &painter);
