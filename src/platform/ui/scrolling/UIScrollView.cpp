/*
 * Scrolls by moving the origin of the view's bounds; moveTo() does this and tells the observers
 * and the delegate. A finger comes in through dragged(), the wheel through scrollByWheel(), and
 * both go from startDrag() to endDrag(), which may hand over to glide(). Glides and animations are
 * a Travel, a place for each moment, which a timer plays through nextStep(). range() follows from
 * content size, insets and bounds, so the setters take the old one before a change and give it to
 * rangeChanged(). init() has to run before setScrollEnabled(), as it makes the recognizer.
 */
#include "platform/ui/scrolling/UIScrollView.h"

#include "platform/ui/window/Application.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr Milliseconds FrameTime{16};
constexpr double MoveSeconds = 0.3;
constexpr double NotchSeconds = 0.12;
// Longer than NotchSeconds, so that the last notch can arrive before the wheel counts as let go.
constexpr Milliseconds WheelRest{160};
constexpr double TouchpadPull = 0.25; // past an end, of the way that it would scroll: that of the fingers
constexpr double PageSpeed = 250;     // a faster finger turns the page
constexpr double SlowestFling = 60;   // points a second

// Rows lie between pixels, and each is painted on its nearest ones. They keep their distances on the way only
// while all of them move by whole pixels.
QPointF onPixels(QPointF offset, const auto &range) {
    const auto nearest = [scale = Screen::scale()](double place, double low, double high) {
        return std::abs(place - high) * scale < 0.5 ? high : low + std::round((place - low) * scale) / scale;
    };
    return {nearest(offset.x(), range.low.x(), range.high.x()),
            nearest(offset.y(), range.low.y(), range.high.y())};
}

} // namespace

class UIScrollView::DragRules : public UIGestureRecognizerDelegate {
public:
    explicit DragRules(UIScrollView &view) : view_(view) {}
    bool shouldBegin(UIGestureRecognizer &gesture) override {
        // The offset runs against the finger: 20 points upwards ask for a distance of +20.
        return view_.canScroll(-gesture.translationIn(view_), true);
    }

private:
    UIScrollView &view_;
};

void UIScrollView::init() {
    UIView::init();
    setClipsToBounds(true);
    rules_ = std::make_shared<DragRules>(*this);
    drag_ = std::make_shared<UIGestureRecognizer>(UIGestureRecognizer::Pan, weak(this),
                                                  [this](UIGestureRecognizer &gesture) { dragged(gesture); });
    drag_->setDelegate(rules_);
    addGestureRecognizer(drag_);
}

Observation UIScrollView::observeOffset(std::function<void()> handler) {
    return observers_.add(
        {}, [handler = std::move(handler)](int) { handler(); });
}

// Told when a drag is let go, not when it is cancelled or scrolling is switched off in the middle
// of one.
Observation UIScrollView::observeDragEnd(std::function<void()> handler) {
    return dragEndObservers_.add(
        {}, [handler = std::move(handler)](int) { handler(); });
}

// Where the content may rest

QPointF UIScrollView::Range::nearest(QPointF point) const {
    return {std::clamp(point.x(), low.x(), high.x()), std::clamp(point.y(), low.y(), high.y())};
}

// Content of 1000 in a height of 600, with insets of 20 above and 30 below, rests between -20 and
// 1030 - 600 = 430. Content that is too short gets equal ends, since std::clamp in nearest() needs
// the low one not to exceed the high one.
UIScrollView::Range UIScrollView::range() const {
    const QPointF low(-inset_.left(), -inset_.top());
    const auto size = bounds().size();
    return {low,
            {std::max(low.x(), contentSize_.width() + inset_.right() - size.width()),
             std::max(low.y(), contentSize_.height() + inset_.bottom() - size.height())}};
}

void UIScrollView::setContentSize(const QSizeF &size) {
    if (size == contentSize_)
        return;
    const auto old = range();
    contentSize_ = size;
    rangeChanged(old);
}

void UIScrollView::setContentInset(const QMarginsF &inset) {
    if (inset == inset_)
        return;
    const auto old = range();
    inset_ = inset;
    rangeChanged(old);
}

void UIScrollView::setFrame(const QRectF &frame) {
    const auto old = range();
    UIView::setFrame(frame);
    rangeChanged(old);
}

