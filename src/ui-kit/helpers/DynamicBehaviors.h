#pragma once

#include "platform/ui/views/UIView.h"

// Movements as bodies make them. The view's own values are final at once; only its picture moves.

// A hint that a view can be pulled up: it is pushed upwards, falls back and bounces to rest where it was.
struct TVPushHintBehavior {
    double speed = 400;      // of the push, in points a second
    double gravity = 1000;   // points a second, each second
    double elasticity = 0.5; // of the speed, what a bounce leaves; below 1

    void push(UIView &item) const;
};

// The view springs with its centre to a point and swings out there, without turning.
struct TVSnapBehavior {
    double damping = 0.35; // 1 would not swing at all

    void snap(UIView &item, QPointF point) const;
};
