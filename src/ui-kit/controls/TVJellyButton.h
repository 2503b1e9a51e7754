#pragma once

#include "platform/ui/controls/UIButton.h"

// A button that shrinks under the finger and springs back with a little overshoot.
class TVJellyButton : public UIButton {
public:
    void setHighlightScale(double scale) { scale_ = scale; }
    void setHighlightAnimationDuration(double seconds) { pressSeconds_ = seconds; }
    void setUnhighlightAnimationDuration(double seconds) { releaseSeconds_ = seconds; }

    bool beginTracking(const UITouch &touch) override;
    void endTracking(const UITouch &) override { showUnhighlight(); }
    void cancelTracking() override { showUnhighlight(); }

private:
    void showUnhighlight();

    double scale_ = 0.9;
    double pressSeconds_ = 0.1;
    double releaseSeconds_ = 0.15;
};
