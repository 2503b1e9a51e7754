/*
 * Compares each move with the x of the first touch and keeps the side until the finger lifts.
 */
#include "ui-kit/controls/SwipeView.h"

#include "platform/ui/input/UITouch.h"

#include <cmath>

void SwipeView::touchesBegan(const UITouch &touch) {
    beginX_ = touch.locationIn(*this).x();
    direction_.reset();
}

void SwipeView::touchesMoved(const UITouch &touch) {
    // Shorter ways leave the side as it was: 20 points right, then back to 5, still gives
    // FromLeft.
    if (const double way = touch.locationIn(*this).x() - beginX_; std::abs(way) >= 12)
        direction_ = way > 0 ? SwipeDirection::FromLeft : SwipeDirection::FromRight;
}

void SwipeView::touchesEnded(const UITouch &) {
    if (const auto delegate = delegate_.lock(); delegate && direction_)
        delegate->swipeTo(*this, *direction_);
}
