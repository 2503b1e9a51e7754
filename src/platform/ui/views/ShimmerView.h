#pragma once

#include "platform/ui/views/UIView.h"

// Holds one view, and while it shimmers dims it but for a band of light that passes over it again and again.
class ShimmerView : public UIView {
public:
    ViewPtr content() const { return content_; }
    void setContent(ViewPtr view); // it gets the bounds
    bool shimmering() const { return shimmering_; }
    void setShimmering(bool shimmering);
    void setShimmeringSpeed(double pointsPerSecond) { speed_ = pointsPerSecond; }

    void layoutSubviews() override;
    void didMoveToWindow() override { setShimmering(shimmering_); }

private:
    void moveLight();

    ViewPtr content_;
    bool shimmering_ = false;
    double speed_ = 230;
    Milliseconds start_{};
    Timer step_;
};
