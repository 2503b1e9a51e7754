#pragma once

#include "platform/ui/views/UIView.h"

class SwipeView;

enum class SwipeDirection { FromLeft, FromRight };

class SwipeViewDelegate {
public:
    virtual ~SwipeViewDelegate() = default;
    virtual void swipeTo(SwipeView &, SwipeDirection direction) = 0;
};

// Tells, when the finger lifts, the side to which it was last 12 points or more from where it began.
class SwipeView : public UIView {
public:
    void setDelegate(std::weak_ptr<SwipeViewDelegate> delegate) { delegate_ = std::move(delegate); }

    void touchesBegan(const UITouch &touch) override;
    void touchesMoved(const UITouch &touch) override;
    void touchesEnded(const UITouch &touch) override;
    void touchesCancelled(const UITouch &) override {}

private:
    std::weak_ptr<SwipeViewDelegate> delegate_;
    double beginX_ = 0;
    std::optional<SwipeDirection> direction_;
};
