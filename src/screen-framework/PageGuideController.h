#pragma once

#include "platform/ui/scrolling/UIScrollView.h"
#include "screen-framework/NRaBaseViewController.h"

class UIButton;
class UIPageControl;

// A guide of full-screen pictures for the phone, swiped or tapped through one by one. The step past the last
// one closes it.
class PageGuideController : public NRaBaseViewController, public UIScrollViewDelegate {
public:
    enum class Guide { FirstRun, SoundEffects, MusicCircle };

    // The guide to push, which counts as seen from now on; null when it has been seen, and on the pad.
    [[nodiscard]] static std::shared_ptr<PageGuideController> unseenGuide(Guide guide);

    // Names of the application's pictures, or paths of files.
    explicit PageGuideController(QStringList pictures) : pictures_(std::move(pictures)) {}

    void viewDidLoad() override;
    void viewDidLayoutSubviews() override;
    void viewWillAppear(bool animated) override;
    void viewDidDisappear(bool animated) override;
    bool escapePressed() override; // skips the rest
    void gestureBegan() override { scrollView_->setScrollEnabled(false); }
    void gestureEnd() override { scrollView_->setScrollEnabled(true); }
    bool shouldAutorotate() const override { return false; }
    Orientations supportedOrientations() const override { return {Orientation::Portrait}; }

    void didScroll(UIScrollView &) override;
    void didEndDragging(UIScrollView &, bool) override { allowLeaving(); }
    void didEndDecelerating(UIScrollView &) override { allowLeaving(); }

private:
    void addButtons();
    void turnPage(int page);
    void goOn();
    void close();
    void showPlace();
    void allowLeaving(); // on the last page only

    QStringList pictures_;
    std::shared_ptr<UIScrollView> scrollView_;
    std::shared_ptr<UIPageControl> pageControl_;
    std::shared_ptr<UIButton> skipButton_;
    std::shared_ptr<UIButton> nextButton_;
};
