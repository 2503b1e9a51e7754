#pragma once

#include <QPointF>

class UIView;

// The finger (or the mouse) on its way over the window. It stays with the view it began on.
struct UITouch {
    UIView *view = nullptr;
    int tapCount = 1;
    QPointF position; // in the window
    QPointF previous;

    QPointF locationIn(const UIView &view) const;
    QPointF previousLocationIn(const UIView &view) const;
};
