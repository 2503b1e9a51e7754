#pragma once

#include "platform/ui/controls/UIButton.h"

// A button whose states only its own two calls change. It lights up for a single tap and stays lit for a
// moment after it; its picture stands beside its title or above it.
class DisableHighlightedAndSelectedButton : public UIButton {
public:
    enum class AlignmentStyle { ImageLeft = 0, ImageAbove = 1 };

    void enableToHighlighted(bool highlighted) { UIButton::setHighlighted(highlighted); }
    void enableToSelected(bool selected) { UIButton::setSelected(selected); }
    void setHighlighted(bool) override {}
    void setSelected(bool) override {}

    void setAlignmentStyle(AlignmentStyle style, double space); // while it has both picture and title

    void layoutSubviews() override;
    bool beginTracking(const UITouch &touch) override;
    void endTracking(const UITouch &) override { cancelTracking(); }
    void cancelTracking() override;

private:
    std::optional<AlignmentStyle> style_;
    double space_ = 0;
    Timer unlight_;
};
