/*
 * Drives a slider with two fill levels, and a cover picture that is cropped to its view. Touches
 * come from a Hand on a real window, and the slider's two delegates write into one list, so that a
 * test can check the order of events across both. Fills are checked by the colour of single
 * pixels, since each part of the slider has a colour of its own.
 */
#include "ui-kit/controls/Slider.h"
#include "pictures/ImageProcessing.h"
#include "support/Hand.h"
#include "support/TemporaryHome.h"
#include "ui-kit/controls/AlbumCover.h"

namespace {

struct SliderReports : SliderDelegate, TouchEventDelegate {
    void touchBegan() override { all.append("began"); }
    void touchEnd() override { all.append("ended"); }
    void sliderThumbHoldBegin(Slider &) override { all.append("held"); }
    void sliderThumbHoldEnd(Slider &) override { all.append("released"); }
    void valueChanged(Slider &, double value) override { all.append(QString::number(value)); }
    // Hands over the events and empties the list, so each check sees only what came since the last
    // one.
    QString take() { return std::exchange(all, {}).join(u' '); }

    QStringList all;
};

class SkinSliders : public testing::Test {
protected:
    SkinSliders() {
        slider->setStyle(Slider::Style::Horizontal);
        slider->setTrackImage(createUIImageFromUIColor(Qt::black));
        slider->setTrackStreamImage(createUIImageFromUIColor(Qt::red));
        slider->setTrackStreamImage2(createUIImageFromUIColor(Qt::green));
        slider->setThumbImage(createUIImageFromUIColor(Qt::blue));
        slider->setDelegate(reports);
        slider->setTouchDelegate(reports);
        window->makeKeyAndVisible();
    }
    QList<QColor> colorsAt(const QList<QPoint> &points) {
        hand.wait(300);
        const auto picture = hand.picture();
        QList<QColor> colors;
        for (const auto point : points)
            colors.append(picture.pixelColor(point * picture.devicePixelRatio()));
        return colors;
    }

    TemporaryHome home;
    std::shared_ptr<UIWindow> window = make<UIWindow>(QRectF(0, 0, 480, 320));
    Hand hand{*window};
    std::shared_ptr<SliderReports> reports = std::make_shared<SliderReports>();
    std::shared_ptr<Slider> slider = window->add<Slider>({0, 40, 220, 20});
};

TEST_F(SkinSliders, OnlyTheThumbMovesAndEveryTouchEnds) {
    // Beside the thumb a touch begins and ends but moves nothing: the next drag still finds the
    // thumb at the left end.
    hand.tap({150, 50});
    EXPECT_EQ(reports->take(), "began ended");
    hand.drag({15, 50}, {115, 90});
    // The thumb's centre runs from 10 to 210, so a way of 100 is 0.5. Grabbing it 5 beside its
    // centre must not add to the value.
    EXPECT_EQ(reports->take(), "began held ended 0.5 released");
    hand.drag({110, 50}, {400, 50});
    EXPECT_EQ(reports->take(), "began held ended 1 released");

    hand.press({210, 50});
    hand.moveTo({60, 50});
    // A touch taken away still ends and releases, but reports no value. The thumb has gone back by
    // 150 of 200 all the same, which leaves 0.25.
    hand.loseFingers();
    EXPECT_EQ(reports->take(), "began held ended released");
    for (const double refused : {1.5, -0.1, qQNaN()})
        slider->setValue(refused);
    EXPECT_EQ(slider->value(), 0.25);
}

TEST_F(SkinSliders, FillsFromTheLeftOrFromTheBottom) {
    const QList<QColor> inOrder{Qt::red, Qt::blue, Qt::green, Qt::black};
    slider->setValue(0.25);
    slider->setValue2(0.5);
    // The thumb's centre is at 10 + 0.25 * 200 = 60 and the second fill ends at 110, so 105 and
    // 115 lie on either side of its end.
    EXPECT_EQ(colorsAt({{45, 50}, {60, 50}, {105, 50}, {115, 50}}), inOrder);
    slider->setStyle(Slider::Style::Vertical);
    slider->setFrame({0, 40, 20, 220});
    // Upright, values count from the bottom: the thumb is at 250 - 50 = 200, and the second fill
    // ends at 150.
    EXPECT_EQ(colorsAt({{10, 215}, {10, 200}, {10, 155}, {10, 145}}), inOrder);
    hand.drag({10, 200}, {10, 100});
    EXPECT_EQ(slider->value(), 0.75);
}

TEST_F(SkinSliders, ACoverCutsItsPictureToItsShape) {
    const auto cover = window->add<AlbumCover>({0, 0, 400, 300});
    QImage pixels(200, 200, QImage::Format_RGB32);
    pixels.fill(Qt::red);
    pixels.setPixelColor(0, 0, Qt::blue);
    cover->setImage(UIImage(pixels));
    // A view of 4 to 3 takes 200 by 150 from the square. The blue pixel in the corner proves that
    // the top is kept and the bottom cut.
    EXPECT_EQ(cover->image().pixels(), pixels.copy(0, 0, 200, 150));
    cover->setFrame({0, 0, 90, 90});
    EXPECT_EQ(cover->image(), cover->originalImage());
    cover->setImage({});
    EXPECT_TRUE(cover->image().isNull());
}

} // namespace
