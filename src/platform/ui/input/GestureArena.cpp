#include "platform/ui/input/GestureArena.h"

#include "platform/core/RunLoop.h"
#include "platform/ui/controls/TextEditing.h"
#include "platform/ui/controls/UIControl.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/window/UIWindow.h"

#include <QLineF>
#include <algorithm>
#include <cmath>

namespace {

constexpr double Slop = 10;           // a finger that moves less is resting
constexpr double TapReach = 40;       // between two taps that belong together
constexpr Milliseconds TapPause{350}; // the same, in time

double distance(QPointF from, QPointF to) {
    return QLineF(from, to).length();
}

// A view that is being moved by an animation can't be tapped yet.
bool isSlidingAway(const UIView &view) {
    for (const auto *one = &view; one; one = one->superview())
        if (one->isTravelling())
            return true;
    return false;
}

} // namespace

GestureArena::~GestureArena() {
    for (const auto &gesture : gestures_) {
        gesture->arena_ = nullptr;
        gesture->deadline_ = {};
    }
}

int GestureArena::countTap(QPointF position) {
    const bool goesOn =
        RunLoop::now() - lastTap_ <= TapPause && distance(position, lastTapPosition_) <= TapReach;
    return goesOn ? touch_.tapCount + 1 : 1;
}

void GestureArena::began(QPointF position) {
    cancelled(); // in case the last finger went unseen
    TextEditing::endComposing();
    auto *hit = window_.hitTest(position);
    if (!hit || isSlidingAway(*hit))
        return;
    const auto view = std::static_pointer_cast<UIView>(hit->shared_from_this());
    touch_ = {hit, countTap(position), position, position, false, lastTapPosition_};
    view_ = view;
    start_ = position;
    down_ = true;
    stopped_.reset();
    for (auto *one = hit; one; one = one->superview())
        if (auto *scroll = dynamic_cast<UIScrollView *>(one); scroll && scroll->stopGliding())
            stopped_ = std::static_pointer_cast<UIScrollView>(scroll->shared_from_this());
    const bool stops = !stopped_.expired();
    collect(*hit, !stops);
    viewHasTouch_ = !stops;
    if (!stops)
        view->touchesBegan(touch_);
}

void GestureArena::collect(UIView &hit, bool mayTap) {
    // Taps that still wait for a second one stay in the game.
    const auto former = gestures_;
    for (const auto &gesture : former)
        if (!gesture->waiting_ && !gesture->deadline_.isActive())
            drop(*gesture);

    bool mayPan = true;
    for (auto *view = &hit; view; view = view->superview()) {
        const auto gestures = view->gestureRecognizers();
        for (const auto &gesture : gestures) {
            // A control keeps its tap to itself, a slider its drag too.
            if (!gesture->enabled_ || (!mayTap && gesture->kind_ == UIGestureRecognizer::Tap) ||
                (!mayPan && gesture->kind_ == UIGestureRecognizer::Pan))
                continue;
            const auto delegate = gesture->delegate_.lock();
            if (delegate && !delegate->shouldReceiveTouch(*gesture, touch_))
                continue;
            if (std::find(gestures_.begin(), gestures_.end(), gesture) == gestures_.end())
                gestures_.push_back(gesture);
            gesture->arena_ = this;
            gesture->state_ = GestureState::Possible;
            gesture->waiting_ = false;
            gesture->trail_.clear();
            gesture->origin_ = touch_.position;
            gesture->follow(touch_);
            gesture->deadline_ = {};
            if (gesture->kind_ == UIGestureRecognizer::LongPress)
                gesture->deadline_ =
                    RunLoop::after(Milliseconds(std::llround(gesture->minimumPressDuration_ * 1000)),
                                   [this, gesture = gesture.get()] { begin(*gesture); });
        }
        if (const auto *control = dynamic_cast<UIControl *>(view)) {
            mayTap = false;
            mayPan &= !control->followsDrags();
        }
    }
}

void GestureArena::moved(QPointF position) {
    if (!down_)
        return;
    touch_.previous = std::exchange(touch_.position, position);
    const bool rests = distance(start_, position) < Slop;
    touch_.travelled |= !rests;
    const auto gestures = gestures_;
    for (const auto &gesture : gestures) {
        if (gesture->arena_ != this || gesture->state_ == GestureState::Failed)
            continue;
        gesture->follow(touch_);
        if (gesture->isRunning())
            gesture->report(GestureState::Changed);
        else if (rests || gesture->waiting_)
            continue;
        else if (gesture->kind_ == UIGestureRecognizer::Pan)
            begin(*gesture);
        else
            fail(*gesture);
    }
    if (const auto view = view_.lock(); view && viewHasTouch_)
        view->touchesMoved(touch_);
}