// Does nothing while the view moves: a drag asks for the range at each step, and nextStep() calls
// this again after arriving.
void UIScrollView::rangeChanged(const Range &old) {
    const auto now = range();
    if (isMoving() || now == old)
        return;
    // What rests at its beginning stays there; what fell out of the range comes back into it.
    const auto offset = contentOffset();
    // An offset that was already outside the old range is left alone.
    auto wanted = old.nearest(offset) == offset ? now.nearest(offset) : offset;
    // Clamping alone wouldn't do this. When the top inset grows from 0 to 64, an offset of 0 is
    // still inside the new range, but the beginning is now at -64.
    if (offset.x() == old.low.x())
        wanted.setX(now.low.x());
    if (offset.y() == old.low.y())
        wanted.setY(now.low.y());
    moveTo(wanted);
}

// Takes the offset as given, even outside the range; callers that want a resting place ask
// nearestRest() first.
void UIScrollView::setContentOffset(QPointF offset, bool animated) {
    // Ends a running movement. Its timer notices at the next step that there is no travel and
    // stops itself.
    travel_.reset();
    if (!animated || !window()) {
        if (dragging_) // the finger goes on from there
            dragStart_ += offset - contentOffset();
        moveTo(offset);
        return;
    }
    const auto from = contentOffset();
    if (from == offset)
        return;
    const auto place = [from, offset](double seconds) {
        return between(from, offset, eased(Curve::EaseInOut, seconds / MoveSeconds));
    };
    // The empty velocity marks a movement with a goal, as opposed to a glide.
    travel({RunLoop::now(), MoveSeconds, place, {}, range(), false});
}

// Shifts the offset together with content that has moved by this way, without breaking off a drag,
// a wheel movement, a glide or an animation.
void UIScrollView::followContent(QPointF way) {
    dragStart_ += way;
    wheelGoal_ += way;
    const bool hasGoal = travel_ && !travel_->velocity;
    // Asked before the place is replaced below, while it still gives the goal in the old
    // coordinates.
    const bool isToBeginning = hasGoal && travel_->place(travel_->seconds) == travel_->range.low;
    if (hasGoal)
        travel_->place = [this, way, former = travel_->place](double seconds) {
            return nearestRest(former(seconds) + way);
        };
    else if (travel_)
        travel_->range.high = travel_->range.low - QPointF(1, 1); // as none is: it glides on from there
    moveTo(contentOffset() + way);
    // The beginning itself may not have moved along with the content, so a movement towards it is
    // aimed at it anew.
    if (isToBeginning)
        setContentOffset(range().low, true);
}

void UIScrollView::bringIntoView(const QRectF &part) {
    if (!scrollEnabled() || paging_)
        return;
    const QSizeF size = bounds().size();
    setContentOffset(nearestRest(part.center() - QPointF(size.width(), size.height()) / 2));
}

void UIScrollView::scrollTo(double top, double bottom, ScrollPosition position, bool animated) {
    // The offsets at which the part touches the upper and the lower edge, inside the insets.
    const double toTop = top - inset_.top();
    const double toBottom = bottom + inset_.bottom() - bounds().height();
    double y = contentOffset().y();
    switch (position) {
    case ScrollPosition::None:
        // Moves as little as possible. In a height of 600, a row from 700 to 750 has toTop 700 and
        // toBottom 150: an offset of 0 goes to 150, 400 stays, 800 goes to 700. Of a part higher
        // than the view, the top wins.
        y = std::min(std::max(y, toBottom), toTop);
        break;
    case ScrollPosition::Top:
        y = toTop;
        break;
    case ScrollPosition::Middle:
        y = (toTop + toBottom) / 2;
        break;
    case ScrollPosition::Bottom:
        y = toBottom;
        break;
    }
    setContentOffset(nearestRest({contentOffset().x(), y}), animated);
}

void UIScrollView::moveTo(QPointF offset) {
    if (offset == contentOffset())
        return;
    // The bounds change before anyone is told, so handlers read the new offset.
    setBounds({offset, bounds().size()});
    // A plain jump set by code doesn't make the indicators appear.
    if (isMoving())
        indicators_.show();
    offsetChanged();
    observers_.tell({}, 0);
    if (const auto delegate = scrollDelegate_.lock())
        delegate->didScroll(*this);
}

// The finger

