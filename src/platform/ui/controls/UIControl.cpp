/*
 * Turns touches into control events and keeps the enabled, selected and highlighted state.
 * touchesBegan() asks beginTracking() whether to follow the touch, and once tracking_ is false the
 * rest of that touch has no effect. Subclasses steer through the tracking hooks and learn of a new
 * state through stateChanged(). Events go out through sendActions(), to the targets whose owner
 * still lives.
 */
#include "platform/ui/controls/UIControl.h"

#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/input/UITouch.h"

#include <algorithm>

namespace {

// A finger covers more than its point: it may slip this far off the control and still mean it.
constexpr double Slip = 20;

// A control 40 wide takes x from -20 up to 60.
bool meant(const UIControl &control, const UITouch &touch) {
    return control.bounds().adjusted(-Slip, -Slip, Slip, Slip).contains(touch.locationIn(control));
}

} // namespace

void UIControl::addTarget(Owner owner, std::function<void(UIControl &)> action, ControlEvent event) {
    targets_.push_back({std::move(owner), std::move(action), event});
}

void UIControl::removeTargets(ControlEvent event) {
    std::erase_if(
        targets_, [event](const Target &target) { return target.event == event; });
}

void UIControl::sendActions(ControlEvent event) {
    // An action may let go of the last other reference to this control, so it is held until the
    // loop is done.
    const auto self = shared_from_this();
    // A copy: an action may add and remove targets.
    const auto targets = targets_;
    for (const auto &target : targets)
        if (target.event == event)
            if (const auto owner = target.owner.lock())
                target.action(*this);
}

void UIControl::setEnabled(bool enabled) {
    // The new value is in place before stateChanged() runs, since that reads it through state().
    // Setting the same value again does nothing.
    if (std::exchange(enabled_, enabled) != enabled)
        stateChanged();
}

void UIControl::setSelected(bool selected) {
    if (std::exchange(selected_, selected) != selected)
        stateChanged();
}

void UIControl::setHighlighted(bool highlighted) {
    if (highlighted == this->highlighted())
        return;
    // Goes first, because state() asks the view for the highlight.
    UIView::setHighlighted(highlighted);
    stateChanged();
}

ControlStates UIControl::state() const {
    ControlStates state;
    state.setFlag(ControlState::Highlighted, highlighted());
    state.setFlag(ControlState::Disabled, !enabled_);
    state.setFlag(ControlState::Selected, selected_);
    return state;
}

AccessibleElement UIControl::accessibleElement() {
    const bool isPressed = std::ranges::any_of(targets_, [](const Target &target) {
        return target.event == ControlEvent::TouchUpInside || target.event == ControlEvent::TouchDown;
    });
    return {.role = isPressed ? QAccessible::Button : QAccessible::NoRole,
            .isPressable = isPressed,
            .isEnabled = enabled_};
}

bool UIControl::beginTracking(const UITouch &) {
    return true;
}

bool UIControl::continueTracking(const UITouch &) {
    return true;
}

void UIControl::touchesBegan(const UITouch &touch) {
    if (!enabled_)
        return;
    tracking_ = beginTracking(touch);
    setHighlighted(tracking_);
    if (tracking_)
        sendActions(ControlEvent::TouchDown);
}

void UIControl::touchesMoved(const UITouch &touch) {
    if (!tracking_)
        return;
    // Slipping off takes the highlight away but doesn't end the tracking, so the highlight returns
    // with the finger.
    setHighlighted(meant(*this, touch));
    tracking_ = continueTracking(touch);
    // A touch given up here gets neither endTracking() nor cancelTracking(), and no event when the
    // finger lifts.
    if (!tracking_)
        setHighlighted(false);
}

void UIControl::touchesEnded(const UITouch &touch) {
    // Cleared before the hook and the actions, which may call back into the control.
    if (!std::exchange(tracking_, false))
        return;
    setHighlighted(false);
    // Comes before the event, so that actions find the value the control has settled on, as with a
    // switch that flips here.
    endTracking(touch);
    sendActions(meant(*this, touch) ? ControlEvent::TouchUpInside : ControlEvent::TouchUpOutside);
}

void UIControl::touchesCancelled(const UITouch &) {
    if (!std::exchange(tracking_, false))
        return;
    setHighlighted(false);
    cancelTracking();
}
