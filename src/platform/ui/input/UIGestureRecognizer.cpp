#include "platform/ui/input/UIGestureRecognizer.h"

#include "platform/ui/window/UIWindow.h"

#include <algorithm>

namespace {

constexpr Milliseconds VelocityWindow{100};

QPointF vectorIn(const UIView &view, QPointF vector) {
    return UITouch{nullptr, 1, vector, {}}.locationIn(view) - UITouch().locationIn(view);
}

} // namespace

void UIGestureRecognizer::setEnabled(bool enabled) {
    enabled_ = enabled;
    if (!enabled)
        cancel();
}

void UIGestureRecognizer::cancel() {
    if (view_ && view_->window())
        view_->window()->touches().drop(*this);
}

void UIGestureRecognizer::leaveView() {
    cancel();
    view_ = nullptr;
}

QPointF UIGestureRecognizer::translationIn(const UIView &view) const {
    return vectorIn(view, course_->touch.position - course_->origin);
}

void UIGestureRecognizer::setTranslation(QPointF translation, const UIView &view) {
    const auto window = view.convertPoint(translation, nullptr) - view.convertPoint({}, nullptr);
    course_->origin = course_->touch.position - window;
}

QPointF UIGestureRecognizer::velocityIn(const UIView &view) const {
    const auto &trail = course_->trail;
    const auto isRecent = [now = course_->touch.time](const Moment &moment) {
        return now - moment.time < VelocityWindow;
    };
    auto first = std::ranges::find_if(trail, isRecent);
    if (first == trail.end())
        return {};
    // A slow machine may have seen only the last move and the end.
    if (first != trail.begin() && std::distance(first, trail.end()) <= 2)
        --first;
    if (trail.back().time <= first->time)
        return {};
    const double seconds = static_cast<double>((trail.back().time - first->time).count()) / 1000;
    return vectorIn(view, (trail.back().position - first->position) / seconds);
}

void UIGestureRecognizer::Course::follow(const UITouch &moved) {
    touch = moved;
    trail.push_back({touch.time, touch.position});
    while (trail.size() > 2 && trail.back().time - trail.front().time > 2 * VelocityWindow)
        trail.pop_front();
}

bool UIGestureRecognizer::mayBegin(const std::shared_ptr<Course> &course) {
    const auto delegate = delegate_.lock();
    const auto former = std::exchange(course_, course);
    const bool may = !delegate || delegate->shouldBegin(*this);
    if (!may)
        course_ = former;
    return may;
}

bool UIGestureRecognizer::mayRunWith(UIGestureRecognizer &other) {
    const auto own = delegate_.lock();
    const auto others = other.delegate_.lock();
    return (own && own->shouldRecognizeSimultaneously(*this, other)) ||
           (others && others->shouldRecognizeSimultaneously(other, *this));
}

void UIGestureRecognizer::report(std::shared_ptr<Course> course, GestureState state) {
    course_ = std::move(course);
    state_ = state;
    const auto self = shared_from_this();
    if (const auto owner = owner_.lock())
        action_(*this);
}
