/*
 * Fits a badge to its text and stretches a picture behind it. Setting the content changes the
 * frame, and the layout that follows cuts the picture to the new height; setImage only stores it
 * for then.
 */
#include "ui-kit/cells/BubbleLabel.h"

#include <cmath>

namespace {

constexpr double Padding = 8;

// Round ends of this height, and a middle column to stretch.
UIImage stretchable(const UIImage &image, double height) {
    if (image.isNull() || height < 2)
        return {};
    // One column is left to stretch: height 19 gives ends of 9 and 9, height 24 ends of 12 and 11.
    const double cap = std::floor(height / 2);
    return image.resized({height, height}).resizable({cap, 0, height - cap - 1, 0});
}

} // namespace

void BubbleLabel::init() {
    UIView::init();
    originalSize_ = bounds().size();
    bubble_ = add<UIImageView>({});
    label_ = add<UILabel>({}, systemFont(12), Qt::white, Alignment::Center);
}

void BubbleLabel::setImage(const UIImage &image) {
    originalImage_ = image;
}

void BubbleLabel::setContentWithString(const QString &text) {
    label_->setText(text);
    hasContent_ = true;
    const auto old = frame();
    const auto size =
        contentWidth() > originalSize_.width() ? QSizeF(contentWidth(), old.height()) : originalSize_;
    // The right edge stays put: with a frame from 81 to 100, a text 22 wide needs 22 + 8 = 30, so
    // the left edge moves to 70.
    setFrame({QPointF(old.right() - size.width(), old.top()), size});
    setNeedsLayout();
}

void BubbleLabel::setContentWithInteger(int number) {
    setContentWithString(QString::number(number));
    // setContentWithString alone leaves the last number standing.
    intValue_ = number;
}

double BubbleLabel::contentWidth() const {
    return std::ceil(textSize(label_->text(), label_->font()).width()) + Padding;
}

void BubbleLabel::layoutSubviews() {
    bubble_->setFrame(bounds());
    label_->setFrame(bounds());
    if (hasContent_)
        bubble_->setImage(stretchable(originalImage_, bounds().height()));
}