void UIScrollView::setScrollEnabled(bool enabled) {
    drag_->setEnabled(enabled);
    // A wheel movement has no recognizer that could cancel it, so it is ended here, and its timer
    // goes with it.
    if (!enabled && std::exchange(wheelRest_, {}).isActive()) {
        travel_.reset(); // of a notch
        endDrag({}, false);
    }
}

Qt::Orientations UIScrollView::movable() const {
    const auto [low, high] = range();
    Qt::Orientations result;
    result.setFlag(Qt::Horizontal, high.x() > low.x());
    // Short content can still be pulled, the way lists go.
    result.setFlag(Qt::Vertical, high.y() > low.y() || (bounces_ && !result));
    return result;
}

// A positive distance raises the offset, and the longer component decides the direction. When
// pulling with bounce, a movable direction is enough even at an end; otherwise there has to be
// some way left, so +10 at the very end is refused.
bool UIScrollView::canScroll(QPointF distance, bool pulling) const {
    const bool sideways = std::abs(distance.x()) > std::abs(distance.y());
    if (pulling && bounces_)
        return scrollEnabled() && movable().testFlag(sideways ? Qt::Horizontal : Qt::Vertical);
    if (!pulling && !sideways && distance.y() > 0 && wishPastBottom_)
        return scrollEnabled();
    const auto way = range().nearest(contentOffset() + distance) - contentOffset();
    return scrollEnabled() && (sideways ? way.x() * distance.x() : way.y() * distance.y()) > 0;
}

void UIScrollView::dragged(UIGestureRecognizer &gesture) {
    switch (gesture.state()) {
    case GestureState::Began: {
        const auto way = gesture.translationIn(*this);
        // The directions are settled at the beginning and hold until the drag ends, even if the
        // range changes meanwhile.
        dragged_ = movable();
        if (directionLock_)
            dragged_ &= std::abs(way.x()) > std::abs(way.y()) ? Qt::Horizontal : Qt::Vertical;
        // The first points only tell a drag from a tap. Of a quick flick, all the rest may have come by now.
        const double length = std::hypot(way.x(), way.y());
        // Takes the slop off the length and keeps the direction: of a way three times as long, two
        // thirds remain. The lower limit of 0 keeps a shorter one from turning round.
        gesture.setTranslation(way * std::max(1 - UIGestureRecognizer::Slop / length, 0.0), *this);
        // The timer of a wheel movement must not end the drag of the finger that takes over.
        wheelRest_ = {};
        startDrag();
        [[fallthrough]];
    }
    case GestureState::Changed: {
        auto way = gesture.translationIn(*this);
        if (!dragged_.testFlag(Qt::Horizontal))
            way.setX(0);
        if (!dragged_.testFlag(Qt::Vertical))
            way.setY(0);
        // Worked out from the start and the whole way, not from the last step, so pull and
        // rounding don't add up.
        moveTo(onPixels(pulledIntoRange(dragStart_ - way), range()));
        break;
    }
    case GestureState::Ended:
        endDrag(-gesture.velocityIn(*this));
        break;
    default:
        // A cancelled drag ends without speed, and the observers of the drag's end aren't told.
        endDrag({}, false);
        break;
    }
}

void UIScrollView::startDrag() {
    travel_.reset();
    dragging_ = true;
    const auto inside = range().nearest(contentOffset());
    // Content caught beyond an end already shows the shortened pull. dragStart_ needs the full way
    // of the finger, because pulledIntoRange() shortens it again; without this the content would
    // jump at the first touch.
    const auto beyond = contentOffset() - inside;
    const auto free = [](double distance, double length) {
        return std::copysign(unpulled(std::abs(distance), length), distance);
    };
    dragStart_ = inside + QPointF(free(beyond.x(), bounds().width()), free(beyond.y(), bounds().height()));
    if (const auto delegate = scrollDelegate_.lock())
        delegate->willBeginDragging(*this);
}

QPointF UIScrollView::pulledIntoRange(QPointF offset) const {
    const auto inside = range().nearest(offset);
    if (!bounces_)
        return inside;
    const auto beyond = offset - inside;
    // The pull is worked out for a length without sign, and copysign gives it back its side.
    const auto held = [](double distance, double length) {
        return std::copysign(pulled(std::abs(distance), length), distance);
    };
    return inside + QPointF(held(beyond.x(), bounds().width()), held(beyond.y(), bounds().height()));
}

