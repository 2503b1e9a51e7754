#pragma once

#include "platform/ui/controls/UIControl.h"

class TVCircularProgressView;
class UIImageView;

// A rotary knob, turned with one finger around its middle, in a ring that shows its value.
// Sends ValueChanged.
class TVKnobView : public UIControl {
public:
    void init() override;

    double value() const { return value_; }
    void setValue(double value, bool animated = false); // kept within the range
    void setMinimumValue(double value) { minimum_ = value; }
    void setMaximumValue(double value) { maximum_ = value; }
    double defaultValue() const { return clamped(default_); }
    void setDefaultValue(double value) { default_ = value; }
    void setContinuous(bool continuous) { continuous_ = continuous; } // off: it reports on release only
    void setShouldUpdateProgress(bool update) {
        shouldUpdateProgress_ = update;
    } // off: the ring stays as it is

    // Where the minimum and the maximum lie, in degrees clockwise from the right.
    void setRotationBeganAngle(double degrees);
    void setRotationEndAngle(double degrees);
    double rotationAngleScope() const;
    // From the minimum, at which the knob's picture points.
    double angleForValue(double value) const;
    double valueForAngle(double degrees) const;
    double radian() const;
    void setRadian(double radians);

    void setKnobImage(const UIImage &image);
    void setBackgroundImage(const UIImage &image, ControlStates states = {});
    TVCircularProgressView &backgroundImageView() { return *ring_; }

    AccessibleElement accessibleElement() override;
    bool followsDrags() const override { return enabled(); }
    bool beginTracking(const UITouch &touch) override;
    bool continueTracking(const UITouch &touch) override;
    void endTracking(const UITouch &touch) override;
    void cancelTracking() override;

protected:
    void stateChanged() override;

private:
    double clamped(double value) const { return std::max(minimum_, std::min(value, maximum_)); }
    std::optional<double> angleOf(const UITouch &touch) const; // none in the very middle
    bool handleTouch(const UITouch &touch);

    std::shared_ptr<TVCircularProgressView> ring_;
    std::shared_ptr<UIImageView> knob_;
    UIImage normalImage_, highlightedImage_, disabledImage_;
    double value_ = 0;
    double minimum_ = 0;
    double maximum_ = 1;
    double default_ = 0;
    double beganAngle_ = 0;
    double endAngle_ = 0;
    bool continuous_ = true;
    bool shouldUpdateProgress_ = true;
    std::optional<double> fingerAngle_; // while it is being turned
};
