/*
 * Switches a bar's ground between a picture and a plain colour with an edge line. The picture
 * wins: while imageView_ exists, colours are ignored and no line is added, so going from picture
 * to colour means clearing the picture first. The setters record state or add and remove subviews,
 * and layoutSubviews then places them.
 */
#include "ui-kit/bars/BlurredBackgroundView.h"

void BlurredBackgroundView::setBackgroundImage(const UIImage &image) {
    if (image.isNull()) {
        if (const auto old = std::exchange(imageView_, nullptr))
            old->removeFromSuperview();
        // Neither colour nor line comes back by itself; that takes a later
        // setBlurredBackgroundColor.
        return;
    }
    setHasEdgeLine(false);
    setBackground({});
    if (!imageView_) {
        imageView_ = make<UIImageView>(bounds());
        imageView_->setClipsToBounds(true); // the picture may be wider than the bar
        insertSubview(imageView_, 0);
    }
    imageView_->setImage(image);
    setNeedsLayout();
}

void BlurredBackgroundView::setBlurredBackgroundColor(const QColor &color) {
    if (imageView_)
        return;
    setBackground(color.isValid() ? QBrush(color) : QBrush());
    setHasEdgeLine(edgeLineStyle_ != EdgeLineStyle::None);
}

void BlurredBackgroundView::setImageContentMode(ContentMode mode) {
    imageContentMode_ = mode;
    setNeedsLayout();
}

void BlurredBackgroundView::setEdgeLineStyle(EdgeLineStyle style) {
    // From Bottom to Top the line already exists, so setHasEdgeLine only asks for the layout that
    // moves it.
    if (std::exchange(edgeLineStyle_, style) != style && !imageView_)
        setHasEdgeLine(style != EdgeLineStyle::None);
}

void BlurredBackgroundView::setHasEdgeLine(bool has) {
    if (has && !edgeLine_) {
        edgeLine_ = add<UIView>({});
        edgeLine_->setBackground(QColor::fromRgbF(0, 0, 0, 0.15f));
    } else if (!has && edgeLine_) {
        std::exchange(edgeLine_, nullptr)->removeFromSuperview();
    }
    setNeedsLayout();
}

void BlurredBackgroundView::layoutSubviews() {
    UIView::layoutSubviews();
    const auto size = bounds().size();
    if (edgeLine_)
        edgeLine_->setFrame(
            {0, edgeLineStyle_ == EdgeLineStyle::Top ? 0 : size.height() - 1, size.width(), 1});
    if (!imageView_)
        return;
    // A picture that hangs unscaled on an edge is stretched where the window is wider than it was made for.
    const auto picture = imageView_->image().size();
    const bool atTop = imageContentMode_ == ContentMode::Top;
    // With Top, a picture 640 by 64 in a bar 1024 wide gets the frame 1024 by 64, stretched in
    // width only. With Bottom in a bar 44 high it starts at 44 - 64 = -20, and its upper 20 points
    // are clipped.
    const bool widens = (atTop || imageContentMode_ == ContentMode::Bottom) && picture.width() < size.width();
    imageView_->setContentMode(widens ? ContentMode::Stretch : imageContentMode_);
    imageView_->setFrame(
        widens ? QRectF(0, atTop ? 0 : size.height() - picture.height(), size.width(), picture.height())
               : bounds());
}