void UIScrollView::endDrag(QPointF velocity, bool isLetGo) {
    // Both the recognizer and the wheel's timer end drags; a second end finds dragging_ false and
    // does nothing.
    if (!std::exchange(dragging_, false))
        return;
    if (!dragged_.testFlag(Qt::Horizontal) || std::abs(velocity.x()) < SlowestFling)
        velocity.setX(0);
    if (!dragged_.testFlag(Qt::Vertical) || std::abs(velocity.y()) < SlowestFling)
        velocity.setY(0);
    const auto offset = contentOffset();
    const auto goal = nearestRest(paging_ ? pageNear(offset, velocity) : offset);
    // Even without speed there can be a way to go, back from beyond an end or to the nearest page.
    // The delegate hears whether movement follows.
    const bool rests = velocity.isNull() && goal == offset;
    if (const auto delegate = scrollDelegate_.lock())
        delegate->didEndDragging(*this, !rests);
    if (isLetGo)
        dragEndObservers_.tell({}, 0);
    // The delegate may have started a movement of its own in didEndDragging, which goes first.
    if (!rests && !isMoving())
        glide(velocity, true);
}

// Moving by itself

QPointF UIScrollView::pageNear(QPointF offset, QPointF velocity) const {
    const auto page = [](double from, double speed, double length) {
        if (length <= 0)
            return from;
        // With a length of 320, an offset of 400 is page 1.25: a fast finger forwards goes to 640,
        // and one backwards or a slow one goes to 320. The rounding makes 0.9999999 a 1, so that a
        // turn from the start of page 1 leads to page 2 and not to page 1 again.
        const double number = std::round(from / length * 1e6) / 1e6; // a page's beginning is part of it
        return length * (speed > PageSpeed    ? std::floor(number) + 1
                         : speed < -PageSpeed ? std::ceil(number) - 1
                                              : std::round(number));
    };
    return {page(offset.x(), velocity.x(), bounds().width()),
            page(offset.y(), velocity.y(), bounds().height())};
}

void UIScrollView::glide(QPointF velocity, bool byHand) {
    const auto offset = contentOffset();
    const auto limits = range();
    const auto [low, high] = limits;
    const auto page = limits.nearest(paging_ ? pageNear(offset, velocity) : offset);
    const auto x = paging_ ? Glide::springTo(page.x(), offset.x(), velocity.x())
                           : Glide::freely(offset.x(), velocity.x(), low.x(), high.x());
    const auto y = paging_ ? Glide::springTo(page.y(), offset.y(), velocity.y())
                           : Glide::freely(offset.y(), velocity.y(), low.y(), high.y());
    const auto place = [x, y, limits, stops = !bounces_](double seconds) {
        const QPointF at(x.at(seconds), y.at(seconds));
        // Without bounce the curve may still run past an end, but the content is held there.
        return stops ? limits.nearest(at) : at;
    };
    const auto speed = [x, y](double seconds) {
        return QPointF(x.velocityAt(seconds), y.velocityAt(seconds));
    };
    // The axes may need different times; the longer one decides when the glide is over.
    travel({RunLoop::now(), std::max(x.duration(), y.duration()), place, speed, limits, byHand});
    if (const auto delegate = scrollDelegate_.lock(); delegate && byHand)
        delegate->willBeginDecelerating(*this);
}

// One movement at a time: the new one replaces both the old travel and its timer.
void UIScrollView::travel(Travel travel) {
    travel_ = std::move(travel);
    step_ = RunLoop::every(FrameTime, [this] { nextStep(); });
}

