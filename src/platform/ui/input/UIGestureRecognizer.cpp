#include "platform/ui/input/UIGestureRecognizer.h"

#include "platform/core/RunLoop.h"
#include "platform/ui/input/GestureArena.h"
#include "platform/ui/views/UIView.h"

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
    if (arena_)
        arena_->drop(*this);
}

void UIGestureRecognizer::leaveView() {
    cancel();
    view_ = nullptr;
}

QPointF UIGestureRecognizer::translationIn(const UIView &view) const {
    return vectorIn(view, touch_.position - origin_);
}

void UIGestureRecognizer::setTranslation(QPointF translation, const UIView &view) {
    const auto window = view.convertPoint(translation, nullptr) - view.convertPoint({}, nullptr);
    origin_ = touch_.position - window;
}

QPointF UIGestureRecognizer::velocityIn(const UIView &view) const {
    const auto isRecent = [now = RunLoop::now()](const Moment &moment) {
        return now - moment.time < VelocityWindow;
    };
    auto first = std::ranges::find_if(trail_, isRecent);
    if (first == trail_.end())
        return {};
    // A slow machine may have seen only the last move and the end.
    if (first != trail_.begin() && std::distance(first, trail_.end()) <= 2)
        --first;
    if (trail_.back().time <= first->time)
        return {};
    const double seconds = static_cast<double>((trail_.back().time - first->time).count()) / 1000;
    return vectorIn(view, (trail_.back().position - first->position) / seconds);
}

void UIGestureRecognizer::follow(const UITouch &touch) {
    touch_ = touch;
    trail_.push_back({RunLoop::now(), touch.position});
    while (trail_.size() > 2 && trail_.back().time - trail_.front().time > 2 * VelocityWindow)
        trail_.pop_front();
}

void UIGestureRecognizer::report(GestureState state) {
    state_ = state;
    const auto self = shared_from_this();
    if (const auto owner = owner_.lock())
        action_(*this);
}
