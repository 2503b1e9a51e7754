#pragma once

#include "screen-framework/NRaBaseViewController.h"

class NBaseFrameController;

// Uncovers the phone's side bar: a drag or the menu button moves
// the host's canvas to the left and shrinks it.
class SidebarSlide : public UIResponder, public UIGestureRecognizerDelegate {
public:
    static constexpr double Width = 254; // of the menu, at the right edge

    // The host owns this.
    SidebarSlide(NBaseFrameController &host, ScreenPtr sidebar) : host_(host), sidebar_(std::move(sidebar)) {}
    void init() override;

    bool isOpen() const { return isOpen_; }
    void showSidebar() { slide(true, {}); }
    void hideSidebar() { slide(false, {}); }
    void toggle() { slide(!isOpen_, {}); }
    Deferred<bool> willToggle; // a slide begins, towards open or not

    const GesturePtr &drag() const { return drag_; }

    bool shouldBegin(UIGestureRecognizer &gesture) override;
    bool shouldRecognizeSimultaneously(UIGestureRecognizer &, UIGestureRecognizer &) override { return true; }

private:
    void dragged(UIGestureRecognizer &drag);
    void slide(bool open, std::optional<double> velocity);
    void arrive();
    void attachSidebar();
    void setOffset(double x);

    NBaseFrameController &host_;
    ScreenPtr sidebar_;
    GesturePtr drag_;
    ViewPtr canvasMaskView_; // while it is open: a tap on the canvas closes it
    double offsetBeforeDrag_ = 0;
    bool isOpen_ = false;
    Lifetime sliding_;
};