void GestureArena::ended(QPointF position) {
    if (!down_)
        return;
    moved(position);
    down_ = false;
    lastTap_ = touch_.travelled ? Milliseconds(-10000) : RunLoop::now();
    lastTapPosition_ = position;

    const auto gestures = gestures_;
    for (const auto &gesture : gestures) {
        if (gesture->arena_ != this || gesture->state_ != GestureState::Possible || gesture->waiting_)
            continue;
        if (gesture->kind_ != UIGestureRecognizer::Tap)
            fail(*gesture);
        else if (touch_.tapCount % gesture->tapsRequired_ == 0)
            begin(*gesture);
        else
            gesture->deadline_ =
                RunLoop::after(TapPause, [this, gesture = gesture.get()] { fail(*gesture); });
    }
    finishRunning(GestureState::Ended);
    if (const auto view = view_.lock(); view && std::exchange(viewHasTouch_, false))
        view->touchesEnded(touch_);
    if (const auto scroll = stopped_.lock())
        scroll->release();
}

void GestureArena::cancelled() {
    if (!std::exchange(down_, false))
        return;
    finishRunning(GestureState::Cancelled);
    const auto gestures = gestures_;
    for (const auto &gesture : gestures)
        drop(*gesture);
    cancelView();
    if (const auto scroll = stopped_.lock())
        scroll->release();
}

void GestureArena::tapped(QPointF position) {
    constexpr Milliseconds LongAgo(-10000);
    lastTap_ = LongAgo;
    began(position);
    ended(position);
    lastTap_ = LongAgo;
}

void GestureArena::pressedLong(QPointF position) {
    began(position);
    const auto press =
        std::ranges::find(gestures_, UIGestureRecognizer::LongPress, &UIGestureRecognizer::kind);
    if (down_ && press != gestures_.end()) {
        begin(**press);
        finishRunning(GestureState::Ended);
    }
    cancelled();
}

void GestureArena::finishRunning(GestureState state) {
    const auto gestures = gestures_;
    for (const auto &gesture : gestures)
        if (gesture->arena_ == this && gesture->isRunning())
            gesture->report(state);
}

void GestureArena::cancelView() {
    if (const auto view = view_.lock(); view && std::exchange(viewHasTouch_, false))
        view->touchesCancelled(touch_);
}

bool GestureArena::together(UIGestureRecognizer &one, UIGestureRecognizer &other) {
    const auto first = one.delegate_.lock();
    const auto second = other.delegate_.lock();
    return (first && first->shouldRecognizeSimultaneously(one, other)) ||
           (second && second->shouldRecognizeSimultaneously(other, one));
}

void GestureArena::begin(UIGestureRecognizer &gesture) {
    const auto self = gesture.shared_from_this();
    const auto gestures = gestures_;
    gesture.deadline_ = {};
    gesture.waiting_ = false;
    for (const auto &other : gestures)
        if (other.get() != &gesture && other->isRunning() && !together(gesture, *other))
            return fail(gesture);
    for (const auto &weak : gesture.mustFail_) {
        const auto other = weak.lock();
        if (!other || other->arena_ != this || other->state_ == GestureState::Failed)
            continue;
        if (other->state_ != GestureState::Possible)
            return fail(gesture);
        gesture.waiting_ = true;
        return;
    }
    const auto delegate = gesture.delegate_.lock();
    if (delegate && !delegate->shouldBegin(gesture))
        return fail(gesture);

    const bool tap = gesture.kind_ == UIGestureRecognizer::Tap;
    gesture.state_ = tap ? GestureState::Ended : GestureState::Began;
    for (const auto &other : gestures)
        if (other.get() != &gesture && other->arena_ == this && other->state_ == GestureState::Possible &&
            !together(gesture, *other))
            fail(*other);
    if (gesture.cancelsTouches_)
        cancelView();
    gesture.report(gesture.state_);
    // A press that waited for another to fail may begin when the finger is gone already.
    if (!down_ && gesture.isRunning())
        gesture.report(GestureState::Ended);
}

void GestureArena::fail(UIGestureRecognizer &gesture) {
    gesture.state_ = GestureState::Failed;
    gesture.waiting_ = false;
    gesture.deadline_ = {};
    retryWaiting();
}

void GestureArena::retryWaiting() {
    const auto gestures = gestures_;
    for (const auto &gesture : gestures)
        if (gesture->arena_ == this && gesture->waiting_)
            begin(*gesture);
}

void GestureArena::drop(UIGestureRecognizer &gesture) {
    const auto self = gesture.shared_from_this();
    std::erase(gestures_, self);
    gesture.arena_ = nullptr;
    gesture.deadline_ = {};
    gesture.waiting_ = false;
    if (gesture.isRunning())
        gesture.report(GestureState::Cancelled);
    gesture.state_ = GestureState::Possible;
    retryWaiting();
}
