/*
 * Cuts and scales pictures with two building blocks: one copies a rectangle given in pixels, the
 * other draws pixels at a new size. The remaining functions mostly work out which part and which
 * size to pass on. Sizes in points become pixels by multiplying with a scale, either the picture's
 * own or the screen's, and the result carries that scale along.
 */
#include "pictures/ImageProcessing.h"

#include "platform/core/AtomicFile.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/window/Application.h"

#include <QBuffer>
#include <algorithm>

namespace {

QImage resampled(const QImage &pixels, QSizeF size) {
    if (pixels.isNull() || size.isEmpty())
        return {};
    return pixels.scaled(size.toSize().expandedTo({1, 1}), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

} // namespace

UIImage imageWithColor(const QColor &color, QSizeF size) {
    QImage pixels(size.toSize(), QImage::Format_ARGB32_Premultiplied);
    // A new QImage holds arbitrary pixels, so it is filled even when the colour is invalid.
    pixels.fill(color.isValid() ? color : Qt::transparent);
    return UIImage(pixels);
}

UIImage createUIImageFromUIColor(const QColor &color) {
    return imageWithColor(color, {1, 1});
}

bool saveAsPath(const UIImage &image, const QString &path) {
    QBuffer png;
    // The PNG is complete in memory before the file is touched; if encoding fails, what was at the
    // path stays.
    return !image.isNull() && image.pixels().save(&png, "PNG") && writeAtomically(path, png.data());
}

UIImage subImageWithRect(const UIImage &image, const QRectF &pixels) {
    const auto whole = image.pixels();
    if (pixels.size() == QSizeF(whole.size()))
        return image;
    // Clipped to the picture: from 100 × 100 pixels the rectangle at (80, 0) of 50 × 50 gives 20 ×
    // 50, and one that lies wholly outside gives a null picture.
    const auto part = pixels.toRect() & whole.rect();
    return part.isEmpty() ? UIImage() : UIImage(whole.copy(part), image.scale());
}

UIImage maxSquareSubImage(const UIImage &image) {
    const double side = std::min(image.pixels().width(), image.pixels().height());
    return subImageWithRect(image, {0, 0, side, side});
}

UIImage transformToSize(const UIImage &image, QSizeF size) {
    // Keeps the picture's own scale: 50 × 50 points at scale 2 become 100 × 100 pixels.
    return UIImage(resampled(image.pixels(), size * image.scale()), image.scale());
}

UIImage preRenderedImageWithSize(const UIImage &image, QSizeF size) {
    const double scale = Screen::scale();
    // A fresh UIImage has lost the text of the old one, so it is handed on.
    return UIImage(resampled(image.pixels(), size * scale), scale).saying(image.text());
}

UIImage scaleImageToSize(const UIImage &image, QSizeF size) {
    if (image.isNull() || size.isEmpty())
        return {};
    // Cut first: a long thin picture that covered the size would be huge.
    const auto kept = size.scaled(image.pixels().size(), Qt::KeepAspectRatio).expandedTo({1, 1});
    // The part kept has the proportions of the target. To cover 50 × 50 points, a picture of 400 ×
    // 100 pixels is first cut to its left 100 × 100, and only these are scaled.
    return transformToSize(subImageWithRect(image, {{}, kept}), size);
}

UIImage transformMaxLength(const UIImage &image, double length) {
    const auto size = image.size();
    if (size.width() <= length && size.height() <= length)
        return image;
    // With a length of 150, a picture of 300 × 200 points becomes 150 × 100.
    return transformToSize(image, size.scaled(length, length, Qt::KeepAspectRatio));
}

std::optional<QColor> colorAtPixel(const UIImage &image, QPointF point) {
    const auto size = image.size();
    // Put as a negation so that a coordinate that isn't a number fails too.
    if (!(point.x() >= 0 && point.y() >= 0 && point.x() < size.width() && point.y() < size.height()))
        return std::nullopt;
    // Cuts down to a whole point before scaling: 3.7 at scale 2 gives pixel 6, the first of the
    // two in that point.
    const auto pixel = [&](double at) { return static_cast<int>(static_cast<int>(at) * image.scale()); };
    return QColor::fromRgba(image.pixels().pixel(pixel(point.x()), pixel(point.y())));
}

UIImage stretchableImageWithInsect(const UIImage &image, const QMarginsF &caps) {
    return image.resizable(caps);
}

UIImage horizontalStretchableImageWithLimitWidth(const UIImage &image, double width) {
    if (width <= image.pixels().width())
        return image;
    // A picture 40 points wide gets caps of 19 on the left and right, which leaves 2 to stretch.
    // Below 2 points the caps are 0 instead of negative.
    const double cap = std::max(0.0, image.size().width() / 2 - 1);
    return stretchableImageWithInsect(image, {cap, 0, cap, 0});
}

UIImage clipImageAgainstBoundsOfView(const UIImageView &view, const UIImage &image) {
    const auto bounds = view.bounds().size();
    const QSizeF pixels = image.pixels().size();
    // Compares proportions by multiplying crosswise, which needs no division: 640 × 480 pixels fit
    // a view of 320 × 240, since 480 · 320 equals 640 · 240.
    if (bounds.isEmpty() || pixels.height() * bounds.width() == pixels.width() * bounds.height())
        return image;
    const auto cut = subImageWithRect(image, {{}, bounds.scaled(pixels, Qt::KeepAspectRatio)});
    // The cut was made in pixels, but this compares points, so the picture's scale counts.
    const bool tooSmall = cut.size().width() < bounds.width() || cut.size().height() < bounds.height();
    return tooSmall ? scaleImageToSize(cut, bounds) : cut;
}

void displayImageWithAspectFillMode(UIImageView &view, const UIImage &image) {
    // Cut for the bounds that the view has at this moment, so it must have its size before this
    // call.
    view.setImage(clipImageAgainstBoundsOfView(view, image));
    view.setClipsToBounds(true);
    view.setContentMode(ContentMode::Fill);
}
