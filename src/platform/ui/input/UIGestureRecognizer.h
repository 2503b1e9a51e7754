#pragma once

#include "platform/core/Timer.h"
#include "platform/ui/Types.h"
#include "platform/ui/input/UITouch.h"

#include <deque>
#include <functional>
#include <vector>

class UIGestureRecognizerDelegate {
public:
    virtual ~UIGestureRecognizerDelegate() = default;
    // Asked after the first few points of movement, with real translation and velocity.
    virtual bool shouldBegin(UIGestureRecognizer &) { return true; }
    // Asked once per touch, when it begins.
    virtual bool shouldReceiveTouch(UIGestureRecognizer &, const UITouch &) { return true; }
    virtual bool shouldRecognizeSimultaneously(UIGestureRecognizer &, UIGestureRecognizer &) { return false; }
};

// Recognises one kind of gesture. A tap reports once, in Ended; long press and pan report
// Began while the finger is down, then Changed, and Ended or Cancelled.
class UIGestureRecognizer : public std::enable_shared_from_this<UIGestureRecognizer> {
public:
    enum Kind { Tap, LongPress, Pan };
    static constexpr double Slop = 10; // a finger that moves less chooses what it lies on

    UIGestureRecognizer(Kind kind, Owner owner, std::function<void(UIGestureRecognizer &)> action)
        : kind_(kind), owner_(std::move(owner)), action_(std::move(action)) {}

    void setDelegate(std::weak_ptr<UIGestureRecognizerDelegate> delegate) { delegate_ = std::move(delegate); }
    void requireToFail(UIGestureRecognizer &other) { mustFail_.push_back(other.weak_from_this()); }

    bool enabled() const { return enabled_; }
    void setEnabled(bool enabled); // off: a running one is cancelled
    void setCancelsTouches(bool cancels) { cancelsTouches_ = cancels; }
    void setTapsRequired(int taps) { tapsRequired_ = taps; }
    void setMinimumPressDuration(double seconds) { minimumPressDuration_ = seconds; }

    Kind kind() const { return kind_; }
    GestureState state() const { return state_; }
    UIView *view() const { return view_; }
    QPointF locationIn(const UIView &view) const { return course_->touch.locationIn(view); }
    QPointF translationIn(const UIView &view) const;
    void setTranslation(QPointF translation, const UIView &view);
    QPointF velocityIn(const UIView &view) const; // points a second

private:
    friend class Finger;
    friend class UIView;

    struct Moment {
        Milliseconds time;
        QPointF position;
    };
    // A finger's way since it landed.
    struct Course {
        explicit Course(const UITouch &begin = {}) : origin(begin.position) { follow(begin); }
        void follow(const UITouch &moved);

        UITouch touch;
        QPointF origin;           // where the translation counts from, in the window
        std::deque<Moment> trail; // the last moments, for the velocity
    };

    void cancel();
    void leaveView();
    bool mayBegin(const std::shared_ptr<Course> &course);
    bool mayRunWith(UIGestureRecognizer &other);
    void report(std::shared_ptr<Course> course, GestureState state);

    Kind kind_;
    Owner owner_;
    std::function<void(UIGestureRecognizer &)> action_;
    std::weak_ptr<UIGestureRecognizerDelegate> delegate_;
    std::vector<std::weak_ptr<UIGestureRecognizer>> mustFail_;
    UIView *view_ = nullptr;

    bool enabled_ = true;
    bool cancelsTouches_ = true;
    int tapsRequired_ = 1;
    double minimumPressDuration_ = 0.5;

    GestureState state_ = GestureState::Possible;
    std::shared_ptr<Course> course_ = std::make_shared<Course>(); // of the finger that it follows
};
