/*
 * Measures how far a panning finger has circled the centre of the view since the last call, adds
 * that to the angle in the view's transform and then runs the action. The action must apply
 * rotation() to the view, because the next step starts again from its transform.
 */
#include "ui-kit/helpers/OneFingerRotationGestureRecognizer.h"

#include "platform/ui/views/UIView.h"

#include <cmath>
#include <numbers>

OneFingerRotationGestureRecognizer::OneFingerRotationGestureRecognizer(
    Owner owner, std::function<void(OneFingerRotationGestureRecognizer &)> action)
    : UIGestureRecognizer(Pan, std::move(owner), [this, action = std::move(action)](UIGestureRecognizer &) {
          if (state() == GestureState::Began || state() == GestureState::Changed)
              turn();
          action(*this);
      }) {}

void OneFingerRotationGestureRecognizer::turn() {
    const auto angleOf = [](QPointF way) { return std::atan2(way.y(), way.x()); };
    const auto &turned = *view();
    const auto finger = locationIn(turned) - turned.bounds().center();
    const double step = angleOf(finger) - angleOf(finger - translationIn(turned));
    setTranslation({}, turned);

    const double now = angleOf({turned.transform().m11(), turned.transform().m12()});
    const double next = now + step;
    const bool dead = aboveZero_ ? next > 0 && next <= unusedAngle_ : next >= -unusedAngle_ && next <= 0;
    // With an unused angle of 0.5, a finger passing from 3.1 to -3.1 radians gives a step of -6.2,
    // beyond 2π - 0.5 ≈ 5.78, so the angle is held.
    const bool stays = unusedAngle_ > 0 && (dead || std::abs(step) > 2 * std::numbers::pi - unusedAngle_);
    lastRotation_ = std::exchange(rotation_, stays ? now : next);
}
