#pragma once

#include "platform/ui/input/UIGestureRecognizer.h"

class GestureArena;
class UIScrollView;

// A finger, or the mouse, from its landing until all that it has begun is over. It lies on one view, and the
// gesture recognisers of that view and its ancestors compete for it.
class Finger : public std::enable_shared_from_this<Finger> {
public:
    Finger(GestureArena &arena, int number, const UITouch &touch);

    void land();
    void move(QPointF position, Milliseconds time);
    void confirm(); // it is still there
    void lift();
    void cancel();
    void pressLong();                          // without the wait
    void giveUp(UIGestureRecognizer &gesture); // it takes no further part
    void cancelView();                         // the recognisers keep it

    int number() const { return number_; }
    const UITouch &touch() const { return touch_; }
    bool isDown() const { return isDown_; }
    bool isOver() const; // and no tap of it waits for another
    bool isResting() const;
    bool isInside(const UIView &view) const;
    bool holds(const UIView &view) const; // lies on just this one, or drags it along
    bool carriesOut(const UIGestureRecognizer &gesture) const;

    std::shared_ptr<void> textChange; // let go of when the finger has gone

private:
    // What a recogniser makes of this finger.
    struct Chance {
        GesturePtr gesture;
        std::shared_ptr<UIGestureRecognizer::Course> course;
        GestureState state = GestureState::Possible;
        bool waiting = false; // would begin if another one failed
        bool isDue = false;   // a long press, if the finger is still there
        Timer deadline = {};

        bool isRunning() const { return state == GestureState::Began || state == GestureState::Changed; }
        void report(GestureState news);
    };

    void collect(bool mayTap);
    void enter(const GesturePtr &gesture);
    void begin(Chance &chance);
    bool mustWait(Chance &chance);
    void fail(Chance &chance);
    void retryWaiting();
    static void giveUp(Chance &chance);
    void finishRunning();
    void end();

    GestureArena &arena_;
    const int number_;
    UITouch touch_;
    const QPointF start_;
    const std::weak_ptr<UIView> view_;
    std::weak_ptr<UIScrollView> stopped_; // what glided until this touch
    std::deque<Chance> chances_;          // deepest view first
    bool isDown_ = true;
    bool viewHasTouch_ = false;
    QPointF restingPlace_;
    Milliseconds restsSince_;
};
