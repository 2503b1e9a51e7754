/*
 * Brings a screen into its stack and out again, by a timed slide or under a finger. push sets the
 * depth and hands the screen to the stack; a slide then moves this screen's frame while recede
 * scales and darkens the one below. A swipe moves the same two by hand and ends in transitionIn or
 * transitionOut with its velocity, so both ways meet in slide and finishSlide, where a leaving
 * screen is taken out of the stack. isSliding_ keeps a swipe from starting during a slide.
 */
#include "screen-framework/NRaBaseViewController.h"

#include "screen-framework/NBaseNavigationController.h"
#include "screen-framework/Slide.h"
#include "screen-framework/TabBarFrameController.h"

namespace {

constexpr SlideTime Time{0.08, 0.35};
constexpr double CoveredScale = 0.917;
constexpr double CoveredDarkness = 0.5;
constexpr double FlickVelocity = 1000;

} // namespace

std::shared_ptr<NBaseNavigationController> NRaBaseViewController::sharedNavigationController() const {
    const auto tabs = tabBarController();
    return stack_.expired() && tabs ? tabs->sharedNavigationController() : stack_.lock();
}

std::shared_ptr<UIPopoverController> NRaBaseViewController::sharedPopoverController() const {
    const auto tabs = tabBarController();
    return popover_.expired() && tabs ? tabs->sharedPopoverController() : popover_.lock();
}

// A page under a tab is in front only while its tabbed screen is as well. A screen without a stack
// counts as in front.
bool NRaBaseViewController::isFront() const {
    if (const auto tabs = tabBarController(); tabs && !nonInbuilt)
        return tabs->isFront() && tabs->currentViewController().get() == this;
    const auto stack = stack_.lock();
    return !stack || stack->topViewController().get() == this;
}

void NRaBaseViewController::push(const ScreenPtr &screen) {
    const auto stack = sharedNavigationController();
    if (!stack || !screen)
        return;
    // One above the screen that stands in the stack for this one, which a page or the player does not.
    const auto host = stack_.expired() || !nonInbuilt ? stack->topViewController().get() : this;
    // Set before the push, because the stack compares depths. From a host of depth 2 the screen
    // gets 3; a second push from that host gets 3 again and is refused while the first is on top.
    screen->depth = host->depthAbove();
    stack->pushViewController(screen, true);
}

void NRaBaseViewController::setScrollViewSynchronizer(
    std::weak_ptr<TabBarScrollViewSynchronizer> synchronizer) {
    synchronizer_ = std::move(synchronizer);
}

void NRaBaseViewController::viewDidLoad() {
    view()->setClipsToBounds(true);
    reloadGestureTargetView();
}

void NRaBaseViewController::viewWillAppear(bool) {
    // An override of initViewInfos that leaves out the base call never sets the flag, and the
    // content is asked for at each appearance.
    if (tabBarController() && !viewInfoLoaded_)
        initViewInfos();
}

void NRaBaseViewController::viewDidAppear(bool) {
    comeForward();
}

// Without a velocity the screen starts a full length off, at the right or the bottom, with the one
// below at full size. With one, both go on from where the drag left them.
void NRaBaseViewController::transitionIn(std::optional<double> halfWayVelocity) {
    const auto below = priorController();
    if (!halfWayVelocity) {
        moveAlong(along(view()->bounds().bottomRight()));
        if (below)
            below->recede(1, 0);
    }
    slide(halfWayVelocity, [&] {
        moveAlong(0);
        if (below)
            below->recede(CoveredScale, CoveredDarkness);
    });
}

void NRaBaseViewController::transitionOut(std::optional<double> halfWayVelocity) {
    // A second request to leave is dropped, so it cannot restart the slide.
    if (std::exchange(isLeaving_, true))
        return;
    const auto below = isShown() ? priorController() : nullptr;
    // A screen that was dragged leaves on the side that it was dragged to.
    const bool backwards = halfWayVelocity && along(view()->frame().topLeft()) < 0;
    // A screen 400 wide that was dragged to -50 ends at -400; one let go at 50, or not dragged at
    // all, ends at 400.
    slide(halfWayVelocity, [&] {
        moveAlong(along(view()->bounds().bottomRight()) * (backwards ? -1 : 1));
        if (below)
            below->recede(1, 0);
    });
}

