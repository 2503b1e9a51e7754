#pragma once

#include "platform/ui/Types.h"

#include <QPointF>
#include <functional>

struct UITouch;
class UIGestureRecognizerDelegate;

// A movement of the finger that means something: a tap, a long press, a pan.
class UIGestureRecognizer : public std::enable_shared_from_this<UIGestureRecognizer> {
public:
    enum Kind { Tap, LongPress, Pan };

    UIGestureRecognizer(Kind kind, Owner owner, std::function<void(UIGestureRecognizer &)> action)
        : kind_(kind), owner_(std::move(owner)), action_(std::move(action)) {}

    Kind kind() const { return kind_; }
    UIView *view() const { return view_; }
    void setView(UIView *view) { view_ = view; } // for the view that it is added to

private:
    Kind kind_;
    Owner owner_;
    std::function<void(UIGestureRecognizer &)> action_;
    UIView *view_ = nullptr;
};
