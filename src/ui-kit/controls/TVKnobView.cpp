/*
 * Turns a picture in step with a value and shows the same angle as an arc on the ring behind it. A
 * finger counts only by the change of its angle round the middle: handleTouch adds that step to
 * the angle of the current value and sends the sum through valueForAngle to setValue. setValue
 * itself tells nobody; continueTracking, endTracking and accessibility send ValueChanged.
 * fingerAngle_ holds the last angle and also marks the knob as held.
 */
#include "ui-kit/controls/TVKnobView.h"

#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/input/UITouch.h"
#include "platform/ui/views/UIImageView.h"
#include "ui-kit/controls/TVCircularProgressView.h"
#include "ui-kit/helpers/ViewRotation.h"

#include <QtMath>

namespace {

constexpr double DeadMiddle = 8;   // a squared distance
constexpr double LargestStep = 45; // degrees between two touches
const QString TurnKey = QStringLiteral("turn");

} // namespace

void TVKnobView::init() {
    UIControl::init();
    ring_ = add<TVCircularProgressView>(bounds());
    ring_->setUserInteractionEnabled(false);
    ring_->setCircleWidth(2);
    ring_->setRadius(71);
    ring_->setTrackColor(Qt::transparent);
    ring_->setAutoresizing(Flexible::Width | Flexible::Height);
    knob_ = add<UIImageView>(bounds());
    knob_->setAutoresizing(Flexible::Width | Flexible::Height);
    // Both write to ring_, so it must exist by now. Equal angles make the scope a full 360
    // degrees.
    setRotationBeganAngle(0);
    setRotationEndAngle(0);
}

void TVKnobView::setValue(double value, bool animated) {
    // Taken before value_ changes, as the animation starts from it. With 0 to 100 spread over 360
    // degrees, going from 25 to 50 starts at 90 - 180 = -90 degrees and runs to 0.
    const double before = radian();
    value_ = clamped(value);
    transformToAngle(*knob_, radian());
    knob_->removeAnimation(TurnKey);
    if (animated) // on top of the new angle
        knob_->addAnimation(TurnKey, {.kind = LayerAnimation::Rotation,
                                      .values = {before - radian(), 0},
                                      .duration = 0.2,
                                      .curve = Curve::EaseInOut});
    if (shouldUpdateProgress_)
        ring_->setValue(angleForValue(value_) / rotationAngleScope());
}

void TVKnobView::setRotationBeganAngle(double degrees) {
    beganAngle_ = degrees;
    ring_->setStartingAngle(qDegreesToRadians(degrees));
}

void TVKnobView::setRotationEndAngle(double degrees) {
    endAngle_ = degrees;
    ring_->setEndAngle(qDegreesToRadians(degrees));
}

double TVKnobView::rotationAngleScope() const {
    const double scope = endAngle_ - beganAngle_;
    // From 135 to 45 degrees the scope is -90 + 360 = 270.
    return scope > 0 ? scope : scope + 360;
}

double TVKnobView::angleForValue(double value) const {
    // An empty range would divide by zero, so it stays at angle 0.
    return maximum_ > minimum_ ? (value - minimum_) / (maximum_ - minimum_) * rotationAngleScope() : 0;
}

double TVKnobView::valueForAngle(double degrees) const {
    return minimum_ + degrees / rotationAngleScope() * (maximum_ - minimum_);
}

double TVKnobView::radian() const {
    return qDegreesToRadians(angleForValue(value_));
}

void TVKnobView::setRadian(double radians) {
    setValue(valueForAngle(qRadiansToDegrees(radians)));
}

void TVKnobView::setKnobImage(const UIImage &image) {
    knob_->setImage(image);
}

void TVKnobView::setBackgroundImage(const UIImage &image, ControlStates states) {
    if (!states)
        normalImage_ = image;
    if (states.testFlag(ControlState::Highlighted))
        highlightedImage_ = image;
    if (states.testFlag(ControlState::Disabled))
        disabledImage_ = image;
    stateChanged();
}

void TVKnobView::stateChanged() {
    // Disabled outranks held, and a state without a picture of its own falls back to the normal
    // one.
    const auto &own = !enabled() ? disabledImage_ : fingerAngle_ ? highlightedImage_ : normalImage_;
    ring_->setBackgroundImage(own.isNull() ? normalImage_ : own);
}

AccessibleElement TVKnobView::accessibleElement() {
    const auto turnTo = [this](double value) {
        setValue(value, true);
        sendActions(ControlEvent::ValueChanged);
    };
    return {.role = QAccessible::Dial,
            .isEnabled = enabled(),
            .scale = {{value_, minimum_, maximum_, (maximum_ - minimum_) / 20, {weak(this), turnTo}}}};
}

// Turning

std::optional<double> TVKnobView::angleOf(const UITouch &touch) const {
    const auto way = touch.locationIn(*this) - bounds().center();
    // Less than about 2.8 points from the middle, a tiny move would swing the angle widely.
    if (QPointF::dotProduct(way, way) < DeadMiddle)
        return std::nullopt;
    // 0 is straight up and angles grow clockwise: 90 is right, -90 left.
    return qRadiansToDegrees(std::atan2(way.x(), -way.y()));
}

bool TVKnobView::handleTouch(const UITouch &touch) {
    const auto angle = angleOf(touch);
    if (!angle)
        return false;
    // beginTracking refuses a touch without an angle, so there is an old one to read here. The new
    // one is kept even if the step is refused: 179 to -179 gives -358 and is dropped, and the next
    // step counts from -179.
    const double step = *angle - *std::exchange(fingerAngle_, angle);
    if (std::abs(step) > LargestStep) // also the jump where the angle begins anew, straight down
        return false;
    setValue(valueForAngle(angleForValue(value_) + step));
    return true;
}

bool TVKnobView::beginTracking(const UITouch &touch) {
    fingerAngle_ = angleOf(touch);
    return fingerAngle_.has_value();
}

bool TVKnobView::continueTracking(const UITouch &touch) {
    if (handleTouch(touch) && continuous_)
        sendActions(ControlEvent::ValueChanged);
    return true;
}

void TVKnobView::endTracking(const UITouch &touch) {
    handleTouch(touch);
    cancelTracking();
    // Sent even if the last touch turned nothing, and also when continuous_ is off.
    sendActions(ControlEvent::ValueChanged);
}

void TVKnobView::cancelTracking() {
    fingerAngle_.reset();
    stateChanged();
}
