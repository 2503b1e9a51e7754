/*
 * Combines a view's stored values with its animations into what one frame shows. The constructor
 * starts from the current bounds, opacity and centre, lets the animations change them in turn, and
 * builds the transform last, because the anchor depends on the final bounds.
 */
#include "platform/ui/drawing/ShownView.h"

#include "platform/ui/views/UIView.h"

namespace {
constexpr double Invisible = 0.01;
}

ShownView::ShownView(const UIView &view)
    : bounds(view.bounds_.shown()),
      alpha(view.alpha_.shown()),
      moving(view.isTravelling() || view.alpha_.moving()),
      changing(view.bounds_.moving() || view.background_.moving()) {
    QPointF offset;
    double scale = 1;
    double angle = 0;
    for (const auto &[key, running] : view.animations_) {
        const auto seconds = view.animationSeconds(running);
        // An ended or paused animation needs no next frame, yet it may still give a value below,
        // so the two are tested apart.
        const bool runs = !running.animation.endedAt(seconds) && !view.pausedAt_;
        (running.animation.kind == LayerAnimation::Height ? changing : moving) |= runs;
        double value = 0;
        if (!running.animation.valueAt(seconds, value))
            continue;
        switch (running.animation.kind) {
        case LayerAnimation::MoveX:
            offset.rx() += value;
            break;
        case LayerAnimation::MoveY:
            offset.ry() += value;
            break;
        case LayerAnimation::Rotation:
            angle += value;
            break;
        case LayerAnimation::Scale:
            scale *= value;
            break;
        case LayerAnimation::Height:
            bounds.setHeight(value);
            break;
        case LayerAnimation::Alpha:
            alpha = value;
            break;
        }
    }
    const auto anchor = bounds.topLeft() + view.originOfAnchor(bounds.size());
    const auto center = view.center_.shown() + offset;
    // The anchor goes to the origin first, so that scaling and turning happen around it. Without
    // either, an anchor at (50, 25) and a centre at (200, 100) put the corner (0, 0) at (150, 75).
    toSuperview = QTransform::fromTranslate(-anchor.x(), -anchor.y());
    if (scale != 1 || angle != 0)
        toSuperview *= QTransform().rotateRadians(angle).scale(scale, scale);
    toSuperview *= view.transform_.shown() * QTransform::fromTranslate(center.x(), center.y());
    visible = !view.hidden() && alpha >= Invisible;
}

QRectF ShownView::extent(const UIView &view) const {
    const double reach = view.shadow_.reach();
    const auto own = bounds.adjusted(-reach, -reach, reach, reach);
    return view.clips_ ? own : own | view.contentExtent();
}
