/*
 * Blurs pictures in two ways. Three of the functions turn a level into an odd box width and let
 * boxBlur work on the pixels, where blurRows runs along the rows and swaps rows with columns each
 * time. The last one paints shifted, faint copies of the picture over each other instead. A null
 * picture comes back null.
 */
#include "pictures/ImageProcessing.h"

#include <QPainter>
#include <algorithm>
#include <array>
#include <cmath>

namespace {

// A box blur along each row, by a running sum. The result is transposed, so that twice blurs both ways.
QImage blurRows(const QImage &source, int radius) {
    // The bytes are addressed directly, so the source must have four bytes per pixel.
    constexpr int Channels = 4;
    const int width = source.width();
    const int side = 2 * radius + 1;
    QImage result(source.size().transposed(), source.format());
    if (result.isNull())
        return {};
    auto *const out = result.bits();
    const auto stride = result.bytesPerLine();
    for (int y = 0; y < source.height(); ++y) {
        const auto *const row = source.constScanLine(y);
        // Positions beyond an end of the row give the pixel at that end, so the window can reach
        // outside.
        const auto at = [&](int x) { return row + Channels * std::clamp(x, 0, width - 1); };
        std::array<int, Channels> sum{};
        // The sum starts with the whole window around pixel 0; after that each step adds one pixel
        // and drops one. With radius 1, the row 10, 20, 60 starts at 10+10+20 = 40, then 40+60-10
        // = 90.
        for (int x = -radius; x <= radius; ++x)
            for (int channel = 0; channel < Channels; ++channel)
                sum[channel] += at(x)[channel];
        for (int x = 0; x < width; ++x) {
            const auto *const entering = at(x + radius + 1);
            const auto *const leaving = at(x - radius);
            for (int channel = 0; channel < Channels; ++channel) {
                // Adding the radius before dividing rounds to the nearest: with side 3, 40 gives
                // 13 and 41 gives 14. The pixel goes to row x, column y, which makes the
                // transposition.
                out[x * stride + y * Channels + channel] = static_cast<uchar>((sum[channel] + radius) / side);
                sum[channel] += entering[channel] - leaving[channel];
            }
        }
    }
    return result;
}

QImage boxBlur(QImage pixels, int side, int passes) {
    // One pass takes two runs, rows and then columns, and the even number turns the picture
    // upright again. A failed allocation gives a null picture and ends the loop.
    for (int pass = 0; pass < 2 * passes && !pixels.isNull(); ++pass)
        pixels = blurRows(pixels, side / 2);
    return pixels;
}

// A level outside 0 to 1, or one that is no number, counts as a half: with largest 100 it gives
// 50.
int boxSize(double level, int largest) {
    return level >= 0 && level <= 1 ? static_cast<int>(level * largest) : largest / 2;
}

} // namespace

UIImage blurryImageWithBlurLevel(const UIImage &image, double level) {
    // Three box blurs come close to a Gaussian one.
    // A wide one leaves no detail, so it is done on a small copy.
    constexpr double SigmaOfCopy = 4.47; // of three boxes of 9 pixels
    const double sigma = std::min(level, 1.0) * 100;
    // Written as a negation so that a level that is no number also returns the picture as it is,
    // like levels below 0.01.
    if (image.isNull() || !(sigma >= 1))
        return image;
    const auto pixels = image.pixels();
    const auto resized = [](const QImage &from, QSize size) {
        // At least one pixel each way, or a thin picture would shrink to nothing.
        return from.scaled(size.expandedTo({1, 1}), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    };
    const double shrink = std::max(1.0, sigma / SigmaOfCopy);
    // Three boxes of width n have a sigma of sqrt(n*n - 1) / 2, solved here for n and made odd. At
    // level 0.5 sigma is 50, the copy is about 11.2 times smaller and the side is 9; at level 0.02
    // nothing shrinks and the side is 5.
    const int side = static_cast<int>(std::hypot(2 * sigma / shrink, 1)) | 1;
    return UIImage(resized(boxBlur(resized(pixels, pixels.size() / shrink), side, 3), pixels.size()));
}

UIImage blurredImageWithVImage(const UIImage &image, double level) {
    const int size = boxSize(level, 100);
    // Goes down to an odd width below the size: 30 and 31 both give 29. Sizes 0 and 1 give -1, and
    // the picture stays as it is.
    const int side = size - 1 - size % 2;
    return side < 1 ? image : UIImage(boxBlur(image.pixels(), side, 1));
}

// RGB32 gives blurRows its four bytes per pixel and drops transparency. Level 0.5 makes a box of
// 21, since 20 | 1 is 21.
UIImage boxBlurImageWithBlur(const UIImage &image, double level) {
    return UIImage(boxBlur(image.pixels().convertToFormat(QImage::Format_RGB32), boxSize(level, 40) | 1, 3));
}

UIImage imageWithGaussianBlur9(const UIImage &image) {
    // The weights are for distances 0 to 4 and serve both sides, which makes nine copies in each
    // direction.
    constexpr std::array Weights{0.1270270, 0.1945946, 0.1216216, 0.0540541, 0.0162162};
    const auto spread = [&](const UIImage &source, QPointF direction) {
        const auto drawCopies = [&](QPainter &painter) {
            for (int distance = 0; const double weight : Weights) {
                painter.setOpacity(weight);
                source.paint(painter, {direction * distance, source.size()});
                // The middle copy has no counterpart, so it is painted once.
                if (distance > 0)
                    source.paint(painter, {direction * -distance, source.size()});
                ++distance;
            }
        };
        return UIImage::draw(source.size(), drawCopies, source.scale());
    };
    // The second spread works on the result of the first, so 18 paintings do for a square of 9 by
    // 9.
    return image.isNull() ? image : spread(spread(image, {1, 0}), {0, 1});
}
