#pragma once

#include "platform/ui/input/UIGestureRecognizer.h"

#include <memory>
#include <vector>

class UIScrollView;
class UIWindow;

// Routes the one active touch to the gesture recognisers of its view and that view's ancestors, and decides
// which of them wins.
class GestureArena {
public:
    explicit GestureArena(UIWindow &window) : window_(window) {}
    ~GestureArena();

    void began(QPointF position);
    void moved(QPointF position);
    void ended(QPointF position);
    void cancelled(); // the finger was taken away, by the system or by a popover that closes

    void tapped(QPointF position);      // without a finger, and so never one of a double tap
    void pressedLong(QPointF position); // the right mouse button: a long press without the wait

    bool isTouched() const { return down_; }
    void drop(UIGestureRecognizer &gesture); // it takes no further part

private:
    using Gestures = std::vector<GesturePtr>;

    int countTap(QPointF position);
    void collect(UIView &hit, bool mayTap);
    void begin(UIGestureRecognizer &gesture);
    void fail(UIGestureRecognizer &gesture);
    void retryWaiting();
    void cancelView();
    void finishRunning(GestureState state);
    static bool together(UIGestureRecognizer &one, UIGestureRecognizer &other);

    UIWindow &window_;
    Gestures gestures_; // deepest view first
    std::weak_ptr<UIView> view_;
    std::weak_ptr<UIScrollView> stopped_; // what glided until this touch
    UITouch touch_;
    QPointF start_;
    Milliseconds lastTap_{-10000};
    QPointF lastTapPosition_;
    bool down_ = false;
    bool viewHasTouch_ = false;
};
