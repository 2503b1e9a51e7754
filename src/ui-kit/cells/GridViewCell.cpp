/*
 * Shows one cell of a grid and turns touches on it into calls to that grid. A touch or a long
 * press lights the cell through light, and its end calls restoreSoon, which puts the normal look
 * back after 100 ms. Both share lit_ and the timer in restore_. The grid is held weakly, so once
 * it has gone a touch changes only the cell's look.
 */
#include "ui-kit/cells/GridViewCell.h"

#include "platform/ui/accessibility/AccessibleElement.h"
#include "ui-kit/cells/BubbleLabel.h"
#include "ui-kit/scrolling/GridView.h"

#include <numbers>

namespace {

constexpr Milliseconds Afterglow{100};
constexpr double CountSide = 24;
// 1.5 degrees to either side.
constexpr double WobbleAngle = std::numbers::pi / 120;
const QString WobbleKey = QStringLiteral("wobble");

} // namespace

void GridViewCell::init() {
    UIView::init();
    imageView_ = add<UIImageView>({});
    flagView_ = add<UIImageView>({});
    maskView_ = add<UIImageView>({});
    maskView_->setHidden(true);
    titleLabel_ = add<UILabel>({}, systemFont(15), Qt::black);
    detailLabel_ = add<UILabel>({}, systemFont(12), Qt::black);
    addGestureRecognizer(std::make_shared<UIGestureRecognizer>(
        UIGestureRecognizer::LongPress, weak(this),
        [this](UIGestureRecognizer &press) { longPressTouched(press.state()); }));
}

void GridViewCell::setImageNormal(const UIImage &image) {
    if (imageView_->image().isNull())
        imageView_->setImage(image);
}

void GridViewCell::setImageNormalWithURL(const QUrl &url, const UIImage &placeholder) {
    imageView_->setImageUrl(url, placeholder);
}

void GridViewCell::setMaskImage(const UIImage &image) {
    maskView_->setImage(image);
}

void GridViewCell::setNormalBackground(const QColor &color) {
    normalBackground_ = color;
    // While the cell is lit the colour is only stored; the timer in restoreSoon calls this again
    // to show it.
    if (color.isValid() && !lit_)
        setBackground(color);
}

BubbleLabel &GridViewCell::countView() {
    if (!countView_) {
        countView_ = add<BubbleLabel>({0, 0, CountSide, CountSide});
        countView_->setImage(UIImage::named(QStringLiteral("list_edit_song_count.png")));
    }
    // Callers go on to change the text, and the bubble's width depends on it.
    setNeedsLayout();
    return *countView_;
}

void GridViewCell::setCountViewValue(int count) {
    countView().setContentWithInteger(count);
    countView().setHidden(false);
}

void GridViewCell::setCountViewHidden(bool hidden) {
    if (!hidden)
        countView().setContentWithString({});
    // Hiding a bubble that was never made doesn't make one.
    if (countView_)
        countView_->setHidden(hidden);
}

void GridViewCell::setShake(bool shakes) {
    if (!shakes)
        return removeAnimation(WobbleKey);
    // The swing ends at the angle where it began, so one round joins the next without a jump.
    addAnimation(WobbleKey, {.kind = LayerAnimation::Rotation,
                             .values = {-WobbleAngle, WobbleAngle, -WobbleAngle},
                             .duration = 0.1,
                             .repeat = 0});
}

void GridViewCell::layoutSubviews() {
    const auto area = bounds();
    // Insets come off the cell's bounds. By default a cell of 100 by 120 has flag insets of 70 on
    // the left and 90 at the bottom, which leaves 30 by 30 in the upper right corner.
    imageView_->setFrame(area - imageEdgeInsets());
    titleLabel_->setFrame(area - titleEdgeInsets());
    detailLabel_->setFrame(area - detailEdgeInsets());
    flagView_->setFrame(area - flagEdgeInsets());
    maskView_->setFrame(area);
    if (countView_) {
        // Grows to the left from the cell's right edge, and is never narrower than 24.
        const double width = std::max(CountSide, countView_->contentWidth());
        countView_->setFrame({area.width() - width, 0, width, CountSide});
    }
}

AccessibleElement GridViewCell::accessibleElement() {
    return {.role = QAccessible::Button, .isPressable = true};
}

void GridViewCell::touchesBegan(const UITouch &) {
    light();
}

void GridViewCell::touchesEnded(const UITouch &touch) {
    // Comes before the checks, so the light goes out even if the grid has gone or the touch
    // doesn't choose this cell.
    restoreSoon();
    const auto grid = grid_.lock();
    if (!grid || !touch.chooses(*this))
        return;
    // Worked out before cellTapped, whose handling could move the cell or its flag. A tap on the
    // flag is reported twice, first as the cell's and then as the flag's.
    const bool onFlag = flagView_->frame().contains(touch.locationIn(*this));
    grid->cellTapped(index_);
    if (onFlag)
        grid->flagTapped(index_);
}

void GridViewCell::touchesCancelled(const UITouch &) {
    restoreSoon();
}

void GridViewCell::longPressTouched(GestureState state) {
    if (state == GestureState::Began) {
        light();
        if (const auto grid = grid_.lock())
            grid->cellLongPressed();
    } else if (state != GestureState::Changed) {
        // Each state other than Began and Changed counts as the end, so a press that is broken off
        // puts the look back too.
        restoreSoon();
    }
}

// The lit picture lies beside the normal one and never in its place, so neither a second touch nor a picture
// that is still loading can mix the two up.
void GridViewCell::light() {
    // Drops a restore still waiting from the last touch, which would put out the new light too
    // early.
    restore_ = {};
    lit_ = true;
    if (highlightBackground_.isValid())
        setBackground(highlightBackground_);
    maskView_->setHidden(false);
    imageView_->setHighlightedImage(imageHighlight_);
    imageView_->setHighlighted(true);
}

void GridViewCell::restoreSoon() {
    // A touch and a long press may both end here; the later call replaces the timer, so the look
    // is restored once.
    restore_ = RunLoop::after(
        Afterglow,
        [this] {
            // Has to be first, since setNormalBackground paints only while the cell isn't lit.
            lit_ = false;
            setNormalBackground(normalBackground_);
            maskView_->setHidden(true);
            imageView_->setHighlighted(false);
        });
}