void NRaBaseViewController::slide(std::optional<double> halfWayVelocity,
                                  const std::function<void()> &changes) {
    // Set before shareSight, since the stack may finish the slide from within that call.
    // finishSlide clears the flag, and the test below then starts no animation.
    isSliding_ = true;
    if (const auto stack = stack_.lock())
        stack->shareSight();
    if (!isSliding_)
        return; // it has closed itself
    sliding_ = {};
    UIView::animate(Time.seconds(along(view()->frame().topLeft()), halfWayVelocity), changes,
                    {sliding_, [this](bool) { finishSlide(); }},
                    halfWayVelocity ? Curve::EaseOut : Curve::EaseInOut);
}

void NRaBaseViewController::finishSlide() {
    // Keeps the screen alive to the end of this method, as the stack may hold the last other
    // reference and drop it on removal.
    const auto self = shared_from_this();
    sliding_ = {};
    const auto stack = stack_.lock();
    // The flag is cleared before the stack is tested, so it does not stay set when the stack is
    // gone. A call with no slide under way ends here.
    if (!std::exchange(isSliding_, false) || !stack)
        return;
    if (isLeaving_)
        stack->removeSubViewController(*this);
    else
        stack->shareSight();
}

double NRaBaseViewController::along(QPointF point) const {
    return transitionDirection == TransitionDirection::Horizontal ? point.x() : point.y();
}

void NRaBaseViewController::moveAlong(double offset) {
    const auto origin =
        transitionDirection == TransitionDirection::Horizontal ? QPointF(offset, 0) : QPointF(0, offset);
    setUntransformedFrame(*view(), {origin, view()->bounds().size()});
}

// The mask is made once and kept until comeForward, so a drag only changes its alpha. When
// covered, a screen with disableScale gets 0.6 * 0.5 = 0.3 and no transform.
void NRaBaseViewController::recede(double scale, double darkness) {
    if (!darkMaskView_) {
        darkMaskView_ = view()->add<UIView>(paintedArea());
        darkMaskView_->setAutoresizing(Flexible::Width | Flexible::Height);
        darkMaskView_->setBackground(Qt::black);
    }
    // One that keeps its size may stay in sight beside the next, where it would be a black bar.
    darkMaskView_->setAlpha(disableScale ? 0.6 * darkness : darkness);
    if (!disableScale)
        view()->setTransform(QTransform::fromScale(scale, scale));
}

void NRaBaseViewController::comeForward() {
    // recede makes the mask before it scales, so without a mask it has left no transform to undo.
    if (!darkMaskView_)
        return;
    std::exchange(darkMaskView_, nullptr)->removeFromSuperview();
    view()->setTransform({});
}

// The recognizer is made when first enabled and kept when disabled. If the view is not loaded yet,
// viewDidLoad attaches it.
void NRaBaseViewController::setEnableGesture(bool enabled) {
    if (enabled && !swipe_) {
        swipe_ = make<UIGestureRecognizer>(UIGestureRecognizer::Pan, weak(this),
                                           [this](UIGestureRecognizer &swipe) { swiped(swipe); });
        swipe_->setDelegate(weak(this));
    }
    if (swipe_)
        swipe_->setEnabled(enabled);
    reloadGestureTargetView();
}

void NRaBaseViewController::reloadGestureTargetView() {
    if (!swipe_ || !isViewLoaded())
        return;
    if (const auto target = gestureTargetView(); target && swipe_->view() != target.get())
        target->addGestureRecognizer(swipe_);
}

