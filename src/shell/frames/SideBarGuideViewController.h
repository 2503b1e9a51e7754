#pragma once

#include "screen-framework/NRaBaseViewController.h"

class NMainFrameController;

// The one-time hint over the phone's main frame: all is dimmed but the menu button, under which a bubble
// bobs. Any tap ends it for good; one on the button or the bubble opens the side bar too.
class SideBarGuideViewController : public NRaBaseViewController {
public:
    explicit SideBarGuideViewController(std::weak_ptr<NMainFrameController> mainFrame)
        : guideDelegate_(std::move(mainFrame)) {}

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    void viewDidDisappear(bool animated) override;
    void touchesEnded(const UITouch &touch) override;
    bool escapePressed() override;

private:
    void close();
    void addBubble(const QRectF &button);
    void animateTips(bool downwards);
    void dummyButtonWasTapped();

    std::weak_ptr<NMainFrameController> guideDelegate_;
    ViewPtr bubbleImageView_;
    Lifetime bobbing_;
};
