#pragma once

#include "platform/ui/input/UIGestureRecognizer.h"

// Turns the circling of a finger over a view into an angle for the view, but doesn't turn the view itself.
class OneFingerRotationGestureRecognizer : public UIGestureRecognizer {
public:
    OneFingerRotationGestureRecognizer(Owner owner,
                                       std::function<void(OneFingerRotationGestureRecognizer &)> action);

    double rotation() const { return rotation_; } // radians, clockwise
    double lastRotation() const { return lastRotation_; }
    // A dead zone of this width, which the view never enters: just below zero, or just above it.
    void setUnusedAngle(double radians) { unusedAngle_ = radians; }
    void setRotatedOrientation(bool aboveZero) { aboveZero_ = aboveZero; }

private:
    void turn();

    double rotation_ = 0;
    double lastRotation_ = 0;
    double unusedAngle_ = 0;
    bool aboveZero_ = false;
};