bool NRaBaseViewController::shouldBegin(UIGestureRecognizer &gesture) {
    if (&gesture != swipe_.get())
        return true;
    const auto stack = stack_.lock();
    const auto *holder = view()->superview();
    if (!holder || isSliding_ || !stack || !stack->canPopViewControllers() || !isFront() || !swipeMayClose())
        return false;
    const auto way = gesture.translationIn(*holder);
    const auto velocity = gesture.velocityIn(*holder);
    switch (transitionDirection) {
    case TransitionDirection::Horizontal:
        // The velocity must be at least twice as great sideways: 600 by 200 begins a swipe, 300 by
        // 200 does not.
        return std::abs(velocity.x()) >= 2 * std::abs(velocity.y()) &&
               !(way.x() < 0 ? disableLeftTranslate : disableRightTranslate);
    case TransitionDirection::Vertical:
        return std::abs(way.y()) >= std::abs(way.x());
    case TransitionDirection::None:
        break;
    }
    return false;
}

// What can move to the side under the finger keeps it.
bool NRaBaseViewController::shouldRecognizeSimultaneously(UIGestureRecognizer &gesture,
                                                          UIGestureRecognizer &other) {
    const auto *content = dynamic_cast<UIScrollView *>(other.view());
    return !content || !content->canScroll({gesture.translationIn(*content).x() > 0 ? -1.0 : 1.0, 0}, true);
}

void NRaBaseViewController::swiped(UIGestureRecognizer &swipe) {
    if (swipe.state() == GestureState::Began) {
        // Remembered because the screen may be taken out of its holder during the drag, and the
        // holder must get its touches back even then.
        swipedIn_ = weak(view()->superview());
        view()->superview()->setUserInteractionEnabled(false);
        isDragged_ = true;
        stack_.lock()->shareSight(); // so that what comes into sight is new
        gestureBegan();
    }
    const auto holder = swipedIn_.lock();
    if (!holder)
        return;
    // The program may close or cover the screen under the finger.
    const bool isFree = view()->superview() && !isSliding_ && isFront();
    if (swipe.state() == GestureState::Began || swipe.state() == GestureState::Changed) {
        if (isFree)
            followSwipe(swipe.translationIn(*holder));
        return;
    }
    // Every state but Began and Changed ends the drag. A cancelled one never closes the screen; if
    // it is still free, it slides back in.
    isDragged_ = false;
    holder->setUserInteractionEnabled(true);
    gestureEnd();
    const double velocity = along(swipe.velocityIn(*holder));
    if (!isFree) {
        // Covered or removed meanwhile, the screen goes back to its place without animation; a
        // slide under way is left to finish.
        if (!isSliding_)
            moveAlong(0);
    } else if (swipe.state() == GestureState::Ended && swipeCloses(swipe.translationIn(*holder), velocity)) {
        transitionOut(velocity);
    } else {
        transitionIn(velocity);
    }
}

void NRaBaseViewController::followSwipe(QPointF translation) {
    double offset = along(translation);
    if (transitionDirection == TransitionDirection::Vertical)
        return moveAlong(offset);
    if (offset < 0 ? disableLeftTranslate : disableRightTranslate)
        offset = 0;
    moveAlong(offset);
    // Halfway across, part is 0.5, so the screen below has scale 0.917 + 0.042 = 0.959 and
    // darkness 0.5 * 0.75 = 0.375. At the full width the scale is about 1.
    const double part = std::abs(offset) / view()->bounds().width();
    if (const auto below = priorController())
        below->recede(CoveredScale + part / 12, CoveredDarkness * (1 - part / 2));
}

// With a width of 400 and the left barred, it closes beyond 100 or on a flick to the right faster
// than 1000. Otherwise it takes more than 200, or such a flick, either way.
bool NRaBaseViewController::swipeCloses(QPointF translation, double velocity) {
    const double length = along(view()->bounds().bottomRight());
    if (transitionDirection == TransitionDirection::Horizontal && disableLeftTranslate)
        return velocity > FlickVelocity || view()->frame().x() > length / 4;
    return std::abs(velocity) > FlickVelocity || std::abs(along(translation)) > length / 2;
}
