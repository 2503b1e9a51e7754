#pragma once

#include "platform/core/RunLoop.h"
#include "platform/ui/input/Finger.h"

#include <vector>

class UIWindow;

// All that touches the window. Each finger goes its own way, on the view that it lies on; a view and a
// recogniser follow one at a time. Where one finger is at work, a second one is in the way; where it only
// rests, as the hand does that holds the tablet, the second takes over.
class GestureArena {
public:
    static constexpr int Mouse = -1, MenuButton = -2; // the desktop's fingers count from 0
    static constexpr Milliseconds TapPause{350};      // between two taps that belong together

    explicit GestureArena(UIWindow &window) : window_(window) {}

    // The time is the event's own: a busy machine handles a whole flick in one go.
    void began(QPointF position, int finger = Mouse, Milliseconds time = RunLoop::now());
    void moved(QPointF position, int finger = Mouse, Milliseconds time = RunLoop::now());
    void ended(QPointF position, int finger = Mouse, Milliseconds time = RunLoop::now());
    void lost(int finger); // without an end that was seen
    void cancelled();      // the system has taken all fingers away, but not the mouse
    // With several fingers down, some desktops tell of one's end only when another one moves. Then a press is
    // long once it is seen to go on.
    void setCrowded(bool isCrowded) { isCrowded_ = isCrowded; }
    bool isCrowded() const { return isCrowded_; }

    void tapped(QPointF position);      // without a finger, and so never one of a double tap
    void pressedLong(QPointF position); // the right mouse button: a long press without the wait

    void drop(UIGestureRecognizer &gesture); // it takes no further part
    void leave(const UIView &view);          // it goes: what holds it hears that the touch on it is over
    // One finger at a time carries it out, and what it drags can't be touched meanwhile.
    void makeWay(UIGestureRecognizer &gesture, const Finger &carriedOutBy);

private:
    using FingerPtr = std::shared_ptr<Finger>;
    using Fingers = std::vector<FingerPtr>;

    FingerPtr fingerOf(int number) const;
    int countTap(QPointF position, Milliseconds time) const;

    UIWindow &window_;
    Fingers fingers_;
    Milliseconds lastTap_{-10000};
    QPointF lastTapPosition_;
    int tapCount_ = 0;
    bool isCrowded_ = false;
};
