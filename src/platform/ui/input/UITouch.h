#pragma once

#include "platform/core/Timer.h"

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
    int finger = 0;         // its number; see GestureArena for others
    Milliseconds time{};    // when it was there, however late that is handled

    // Whether it chooses the view when it is lifted: it hasn't travelled, and the tap before it, in a double
    // tap, didn't choose the same place already.
    bool chooses(const UIView &view) const;
    QPointF locationIn(const UIView &view) const;
    QPointF previousLocationIn(const UIView &view) const;
};
