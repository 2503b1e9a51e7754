/*
 * Follows one touch from landing to lifting and settles which gestures, of its view and of the
 * views around it, may act on it. Landing collects them as chances; moves, timers and the lift
 * then push each one through begin, which starts it, fails it or leaves it waiting until others
 * have failed. Each failure gives the waiting ones another try, so one call can settle several
 * chances. The touched view gets the plain touch events alongside, until the finger lifts or a
 * gesture that cancels touches takes over. A lifted finger isn't over while a chance still waits
 * or has a timer running.
 */
#include "platform/ui/input/Finger.h"

#include "platform/core/RunLoop.h"
#include "platform/ui/controls/UIControl.h"
#include "platform/ui/input/GestureArena.h"
#include "platform/ui/scrolling/UIScrollView.h"

#include <QLineF>
#include <algorithm>
#include <cmath>

namespace {

constexpr double Tremor = 3; // of one that rests
constexpr Milliseconds RestTime{300};
constexpr Milliseconds ShortestMove{2}; // no screen tells of more
constexpr Milliseconds UsualMove{8};

double distance(QPointF from, QPointF to) {
    return QLineF(from, to).length();
}

} // namespace

Finger::Finger(GestureArena &arena, int number, const UITouch &touch)
    : arena_(arena),
      number_(number),
      touch_(touch),
      start_(touch.position),
      view_(std::static_pointer_cast<UIView>(touch.view->shared_from_this())),
      restingPlace_(touch.position),
      restsSince_(RunLoop::now()) {
    // The walk doesn't end at the first hit: each scroll view on the way up is told to stop, and
    // the outermost that did is remembered.
    for (auto *one = touch.view; one; one = one->superview())
        if (auto *scroll = dynamic_cast<UIScrollView *>(one); scroll && scroll->stopGliding())
            stopped_ = std::static_pointer_cast<UIScrollView>(scroll->shared_from_this());
}

void Finger::land() {
    const bool stops = !stopped_.expired();
    collect(!stops);
    // Delegates are asked during collect and may have cancelled the finger, hence the look at
    // isDown_. A touch that stopped a scroll view does just that: the view hears nothing of it and
    // no tap is collected.
    if (const auto view = view_.lock(); view && isDown_ && !stops) {
        viewHasTouch_ = true;
        view->touchesBegan(touch_);
    }
}

void Finger::collect(bool mayTap) {
    bool mayPan = true;
    for (auto *view = touch_.view; view; view = view->superview()) {
        // A copy, so a delegate may change the view's gestures while they are gone through.
        const auto gestures = view->gestureRecognizers();
        for (const auto &gesture : gestures) {
            // A control keeps its tap to itself, a slider its drag too.
            if (!gesture->enabled_ || (!mayTap && gesture->kind_ == UIGestureRecognizer::Tap) ||
                (!mayPan && gesture->kind_ == UIGestureRecognizer::Pan))
                continue;
            const auto delegate = gesture->delegate_.lock();
            if (!delegate || delegate->shouldReceiveTouch(*gesture, touch_))
                enter(gesture);
        }
        // Comes after the control's own gestures, so the limits hold for the views around it. A
        // button in a scroll view shuts out taps from further up but still lets the scroll view
        // pan.
        if (const auto *control = dynamic_cast<UIControl *>(view)) {
            mayTap = false;
            mayPan &= !control->followsDrags();
        }
    }
}

void Finger::enter(const GesturePtr &gesture) {
    chances_.push_back({gesture, std::make_shared<UIGestureRecognizer::Course>(touch_)});
    // The timer below keeps a reference to this chance, so chances_ must not move its elements
    // when it grows.
    auto &chance = chances_.back();
    if (gesture->kind_ == UIGestureRecognizer::LongPress)
        chance.deadline = RunLoop::after(Milliseconds(std::llround(gesture->minimumPressDuration_ * 1000)),
                                         [this, &chance] {
                                             const auto self = shared_from_this();
                                             // In a crowded arena the press is only marked as due
                                             // and begins when confirm is called. A finger with a
                                             // negative number doesn't wait for that.
                                             chance.isDue = true;
                                             if (number_ < 0 || !arena_.isCrowded())
                                                 confirm();
                                         });
}

