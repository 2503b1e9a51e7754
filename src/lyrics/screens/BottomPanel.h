#pragma once

#include "platform/core/Observation.h"
#include "platform/ui/views/UIView.h"

// A sheet that slides up from the foot of the view that it is added to. It covers all of that view: a tap
// beside the sheet slides it down again, and then the panel removes itself.
class BottomPanel : public UIView {
public:
    // Of a sheet with a row or two of controls. It hides the player's buttons whole.
    static double stripHeight();

    void init() override;

    void close(); // only the first call counts
    bool isClosing() const { return closing_; }

    bool escapePressed() override;
    AccessibleElement accessibleElement() override;
    void layoutSubviews() override;
    void touchesBegan(const UITouch &) override {}
    void touchesMoved(const UITouch &) override {}
    void touchesEnded(const UITouch &touch) override;
    void touchesCancelled(const UITouch &) override {}

protected:
    BottomPanel(const UIImage &background, double height) : background_(background), height_(height) {}

    UIView &sheet() const { return *content_; } // its middle, in a wide window
    void closeWithTheSong();
    virtual void layOutSheet(QSizeF size) = 0;
    virtual void willClose() {}

private:
    void placeSheet();

    const UIImage background_;
    const double height_;
    ViewPtr sheet_;
    ViewPtr content_;
    bool up_ = false;
    bool closing_ = false;
    Observation songChange_;
};
