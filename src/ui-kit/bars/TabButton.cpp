/*
 * Paints a tab in layers: the ground, the picture for its state, then what UIButton itself draws.
 * The count bubble is made at the first count and afterwards only hidden or shown.
 */
#include "ui-kit/bars/TabButton.h"

#include "ui-kit/cells/BubbleLabel.h"

void TabButton::change(UIImage &picture, const UIImage &to) {
    picture = to;
    contentChanged();
}

void TabButton::setCountViewValue(int count) {
    constexpr double Size = 19;
    if (!countView_) {
        countView_ = add<BubbleLabel>({bounds().right() - Size, 0, Size, Size});
        // Keeps the bubble at the right edge when the tab's width changes.
        countView_->setAutoresizing(Flexible::LeftMargin);
        countView_->setImage(UIImage::named("list_edit_song_count.png"));
    }
    countView_->setContentWithInteger(count);
    countView_->setHidden(false);
}

void TabButton::setCountViewHidden() {
    if (countView_)
        countView_->setHidden(true);
}

void TabButton::paintContent(QPainter &painter) {
    background_.paint(painter, bounds());
    (selected() ? pressedImage_ : normalImage_).paint(painter, bounds());
    UIButton::paintContent(painter);
}
