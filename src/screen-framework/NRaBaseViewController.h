#pragma once

#include "platform/ui/controllers/UIViewController.h"
#include "platform/ui/input/UIGestureRecognizer.h"
#include "platform/ui/views/UIView.h"

#include <climits>

class NBaseNavigationController;
class NRaBaseViewController;
class TabBarFrameController;
class UIPopoverController;
class UIScrollView;

using ScreenPtr = std::shared_ptr<NRaBaseViewController>;

// Follows the scrolling of a screen's list.
class TabBarScrollViewSynchronizer {
public:
    virtual ~TabBarScrollViewSynchronizer() = default;
    virtual void synchronizedScrollViewDidScroll(UIScrollView &list) = 0;
};

enum class TransitionDirection { Horizontal = 0, Vertical = 1, None = 2 };

// The root of all screens: its place in a stack or under a tab, and the slide and the swipe by which it comes
// and goes. It draws nothing; nearly all screens derive from NBaseFrameController.
class NRaBaseViewController : public UIViewController, public UIGestureRecognizerDelegate {
public:
    // A stack refuses a screen as deep as its top, so screens of this depth never cover each other.
    static constexpr int Deepest = INT_MAX;

    // Whoever opens the screen sets these first.
    int depth = 0;
    bool nonInbuilt = false;       // it stands alone in a stack, not under a tab
    bool themeInsensitive = false; // it keeps fixed, light colours whatever the skin
    QString statOrigin;
    virtual QString statModule() const { return statModule_; }
    void setStatModule(const QString &module) { statModule_ = module; }
    Deferred<> operationBlock; // the splash and the guides run it when they have disappeared

    // Where it is. A page under a tab has the stack and the popover of its tabbed screen.
    std::shared_ptr<NBaseNavigationController> sharedNavigationController() const;
    void setSharedNavigationController(std::weak_ptr<NBaseNavigationController> stack) {
        stack_ = std::move(stack);
    }
    std::shared_ptr<UIPopoverController> sharedPopoverController() const;
    void setSharedPopoverController(std::weak_ptr<UIPopoverController> popover) {
        popover_ = std::move(popover);
    }
    std::shared_ptr<TabBarFrameController> tabBarController() const { return tabs_.lock(); }
    void setTabBarController(std::weak_ptr<TabBarFrameController> tabs) { tabs_ = std::move(tabs); }
    ScreenPtr priorController() const { return prior_.lock(); } // the screen below
    void setPriorController(std::weak_ptr<NRaBaseViewController> prior) { prior_ = std::move(prior); }
    virtual bool isFront() const;

    int depthAbove() const { return depth == Deepest ? INT_MIN : depth + 1; }
    void push(const ScreenPtr &screen); // one deeper, on this screen's stack, with its slide

    // Tabs and the pad's detail column ask a screen for its content when they first show it. An override
    // calls this one too.
    virtual void initViewInfos() { viewInfoLoaded_ = true; }
    bool viewInfoLoaded() const { return viewInfoLoaded_; }

    // What containers pass on.
    virtual bool canRotate() const { return false; }
    virtual void viewDidRotateTo(Orientation) {}
    virtual void gestureBegan() {} // a drag of the whole screen: what scrolls in it holds still
    virtual void gestureEnd() {}
    virtual void titleLabelClicked() {}
    virtual void setScrollViewSynchronizer(std::weak_ptr<TabBarScrollViewSynchronizer> synchronizer);
    virtual void scrollScrolledViewTo(QPointF) {}

    // The swipe that closes the screen.
    TransitionDirection transitionDirection = TransitionDirection::Horizontal;
    bool disableLeftTranslate = false;
    bool disableRightTranslate = false;
    bool disableScale = false; // it keeps its size under the next screen
    bool enableGesture() const { return swipe_ && swipe_->enabled(); }
    void setEnableGesture(bool enabled);
    virtual ViewPtr gestureTargetView() { return view(); }
    void reloadGestureTargetView();

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewDidAppear(bool animated) override;
    bool shouldBegin(UIGestureRecognizer &gesture) override;
    bool shouldRecognizeSimultaneously(UIGestureRecognizer &gesture, UIGestureRecognizer &other) override;

protected:
    virtual QRectF paintedArea() { return view()->bounds(); } // what darkens under the next screen
    virtual bool swipeMayClose() const { return true; }       // now, where the gesture is enabled
    std::shared_ptr<TabBarScrollViewSynchronizer> scrollViewSynchronizer() const {
        return synchronizer_.lock();
    }

private:
    friend class NBaseNavigationController;

    // A slide that is half way goes on from a drag, at that velocity.
    void transitionIn(std::optional<double> halfWayVelocity = {});
    void transitionOut(std::optional<double> halfWayVelocity = {});
    void slide(std::optional<double> halfWayVelocity, const std::function<void()> &changes);
    void finishSlide(); // at once
    void swiped(UIGestureRecognizer &swipe);
    void followSwipe(QPointF translation);
    bool swipeCloses(QPointF translation, double velocity);
    double along(QPointF point) const;
    void moveAlong(double offset);
    void recede(double scale, double darkness); // under another screen
    void comeForward();

    std::weak_ptr<NBaseNavigationController> stack_;
    std::weak_ptr<UIPopoverController> popover_;
    std::weak_ptr<TabBarFrameController> tabs_;
    std::weak_ptr<NRaBaseViewController> prior_;
    std::weak_ptr<TabBarScrollViewSynchronizer> synchronizer_;
    QString statModule_;
    GesturePtr swipe_;
    std::weak_ptr<UIView> swipedIn_; // takes no touches meanwhile
    ViewPtr darkMaskView_;
    Lifetime sliding_;
    bool isSliding_ = false;
    bool isLeaving_ = false;
    bool isDragged_ = false;
    bool viewInfoLoaded_ = false;
};