void Finger::move(QPointF position, Milliseconds time) {
    if (!isDown_)
        return;
    // Some desktops don't say when a finger was there. What is handled in one go has come one after the
    // other.
    const bool isDated = number_ < 0 || position == touch_.position || time - touch_.time >= ShortestMove;
    // Time doesn't run backwards here. After a move at 100, another place told at 100 counts as
    // 108 and one told at 101 as 116; a move told at 120 is then 4 later and keeps its own time.
    touch_.time = isDated ? std::max(time, touch_.time) : touch_.time + UsualMove;
    touch_.previous = std::exchange(touch_.position, position);
    const bool rests = distance(start_, position) < UIGestureRecognizer::Slop;
    // Stays set even if the finger comes back to where it started.
    touch_.travelled |= !rests;
    // Measured from the resting place and not from the last position, so slow drift counts: with
    // steps of 1 point, the fourth one starts the rest anew.
    if (distance(restingPlace_, position) > Tremor) {
        restingPlace_ = position;
        restsSince_ = RunLoop::now();
    }
    for (auto &chance : chances_) {
        if (chance.state == GestureState::Failed)
            continue;
        chance.course->follow(touch_);
        // Once the finger has left the slop, a pan that is still possible begins, while a tap or a
        // long press fails.
        if (chance.isRunning())
            chance.report(GestureState::Changed);
        else if (rests || chance.waiting)
            continue;
        else if (chance.gesture->kind_ == UIGestureRecognizer::Pan)
            begin(chance);
        else
            fail(chance);
    }
    if (const auto view = view_.lock(); view && viewHasTouch_)
        view->touchesMoved(touch_);
}

void Finger::confirm() {
    for (auto &chance : chances_)
        if (std::exchange(chance.isDue, false) && chance.state == GestureState::Possible)
            begin(chance);
}

void Finger::lift() {
    // Cleared first, so a second lift or a cancel from within a handler does nothing, and begin
    // can tell that the finger is gone.
    if (!std::exchange(isDown_, false))
        return;
    for (auto &chance : chances_) {
        if (chance.state != GestureState::Possible || chance.waiting)
            continue;
        if (chance.gesture->kind_ != UIGestureRecognizer::Tap)
            fail(chance);
        else if (touch_.tapCount % chance.gesture->tapsRequired_ == 0)
            begin(chance);
        else
            chance.deadline = RunLoop::after(GestureArena::TapPause, [this, &chance] {
                const auto self = shared_from_this();
                fail(chance);
            });
    }
    finishRunning();
    if (const auto view = view_.lock(); view && std::exchange(viewHasTouch_, false))
        view->touchesEnded(touch_);
    end();
}

void Finger::cancel() {
    if (!std::exchange(isDown_, false))
        return;
    // All waiting ends before the first report: a handler that makes another gesture give up would
    // otherwise set off a waiting chance in the midst of cancelling.
    for (auto &chance : chances_)
        chance.waiting = false;
    for (auto &chance : chances_)
        giveUp(chance);
    cancelView();
    end();
}

void Finger::end() {
    if (const auto scroll = stopped_.lock())
        scroll->release();
    textChange = nullptr;
}

void Finger::pressLong() {
    const auto press = std::ranges::find_if(chances_, [](const Chance &chance) {
        return chance.gesture->kind_ == UIGestureRecognizer::LongPress;
    });
    // Begins the press ahead of its deadline and ends it right away. The cancel below then finds
    // it no longer running and doesn't report it again.
    if (isDown_ && press != chances_.end()) {
        begin(*press);
        finishRunning();
    }
    cancel();
}

// Where it is

bool Finger::isOver() const {
    return !isDown_ &&
           std::ranges::none_of(
               chances_, [](const Chance &chance) { return chance.waiting || chance.deadline.isActive(); });
}

bool Finger::isResting() const {
    return RunLoop::now() - restsSince_ >= RestTime;
}

bool Finger::isInside(const UIView &view) const {
    const auto own = view_.lock();
    return isDown_ && own && own->isDescendantOf(view);
}

