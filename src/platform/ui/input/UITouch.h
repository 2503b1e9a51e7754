#pragma once

#include <QPointF>

class UIView;

// The finger (or the mouse) on its way over the window. It stays with the view it began on.
struct UITouch {
    UIView *view = nullptr;
    int tapCount = 1;
    QPointF position; // in the window
    QPointF previous;
    bool travelled = false; // too far for a tap
    QPointF lastTap{};      // the first one's place, when this is the second of a double tap

    // Whether it chooses the view when it is lifted: it hasn't travelled, and the tap before it, in a double
    // tap, didn't choose the same place already.
    bool chooses(const UIView &view) const;
    QPointF locationIn(const UIView &view) const;
    QPointF previousLocationIn(const UIView &view) const;
};
