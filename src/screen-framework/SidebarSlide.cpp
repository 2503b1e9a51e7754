/*
 * Slides the host's canvas between offset 0, which is closed, and -Width, which is open, with the
 * sidebar's view beneath it. A drag comes in through dragged() and the menu's calls go straight to
 * slide(), where both end. setOffset() turns an offset into the canvas's transform and the
 * sidebar's alpha. slide() sets isOpen_ before the animation, and arrive() reads it afterwards to
 * lay a tap view over the canvas or to take the sidebar out again.
 */
#include "screen-framework/SidebarSlide.h"

#include "foundation/statistics/collectors/SidebarStatCollector.h"
#include "screen-framework/NBaseFrameController.h"
#include "screen-framework/Slide.h"

namespace {

constexpr SlideTime Time{0.08, 0.2};
constexpr double OpenScale = 0.85;
constexpr double ClosedAlpha = 0.1;
// Where the canvas's left edge must be for a drag to end open, by the way it moves when it is let go.
constexpr double OpenEdgeMovingLeft = -64;
constexpr double OpenEdgeMovingRight = -190;

} // namespace

void SidebarSlide::init() {
    drag_ = make<UIGestureRecognizer>(UIGestureRecognizer::Pan, weak(this),
                                      [this](UIGestureRecognizer &drag) { dragged(drag); });
    drag_->setDelegate(weak(this));
    host_.view()->addGestureRecognizer(drag_);
}

bool SidebarSlide::shouldBegin(UIGestureRecognizer &gesture) {
    const auto velocity = gesture.velocityIn(*host_.view());
    const bool rightwards = gesture.translationIn(*host_.view()).x() > 0;
    // The drag must be at least twice as fast sideways as up or down: 100 by 50 begins, 100 by 60
    // doesn't. A closed sidebar refuses a move to the right, an open one takes nothing else.
    return !host_.shownMusicPlayer() && std::abs(velocity.x()) >= 2 * std::abs(velocity.y()) &&
           rightwards == isOpen_;
}

void SidebarSlide::attachSidebar() {
    const auto view = sidebar_->view();
    if (view->superview() == host_.view().get())
        return;
    view->setAutoresizing(Flexible::Width | Flexible::Height);
    view->setFrame(host_.view()->bounds());
    view->setAlpha(ClosedAlpha);
    host_.view()->insertSubviewBelow(view, *host_.canvasView());
}

void SidebarSlide::setOffset(double x) {
    const double part = -x / Width;
    const double scale = between(1, OpenScale, part);
    host_.canvasView()->setTransform(QTransform::fromScale(scale, scale) * QTransform::fromTranslate(x, 0));
    sidebar_->view()->setAlpha(between(ClosedAlpha, 1, part));
}

void SidebarSlide::dragged(UIGestureRecognizer &drag) {
    const auto &area = *host_.view();
    if (drag.state() == GestureState::Began) {
        sliding_ = {};
        attachSidebar();
        sidebar_->setShown(true);
        host_.gestureBegan();
        offsetBeforeDrag_ = host_.canvasView()->transform().dx();
    }
    if (drag.state() == GestureState::Began || drag.state() == GestureState::Changed)
        return setOffset(std::clamp(offsetBeforeDrag_ + drag.translationIn(area).x(), -Width, 0.0));
    const double velocity = drag.velocityIn(area).x();
    const double edge = host_.canvasView()->frame().x();
    // An edge at -100 opens when the canvas moves left or rests, but closes when it moves right.
    const bool opens = velocity > 0 ? edge <= OpenEdgeMovingRight : edge < OpenEdgeMovingLeft;
    host_.gestureEnd();
    // A cancelled drag goes back to isOpen_, which dragging leaves unchanged.
    slide(drag.state() == GestureState::Ended ? opens : isOpen_, velocity);
}

void SidebarSlide::slide(bool open, std::optional<double> velocity) {
    attachSidebar();
    isOpen_ = open;
    // The host may have switched the drag off while closed; without it an open sidebar couldn't be
    // dragged shut. arrive() lets the host decide again after closing.
    if (open)
        drag_->setEnabled(true);
    sidebar_->setShown(open);
    sliding_ = {};
    UIView::animate(Time.seconds(host_.canvasView()->frame().x(), velocity),
                    [&] { setOffset(open ? -Width : 0); }, {sliding_, [this](bool) { arrive(); }});
    willToggle(open);
}

void SidebarSlide::arrive() {
    if (canvasMaskView_)
        std::exchange(canvasMaskView_, nullptr)->removeFromSuperview();
    if (!isOpen_) {
        sidebar_->view()->removeFromSuperview();
        sidebar_->arrive();
        return host_.resetSidebarGestureEnabled();
    }
    canvasMaskView_ = host_.canvasView()->add<UIView>(host_.canvasView()->bounds());
    canvasMaskView_->setAutoresizing(Flexible::Width | Flexible::Height);
    canvasMaskView_->addGestureRecognizer(make<UIGestureRecognizer>(
        UIGestureRecognizer::Tap, weak(this), [this](UIGestureRecognizer &) { hideSidebar(); }));
    sidebar_->arrive();
    SidebarStatCollector::showSideBar();
}
