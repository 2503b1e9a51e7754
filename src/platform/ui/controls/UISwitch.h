/*
 * A control that tells taps from drags in its tracking methods and carries out the user's change
 * in flip().
 */
#pragma once

#include "platform/ui/controls/UIControl.h"

// On or off. Its size is its own, whatever the frame says.
class UISwitch : public UIControl {
public:
    void init() override;
    void setFrame(const QRectF &frame) override;

    bool on() const { return on_; }
    void setOn(bool on);

    AccessibleElement accessibleElement() override;
    bool beginTracking(const UITouch &touch) override;
    bool continueTracking(const UITouch &touch) override;
    void endTracking(const UITouch &touch) override;
    bool followsDrags() const override { return true; }

private:
    void flip();
    void show(bool animated);

    bool on_ = false;
    // True once the present touch has flipped the switch. beginTracking() clears it for the next
    // one.
    bool dragged_ = false;
    ViewPtr knob_;
};
