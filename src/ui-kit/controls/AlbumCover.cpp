/*
 * Keeps the whole picture and shows the part of it that has the cover's proportions. A new frame
 * and a new picture both lead to showCrop, which cuts again only if the size of the crop changes.
 */
#include "ui-kit/controls/AlbumCover.h"

#include "pictures/ImageProcessing.h"
#include "platform/ui/window/Application.h"

void AlbumCover::init() {
    UIImageView::init();
    setContentMode(ContentMode::Fit);
}

void AlbumCover::setFrame(const QRectF &frame) {
    UIImageView::setFrame(frame);
    showCrop();
}

void AlbumCover::setImage(const UIImage &image) {
    originalImage_ = image;
    // Forgotten so that a new picture with the same crop size is still shown.
    crop_ = {};
    if (image.isNull())
        UIImageView::setImage(defaultImage_);
    else
        showCrop();
}

void AlbumCover::setImageDefault(const UIImage &image) {
    defaultImage_ = image;
    setImage(image);
}

void AlbumCover::showCrop() {
    auto shape = bounds().size();
    if (originalImage_.isNull() || shape.isEmpty())
        return;
    if (isLandscape(Application::orientation()) != (shape.width() > shape.height()))
        shape.transpose();
    const auto whole = (originalImage_.size() * originalImage_.scale()).toSize();
    // A square cover takes 400 x 400 from a picture of 600 x 400, starting at x 100. A very thin
    // shape still gets one pixel.
    const auto crop = shape.scaled(whole, Qt::KeepAspectRatio).toSize().expandedTo({1, 1});
    if (std::exchange(crop_, crop) == crop)
        return;
    const QRect area({(whole.width() - crop.width()) / 2, 0}, crop);
    UIImageView::setImage(crop == whole ? originalImage_ : subImageWithRect(originalImage_, area));
}
