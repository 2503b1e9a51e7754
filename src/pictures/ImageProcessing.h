#pragma once

#include "platform/ui/drawing/UIImage.h"

#include <QColor>
#include <optional>

class UIImageView;

// Cutting, scaling, stretching and blurring of pictures, on any thread. Sizes are points; a null picture
// gives a null one.

[[nodiscard]] UIImage imageWithColor(const QColor &color, QSizeF size);
[[nodiscard]] UIImage createUIImageFromUIColor(const QColor &color); // 1 × 1

bool saveAsPath(const UIImage &image, const QString &path); // as PNG, in one step

[[nodiscard]] UIImage subImageWithRect(const UIImage &image, const QRectF &pixels);
[[nodiscard]] UIImage maxSquareSubImage(const UIImage &image); // at the top left
[[nodiscard]] UIImage transformToSize(const UIImage &image, QSizeF size);
[[nodiscard]] UIImage preRenderedImageWithSize(const UIImage &image, QSizeF size); // at the screen's scale
// Covers the size, and loses what then hangs over at the right or the bottom.
[[nodiscard]] UIImage scaleImageToSize(const UIImage &image, QSizeF size);
[[nodiscard]] UIImage transformMaxLength(const UIImage &image, double length); // only ever smaller

// Red, green and blue come multiplied by alpha. Nothing outside the picture.
[[nodiscard]] std::optional<QColor> colorAtPixel(const UIImage &image, QPointF point);

[[nodiscard]] UIImage stretchableImageWithInsect(const UIImage &image, const QMarginsF &caps);
// Stretches in its two middle columns, if the width is more than it has pixels.
[[nodiscard]] UIImage horizontalStretchableImageWithLimitWidth(const UIImage &image, double width);

// Levels go from 0 to 1. The edges count as going on for ever, and the result has scale 1.
[[nodiscard]] UIImage blurryImageWithBlurLevel(const UIImage &image,
                                               double level);                     // Gaussian, 100 pixels at 1
[[nodiscard]] UIImage blurredImageWithVImage(const UIImage &image, double level); // one box blur
[[nodiscard]] UIImage boxBlurImageWithBlur(const UIImage &image, double level);   // three, and opaque
// Nine copies laid over each other, across and then down: soft, and half transparent.
[[nodiscard]] UIImage imageWithGaussianBlur9(const UIImage &image);

// The top left part that has the view's proportions, and at least its size.
[[nodiscard]] UIImage clipImageAgainstBoundsOfView(const UIImageView &view, const UIImage &image);
void displayImageWithAspectFillMode(UIImageView &view, const UIImage &image);
