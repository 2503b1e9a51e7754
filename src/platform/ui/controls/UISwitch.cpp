/*
 * Moves a knob between two sides and tells its targets when the user has done so. A drag flips the
 * switch each time the finger crosses the middle, a tap when the finger lifts; dragged_ keeps one
 * touch from doing both. Either way leads through flip(), which sends ValueChanged, while setOn()
 * changes only the value and the looks.
 */
#include "platform/ui/controls/UISwitch.h"

#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/drawing/Tint.h"
#include "platform/ui/input/UITouch.h"

namespace {

constexpr QSizeF Size(51, 31);
constexpr double Edge = 2;
constexpr double Knob = 27;
constexpr double MoveSeconds = 0.2;
constexpr QColor OffColor(216, 216, 220);

} // namespace

void UISwitch::init() {
    UIControl::init();
    setCornerRadius(Size.height() / 2);
    setBorder(1, QColor(0, 0, 0, 40)); // some skins are as grey as a switch that is off
    knob_ = make<UIView>({Edge, Edge, Knob, Knob});
    // Touches on the knob are meant for the switch, which does the tracking.
    knob_->setUserInteractionEnabled(false);
    knob_->setBackground(QColor(Qt::white));
    knob_->setCornerRadius(Knob / 2);
    knob_->setShadow(QColor(0, 0, 0, 60), 1.5);
    addSubview(knob_);
    show(false);
}

void UISwitch::setFrame(const QRectF &frame) {
    UIControl::setFrame({frame.topLeft(), Size});
}

void UISwitch::setOn(bool on) {
    // Outside a window nobody would see the movement, so the knob is simply put in place.
    if (std::exchange(on_, on) != on)
        show(window() != nullptr);
}

void UISwitch::show(bool animated) {
    const auto state = [this] {
        // On puts the knob at 51 - 2 - 27 = 22, off at 2.
        knob_->setFrame({on_ ? Size.width() - Edge - Knob : Edge, Edge, Knob, Knob});
        setBackground(on_ ? DefaultTint : OffColor);
    };
    if (animated)
        animate(MoveSeconds, state);
    else
        state();
}

AccessibleElement UISwitch::accessibleElement() {
    return {.role = QAccessible::CheckBox, .isPressable = true, .isEnabled = enabled(), .isOn = on_};
}

bool UISwitch::beginTracking(const UITouch &) {
    dragged_ = false;
    return true;
}

bool UISwitch::continueTracking(const UITouch &touch) {
    // The knob changes sides with the finger.
    const bool side = touch.locationIn(*this).x() > Size.width() / 2;
    // Without this, a finger resting on the right half of a switch that is off could flip it
    // before it has slid at all.
    const bool moved = touch.locationIn(*this) != touch.previousLocationIn(*this);
    if (moved && side != on_)
        flip();
    return true;
}

void UISwitch::endTracking(const UITouch &touch) {
    // Only flip() sets dragged_, so a finger that wandered without changing sides still counts as
    // a tap, provided that it lifts inside.
    if (!dragged_ && pointInside(touch.locationIn(*this)))
        flip();
}

void UISwitch::flip() {
    dragged_ = true;
    setOn(!on_);
    sendActions(ControlEvent::ValueChanged);
}
