#include "platform/ui/input/UITouch.h"

#include "platform/ui/views/UIView.h"

namespace {

QPointF fromWindow(QPointF point, const UIView &view) {
    const UIView *root = &view;
    while (root->superview())
        root = root->superview();
    return root->convertPoint(point, &view);
}

} // namespace

bool UITouch::chooses(const UIView &target) const {
    const bool repeats = tapCount > 1 && target.pointInside(fromWindow(lastTap, target));
    return !travelled && !repeats && target.pointInside(locationIn(target));
}

QPointF UITouch::locationIn(const UIView &target) const {
    return fromWindow(position, target);
}

QPointF UITouch::previousLocationIn(const UIView &target) const {
    return fromWindow(previous, target);
}
