// Where a view is: frame, bounds, centre and transform tied together, and what its size does to its children.
#include "platform/ui/views/UIView.h"
#include "platform/ui/window/UIWindow.h"

namespace {

// One axis of a rectangle, so that the same arithmetic serves width and height.
struct Span {
    double start;
    double length;
};

// The parts that may give or take share the difference by their size.
Span stretched(Span span, double old, double now, bool startFlexes, bool lengthFlexes, bool endFlexes) {
    const double end = old - span.start - span.length;
    const double difference = now - old;
    const int parts = startFlexes + lengthFlexes + endFlexes;
    if (parts == 0)
        return span;
    // Only flexible parts count here. A span at 20 of length 60 in 100 leaves 20 at the end; if
    // length and end flex and 100 becomes 200, the total is 80, so the length gets 75 of the 100
    // and the end the remaining 25.
    const double total =
        (startFlexes ? span.start : 0) + (lengthFlexes ? span.length : 0) + (endFlexes ? end : 0);
    const auto share = [&](double size) {
        // Flexible parts that add up to nothing have no proportion to share by, so each takes an
        // equal part: with two margins of 0 and 40 more room, the start moves by 20.
        return total > 0 ? difference * size / total : difference / parts;
    };
    Span result = span;
    if (startFlexes)
        result.start += share(span.start);
    // Fixed margins can need more than the new size has, and a length must not fall below zero.
    if (lengthFlexes)
        result.length = std::max(0.0, span.length + share(span.length));
    return result;
}

} // namespace

QRectF UIView::frame() const {
    if (exactFrame_)
        return *exactFrame_;
    return toSuperview().mapRect(bounds());
}

void UIView::setFrame(const QRectF &frame) {
    auto bounds = this->bounds();
    if (transform().isIdentity()) {
        bounds.setSize(frame.size());
        applyBounds(bounds, frame.topLeft() + originOfAnchor(frame.size()));
        // This has to follow applyBounds, which forgets the exact frame as soon as the view is
        // resized or moved.
        exactFrame_ = frame;
        return;
    }
    // The frame is the box around the transformed view: scale to the new box, then move there.
    const auto box = transform().mapRect(QRectF({}, bounds.size()));
    // An empty box has no ratio to scale by, so the size then stays. Scaled by 2, bounds of 50 ×
    // 20 fill a box of 100 × 40; a frame of 200 × 40 makes them 100 × 20.
    if (!box.isEmpty())
        bounds.setSize(
            {bounds.width() * frame.width() / box.width(), bounds.height() * frame.height() / box.height()});
    applyBounds(bounds, center());
    // The size is already applied, so frame() tells where the new box lies, and the centre moves
    // by what is missing.
    applyBounds(bounds, center() + frame.topLeft() - this->frame().topLeft());
}

void UIView::setBounds(const QRectF &bounds) {
    if (bounds.size() == this->bounds().size() || !transform().isIdentity()) {
        applyBounds(bounds, center());
        return;
    }
    // setFrame takes over only a size and keeps the origin of the bounds, so the new origin goes
    // in first. The size then passes through the virtual setFrame, and the centre stays.
    applyBounds(QRectF(bounds.topLeft(), this->bounds().size()), center());
    setFrame(QRectF(center() - originOfAnchor(bounds.size()), bounds.size()));
}

void UIView::setCenter(const QPointF &center) {
    applyBounds(bounds(), center);
}

void UIView::applyBounds(const QRectF &bounds, const QPointF &center) {
    const auto old = this->bounds().size();
    const bool travels = window_ != nullptr;
    const bool shifted = bounds_.set(bounds, travels);
    const bool resized = shifted && old != bounds.size();
    const bool moved = center_.set(center, travels);
    // A new origin of the bounds alone moves what is inside, not the view in its parent, so the
    // exact frame survives it.
    if (resized || moved)
        exactFrame_.reset();
    if (shifted) // also when a child fills the view before and after
        lookChanged(!clips_);
    if (moved)
        placeChanged();
    if (resized) {
        autoresizeSubviews(old, bounds.size());
        sizeChanged();
    }
}

void UIView::sizeChanged() {
    setNeedsLayout();
    setNeedsDisplay();
    lookChanged();
}

// The centre stays and the view moves around it: 100 wide with its centre at 50, it starts at 0
// with the anchor at 0.5 and at 50 with the anchor at 0.
void UIView::setAnchorPoint(const QPointF &anchor) {
    anchor_ = anchor;
    exactFrame_.reset();
    placeChanged();
}

void UIView::setTransform(const QTransform &transform) {
    if (!transform_.set(transform, window_))
        return;
    exactFrame_.reset();
    placeChanged();
}

void UIView::autoresizeSubviews(const QSizeF &old, const QSizeF &now) {
    // The loop runs over a copy, since setFrame is virtual and may change the list.
    for (const auto &view : subviews()) {
        const auto flexes = [&](Flexible part) { return view->autoresizing_.testFlag(part); };
        if (!view->autoresizing_)
            continue;
        // The frame of a transformed child is the box around it, so its untransformed box about
        // the centre is stretched instead.
        const auto box =
            view->transform().isIdentity()
                ? view->frame()
                : QRectF(view->center() - view->originOfAnchor(view->bounds().size()), view->bounds().size());
        const auto x =
            stretched({box.x(), box.width()}, old.width(), now.width(), flexes(Flexible::LeftMargin),
                      flexes(Flexible::Width), flexes(Flexible::RightMargin));
        const auto y =
            stretched({box.y(), box.height()}, old.height(), now.height(), flexes(Flexible::TopMargin),
                      flexes(Flexible::Height), flexes(Flexible::BottomMargin));
        const QRectF placed(x.start, y.start, x.length, y.length);
        if (view->transform().isIdentity())
            view->setFrame(placed);
        else
            view->applyBounds({view->bounds().topLeft(), placed.size()},
                              placed.topLeft() + view->originOfAnchor(placed.size()));
    }
}

QTransform UIView::toSuperview() const {
    // The anchor goes to the origin, is transformed there and then lands on the centre.
    // Untransformed bounds of 100 × 50 with the centre at (80, 40) put their corner at (30, 15).
    const auto offset = bounds().topLeft() + originOfAnchor(bounds().size());
    return QTransform::fromTranslate(-offset.x(), -offset.y()) * transform() *
           QTransform::fromTranslate(center().x(), center().y());
}

QPointF UIView::convertPoint(QPointF point, const UIView *to) const {
    return convertRect({point, QSizeF(0, 0)}, to).topLeft();
}

QRectF UIView::convertRect(const QRectF &rect, const UIView *to) const {
    // The climb ends at the view without a parent, whose own coordinates are the common ground, so
    // both views must hang in the same tree.
    const auto toRoot = [](const UIView *view) {
        QTransform transform;
        for (; view && view->superview_; view = view->superview_)
            transform *= view->toSuperview();
        return transform;
    };
    auto transform = toRoot(this);
    if (to)
        transform *= toRoot(to).inverted();
    return transform.mapRect(rect);
}