bool Finger::holds(const UIView &view) const {
    const auto drags = [&view](const Chance &chance) {
        const auto *dragged = chance.gesture->view_;
        return chance.isRunning() && chance.gesture->kind_ == UIGestureRecognizer::Pan && dragged &&
               view.isDescendantOf(*dragged);
    };
    return isDown_ && (view_.lock().get() == &view || std::ranges::any_of(chances_, drags));
}

bool Finger::carriesOut(const UIGestureRecognizer &gesture) const {
    return std::ranges::any_of(
        chances_,
        [&](const Chance &chance) { return chance.gesture.get() == &gesture && chance.isRunning(); });
}

// Who wins it

void Finger::Chance::report(GestureState news) {
    // Set before the report, so a handler that asks the finger finds the new state.
    state = news;
    gesture->report(course, news);
}

void Finger::begin(Chance &chance) {
    auto &gesture = *chance.gesture;
    chance.deadline = {};
    chance.waiting = false;
    // What already runs has precedence: a newcomer that may not run beside it fails.
    for (const auto &other : chances_)
        if (&other != &chance && other.isRunning() && !gesture.mayRunWith(*other.gesture))
            return fail(chance);
    if (mustWait(chance))
        return;
    if (chance.state != GestureState::Possible || !gesture.mayBegin(chance.course))
        return fail(chance);

    const bool isTap = gesture.kind_ == UIGestureRecognizer::Tap;
    // A tap has no course to run and ends as it begins. The state is set before the others fail,
    // because each failure retries the waiting chances, and those must find this one decided. It
    // also keeps the loop below from failing this chance itself.
    chance.state = isTap ? GestureState::Ended : GestureState::Began;
    for (auto &other : chances_)
        if (other.state == GestureState::Possible && !gesture.mayRunWith(*other.gesture))
            fail(other);
    if (gesture.cancelsTouches_)
        cancelView();
    arena_.makeWay(gesture, *this);
    chance.report(chance.state);
    // A press that waited for another to fail may begin when the finger is gone already.
    if (!isDown_ && chance.isRunning())
        chance.report(GestureState::Ended);
}

bool Finger::mustWait(Chance &chance) {
    for (const auto &weak : chance.gesture->mustFail_) {
        const auto other =
            std::ranges::find_if(chances_, [&](const Chance &one) { return one.gesture == weak.lock(); });
        // A gesture that this finger doesn't carry, or that has failed, is no hindrance. One still
        // possible makes the chance wait, and one that has begun or ended makes it fail. Both of
        // these return true, so begin leaves the chance alone.
        if (other == chances_.end() || other->state == GestureState::Failed)
            continue;
        chance.waiting = other->state == GestureState::Possible;
        if (!chance.waiting)
            fail(chance);
        return true;
    }
    return false;
}

void Finger::fail(Chance &chance) {
    chance.state = GestureState::Failed;
    chance.waiting = false;
    chance.deadline = {};
    retryWaiting();
}

void Finger::retryWaiting() {
    for (auto &chance : chances_)
        if (chance.waiting)
            begin(chance);
}

void Finger::giveUp(UIGestureRecognizer &gesture) {
    const auto self = shared_from_this();
    for (auto &chance : chances_)
        if (chance.gesture.get() == &gesture)
            giveUp(chance);
    // Giving up a chance doesn't retry the waiting ones by itself, as fail does, so it is done
    // here once for all.
    retryWaiting();
}

void Finger::giveUp(Chance &chance) {
    const bool ran = chance.isRunning();
    chance.state = GestureState::Failed;
    chance.waiting = false;
    chance.deadline = {};
    // Only a gesture that was running hears of the cancel. It is told directly, not through the
    // chance, so the state stays Failed, which is what mustWait looks for.
    if (ran)
        chance.gesture->report(chance.course, GestureState::Cancelled);
}

void Finger::finishRunning() {
    for (auto &chance : chances_)
        if (chance.isRunning())
            chance.report(GestureState::Ended);
}

void Finger::cancelView() {
    // The flag is cleared before the call, so the view hears of one end to its touch, either
    // cancelled or ended.
    if (const auto view = view_.lock(); view && std::exchange(viewHasTouch_, false))
        view->touchesCancelled(touch_);
}
