#pragma once

#include "platform/core/Timer.h"

#include <QRectF>
#include <functional>

class QPainter;

// The thin bars that say for a moment where in the content one is.
class ScrollIndicators {
public:
    Qt::Orientations directions = Qt::Horizontal | Qt::Vertical;

    explicit ScrollIndicators(std::function<void()> repaint) : repaint_(std::move(repaint)) {}
    void show(); // they fade once nothing has called for a while

    // The track is what they may cover; the content's offset runs from low to high.
    void paint(QPainter &painter, const QRectF &track, QPointF offset, QPointF low, QPointF high) const;

private:
    void fade();
    [[nodiscard]] double strength() const;

    std::function<void()> repaint_;
    Milliseconds shown_{-10000};
    Timer fading_;
};