void UIScrollView::nextStep() {
    // Observers and delegates called from here could let go of the view; this keeps it until the
    // step is done.
    const auto self = shared_from_this();
    if (!travel_) {
        step_ = {};
        return;
    }
    // Taken from the clock and not from the number of steps, so a late timer leads to a longer
    // step, not to a slower movement.
    const double seconds = static_cast<double>((RunLoop::now() - travel_->start).count()) / 1000;
    if (travel_->velocity && travel_->range != range()) {
        // The ends have moved while it glides: it goes on to the new ones.
        const auto velocity = travel_->velocity(seconds);
        const bool byHand = travel_->byHand;
        travel_.reset();
        // Started as not by hand, so that the delegate isn't told of a second beginning; the mark
        // is put back afterwards for the end.
        glide(velocity, false);
        travel_->byHand = byHand;
        return;
    }
    const bool arrived = seconds >= travel_->seconds;
    const bool byHand = travel_->byHand;
    // A goal is reached exactly, even between pixels. Free glides and wheel movements come to rest
    // on a pixel instead.
    const bool hasGoal = paging_ || !(travel_->velocity || isWheeled());
    auto place = travel_->place(std::min(seconds, travel_->seconds));
    if (!arrived || !hasGoal)
        place = onPixels(place, range());
    if (!arrived)
        return moveTo(place);
    const auto formerRange = travel_->range;
    // Cleared before the last move, so that rangeChanged() no longer takes the view for moving and
    // catches up on a range that changed on the way.
    travel_.reset();
    step_ = {};
    moveTo(place);
    rangeChanged(formerRange);
    if (byHand)
        if (const auto delegate = scrollDelegate_.lock())
            delegate->didEndDecelerating(*this);
}

// Stops a glide that came from the user's hand, where it is, and says whether there was one.
// Animations started by code go on.
bool UIScrollView::stopGliding() {
    if (!travel_ || !travel_->byHand)
        return false;
    travel_.reset();
    step_ = {};
    if (const auto delegate = scrollDelegate_.lock())
        delegate->didEndDecelerating(*this);
    return true;
}

void UIScrollView::release() {
    if (!isMoving())
        glide({}, false);
}

// The wheel

void UIScrollView::scrollByWheel(QPointF, QPointF distance, bool smooth) {
    const bool wasWheeled = wheelRest_.isActive();
    // Each event starts the wait again; the wheel has no end of its own, so the pause stands for
    // it.
    wheelRest_ = RunLoop::after(WheelRest, [this] { endDrag({}); });
    if (!wasWheeled) {
        dragged_ = movable();
        startDrag();
        // wheelGoal_ counts the full way past an end, of which a quarter is shown. A start 10
        // points beyond becomes 40 here and 10 again below, so nothing jumps.
        wheelGoal_ = between(nearestRest(dragStart_), dragStart_, 1 / TouchpadPull);
    }
    if (!dragged_.testFlag(Qt::Horizontal))
        distance.setX(0);
    if (!dragged_.testFlag(Qt::Vertical))
        distance.setY(0);
    wheelGoal_ += distance;
    // Makes a speed of 300 from the direction alone, enough above PageSpeed for pageNear() to turn
    // one page.
    const auto turn = [](double way) { return way == 0 ? 0 : std::copysign(1.2 * PageSpeed, way); };
    if (smooth) {
        const auto held = between(nearestRest(wheelGoal_), wheelGoal_, TouchpadPull);
        moveTo(onPixels(pulledIntoRange(held), range()));
        return;
    }
    if (paging_) // a notch turns the page
        wheelGoal_ = pageNear(contentOffset(), {turn(distance.x()), turn(distance.y())});
    if (distance.y() > 0 && wheelGoal_.y() >= range().high.y())
        wishPastBottom_();
    // Notches add up while they follow each other, but not past an end: a notch back then takes
    // effect at once.
    wheelGoal_ = range().nearest(wheelGoal_);
    // The movement starts again from where the content is now, so quick notches run into one
    // another.
    const auto from = contentOffset();
    const auto place = [from, goal = wheelGoal_](double seconds) {
        return between(from, goal, eased(Curve::EaseOut, seconds / NotchSeconds));
    };
    travel({RunLoop::now(), NotchSeconds, place, {}, range(), false});
}

// The indicators

void UIScrollView::setShowsIndicators(bool horizontal, bool vertical) {
    indicators_.directions.setFlag(Qt::Horizontal, horizontal);
    indicators_.directions.setFlag(Qt::Vertical, vertical);
    contentChanged();
}

void UIScrollView::setIndicatorInset(const QMarginsF &inset) {
    indicatorInset_ = inset;
    contentChanged();
}

void UIScrollView::paintOverChildren(QPainter &painter) {
    const auto [low, high] = range();
    // The bounds move with the offset, so indicators placed in them stay still while the content
    // passes beneath.
    indicators_.paint(painter, bounds().marginsRemoved(indicatorInset_), contentOffset(), low, high);
}
