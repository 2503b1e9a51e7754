/*
 * Checks the picture functions on drawn pictures whose colours tell which part of them a result
 * shows. One that is half red and half blue is cut, scaled, blurred, encoded and decoded, and then
 * sizes and single pixels are compared. Drawn size and number of pixels can differ, so both are
 * looked at. The reader's allocation limit holds for the whole process and is put back after use.
 */
#include "pictures/ImageProcessing.h"
#include "pictures/BoundedImageCache.h"
#include "platform/ui/drawing/ImageDecoding.h"
#include "platform/ui/views/UIImageView.h"
#include "stand-in/Pictures.h"

#include <QImageReader>
#include <QPainter>
#include <gmock/gmock.h>

namespace {

// Its left half is red, its right half blue.
UIImage halves(QSizeF size, double scale = 1) {
    const auto draw = [&](QPainter &painter) {
        // Blue covers the whole area first, so no gap can stay between the halves.
        painter.fillRect(QRectF({}, size), Qt::blue);
        painter.fillRect(QRectF(0, 0, size.width() / 2, size.height()), Qt::red);
    };
    return UIImage::draw(size, draw, scale);
}

TEST(ImageProcessing, CutsAndScalesAtAnyScale) {
    for (const double scale : {1, 2}) {
        const auto wide = halves({400, 200}, scale);
        EXPECT_EQ(subImageWithRect(wide, wide.pixels().rect()), wide);
        EXPECT_EQ(maxSquareSubImage(wide).size(), QSizeF(200, 200));
        EXPECT_EQ(transformMaxLength(wide, 100).size(), QSizeF(100, 50));
        EXPECT_EQ(transformMaxLength(wide, 400), wide);
        // With its proportions kept the picture becomes 100 by 50, red up to column 49. Red at
        // column 48 of the square therefore means that the left part was kept, not the middle.
        EXPECT_EQ(colorAtPixel(scaleImageToSize(wide, {50, 50}), {48, 48}), QColor(Qt::red));
        const auto whole = scaleImageToSize(wide, {100, 50});
        EXPECT_EQ(whole.size(), QSizeF(100, 50));
        EXPECT_EQ(colorAtPixel(whole, {99.9, 0}), QColor(Qt::blue));
        EXPECT_FALSE(colorAtPixel(whole, {100, 0}));
    }
    EXPECT_EQ(scaleImageToSize(halves({20'000, 1}), {100, 100}).size(), QSizeF(100, 100));
    EXPECT_TRUE(scaleImageToSize({}, {10, 10}).isNull() && preRenderedImageWithSize({}, {10, 10}).isNull());

    const auto view = make<UIImageView>({0, 0, 320, 160});
    // The view is twice as wide as high, so a square picture loses half its rows.
    EXPECT_EQ(clipImageAgainstBoundsOfView(*view, halves({400, 400})).size(), QSizeF(400, 200));
    EXPECT_EQ(clipImageAgainstBoundsOfView(*view, halves({100, 100})).size(), QSizeF(320, 160));
}

TEST(ImageProcessing, BlursReachAsFarAsTheirKernels) {
    const auto edge = halves({400, 20});
    const auto mixedColumns = [](const UIImage &image) {
        int count = 0;
        for (int x = 0; x < 400; ++x) {
            const auto color = *colorAtPixel(image, QPointF(x, 0));
            EXPECT_EQ(color.alpha(), 255);
            count += color.red() > 0 && color.blue() > 0;
        }
        return count;
    };
    EXPECT_EQ(mixedColumns(blurredImageWithVImage(edge, 0.305)), 28);
    EXPECT_EQ(mixedColumns(blurredImageWithVImage(edge, 2)), 48);
    EXPECT_EQ(blurredImageWithVImage(edge, 0.01), edge);
    EXPECT_NEAR(mixedColumns(boxBlurImageWithBlur(edge, 0.3)), 36, 2);
    // One standard deviation from the edge a Gaussian blur leaves 84 %.
    EXPECT_NEAR(colorAtPixel(blurryImageWithBlurLevel(edge, 0.3), {170, 10})->redF(), 0.84, 0.04);
    EXPECT_GT(colorAtPixel(imageWithGaussianBlur9(edge), {198, 10})->blue(), 0);
}

TEST(ImageProcessing, DecodesNoMoreThanIsNeededAndKeepsNoMoreThanItMay) {
    const auto jpeg = stand_in::encoded(halves({800, 400}).pixels());
    // The shorter side decides: 400 rows come down to 100, and 800 columns to 200 with them.
    EXPECT_EQ(decodeImage(jpeg, {100, 100}).pixels().size(), QSize(200, 100));
    EXPECT_EQ(decodeImage(jpeg, {100, 100}).size(), QSizeF(800, 400));
    EXPECT_EQ(decodeImage(jpeg, {1000, 100}).pixels().size(), QSize(800, 400));
    EXPECT_TRUE(decodeImage("<html>").isNull());
    const int limit = QImageReader::allocationLimit();
    QImageReader::setAllocationLimit(1); // megabyte, which the whole picture exceeds
    // At four bytes a pixel the whole takes 1,280,000 bytes, and half of each side only 320,000.
    EXPECT_EQ(decodeImage(jpeg).pixels().size(), QSize(400, 200));
    EXPECT_EQ(decodeImage(jpeg, {700, 350}).size(), QSizeF(800, 400));
    QImageReader::setAllocationLimit(limit);
    // A few bytes that take gigabytes.
    EXPECT_TRUE(
        decodeImage(stand_in::encoded(QImage(10500, 10500, QImage::Format_Grayscale8)), {64, 64}).isNull());

    // Each picture takes 100 * 100 * 4 = 40,000 bytes, so the third would bring 120,000 and the
    // first has to go.
    BoundedImageCache cache(100'000);
    for (const char *name : {"a", "b", "c"})
        cache.insert(name, halves({100, 100}));
    EXPECT_TRUE(cache.find("a").isNull());
    EXPECT_FALSE(cache.find("c").isNull());
}

} // namespace
