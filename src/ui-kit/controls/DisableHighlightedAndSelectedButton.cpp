/*
 * Swallows the usual state setters and drives the highlight from touches instead, through
 * enableToHighlighted. The layout works out insets for the chosen style before the base class uses
 * them, so that order matters.
 */
#include "ui-kit/controls/DisableHighlightedAndSelectedButton.h"

#include "platform/ui/input/UITouch.h"

void DisableHighlightedAndSelectedButton::setAlignmentStyle(AlignmentStyle style, double space) {
    style_ = style;
    space_ = space;
    setNeedsLayout();
}

void DisableHighlightedAndSelectedButton::layoutSubviews() {
    const auto picture = image(state()).size();
    const auto text = textSize(title(state()), titleLabel().font());
    // This asks whether a style was set at all, not which one, so ImageLeft counts although its
    // value is 0. With only a picture or only a title there is nothing to set apart.
    if (style_ && (picture.isEmpty() || title(state()).isEmpty())) {
        setImageInsets({});
        setTitleInsets({});
    } else if (style_ == AlignmentStyle::ImageLeft) {
        setImageInsets({0, 0, space_, 0});
        setTitleInsets({space_, 0, 0, 0});
    } else if (style_ == AlignmentStyle::ImageAbove) {
        setImageInsets({text.width(), 0, 0, text.height() + space_});
        setTitleInsets({0, picture.height() + space_, picture.width(), 0});
    }
    UIButton::layoutSubviews();
    if (style_ == AlignmentStyle::ImageAbove) // the title has the whole width to itself
        titleLabel().setFrame(
            {0, titleLabel().frame().top(), bounds().width(), titleLabel().frame().height()});
}

bool DisableHighlightedAndSelectedButton::beginTracking(const UITouch &touch) {
    if (touch.tapCount == 1) {
        // Drops the pending switch-off of an earlier tap, which would otherwise cut this light
        // short.
        unlight_ = {};
        enableToHighlighted(true);
    }
    return true;
}

void DisableHighlightedAndSelectedButton::cancelTracking() {
    // A timer already running is left alone, so a further end or cancel does not prolong the
    // light.
    if (!unlight_.isActive())
        unlight_ = RunLoop::after(
            Milliseconds(250), [this] { enableToHighlighted(false); });
}
