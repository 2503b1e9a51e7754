/*
 * Checks how images are painted: scalable ones are drawn once per scale and kept for a while,
 * bitmaps are resized, averaged or tinted. Drawing callbacks that count their calls show when a
 * kept bitmap was used again.
 */
#include "platform/ui/drawing/UIImage.h"

#include "platform/core/ManualClock.h"

#include <QPainter>
#include <gtest/gtest.h>

namespace {

// Paints the image onto a transparent 20 by 20 canvas and returns the pixels, 20 * scale to a
// side.
QImage painted(const UIImage &image, const QRectF &place, double scale) {
    return UIImage::draw(
               {20, 20}, [&](QPainter &painter) { image.paint(painter, place); }, scale)
        .pixels();
}

TEST(UIImageTest, AScalablePictureIsSharpAtAnyScaleAndDrawnOnceForEach) {
    int drawings = 0;
    const auto image = UIImage::scalable({8, 8}, [&](QPainter &painter, QSizeF) {
        ++drawings;
        painter.fillRect(QRectF(0, 0, 4, 8), Qt::red);
    });
    // Eight paintings, but only three different scales, so three drawings. The offset 2.3 must
    // neither blur the edges nor cause a drawing of its own.
    for (const double scale : {1.0, 1.5, 3.0, 1.5})
        for (const double left : {0.0, 2.3}) {
            const auto pixels = painted(image, {left, 0, 8, 8}, scale);
            int red = 0;
            for (int x = 0; x < pixels.width(); ++x) {
                red += pixels.pixel(x, 2) == qRgb(255, 0, 0);
                EXPECT_TRUE(pixels.pixel(x, 2) == qRgb(255, 0, 0) || pixels.pixel(x, 2) == 0) << scale;
            }
            EXPECT_EQ(red, 4 * scale);
        }
    EXPECT_EQ(drawings, 3);
}

TEST(UIImageTest, BitmapsThatAreNoLongerPaintedMakeRoom) {
    ManualClock clock;
    constexpr QRectF Place(0, 0, 400, 400);
    int drawings = 0;
    std::vector<UIImage> images;
    for (int image = 0; image < 40; ++image) { // 25 MB
        images.push_back(UIImage::scalable(Place.size(), [&](QPainter &, QSizeF) { ++drawings; }));
        painted(images.back(), Place, 1);
        // Time has to pass between the paintings, as bitmaps go by how long they have not been
        // painted.
        clock.advance(Milliseconds(2000));
    }
    // The newest is still kept and costs no drawing; the oldest has made room and is drawn again,
    // the 41st time.
    painted(images.back(), Place, 1);
    EXPECT_EQ(drawings, 40);
    painted(images.front(), Place, 1);
    EXPECT_EQ(drawings, 41);
}

TEST(UIImageTest, ABackgroundStaysInPlaceOnceItsSizeIsKept) {
    const auto halves = UIImage::draw({200, 200}, [](QPainter &painter) {
        painter.fillRect(0, 0, 100, 200, Qt::red);
        painter.fillRect(100, 0, 100, 200, Qt::blue);
    });
    for (const double side : {500, 500, 500, 500, 600, 500, 700, 700, 700, 700, 500}) {
        // The image's middle stays at x = 10, which is pixel 20 at scale 2, whatever the side. So
        // 12 is red and 28 blue.
        const auto pixels = painted(halves, {10 - side / 2, -100.3, side, side}, 2);
        EXPECT_EQ(pixels.pixelColor(12, 0), Qt::red) << side;
        EXPECT_EQ(pixels.pixelColor(28, 39), Qt::blue) << side;
    }
}

TEST(UIImageTest, ALargeBitmapShownSmallIsAveraged) {
    const auto stripes = UIImage::draw({160, 160}, [](QPainter &painter) {
        for (int x = 0; x < 160; x += 8)
            painter.fillRect(x + 2, 0, 4, 160, Qt::black);
    });
    // 4 of every 8 columns are black, so averaging gives half of 255. Picking single columns would
    // give 0 or 255.
    EXPECT_NEAR(painted(stripes, {0, 0, 20, 20}, 1).pixelColor(9, 9).alpha(), 128, 4);
}

TEST(UIImageTest, TintingKeepsTheShapeAndLeavesWhatLiesUnderIt) {
    const auto half =
        UIImage::draw({20, 20}, [](QPainter &painter) { painter.fillRect(0, 0, 10, 20, Qt::red); });
    const auto pixels = UIImage::draw({20, 20}, [&](QPainter &painter) {
                            painter.fillRect(0, 0, 20, 20, Qt::green);
                            // Only the red half is tinted; the transparent half must let the green
                            // through.
                            half.tinted(Qt::blue).paint(painter, {0, 0, 20, 20});
                        }).pixels();
    EXPECT_EQ(pixels.pixelColor(5, 5), Qt::blue);
    EXPECT_EQ(pixels.pixelColor(15, 5), Qt::green);
    EXPECT_TRUE(UIImage().tinted(Qt::blue).isNull());
}

} // namespace
