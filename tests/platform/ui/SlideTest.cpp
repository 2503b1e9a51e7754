/*
 * Slides one screen over another and checks that the picture built up frame by frame on the
 * surface is the one that a fresh painting would give. The fixture makes two white screens with
 * labels and shows the lower one; slide() brings in the upper one while the lower shrinks and
 * darkens, or undoes this. Tests let frames pass, then compare hand.shown() with hand.picture(),
 * look at single pixels or count paintings. A slide takes 0.35 seconds, so the number of frames of
 * 16 milliseconds decides whether a test looks at it under way or at its end.
 */
#include "platform/core/MainThread.h"
#include "platform/ui/views/UILabel.h"
#include "support/Hand.h"

#include <QApplication>
#include <gtest/gtest.h>

namespace {

struct Counted : UILabel {
    void paintContent(QPainter &painter) override {
        ++times;
        UILabel::paintContent(painter);
    }
    int times = 0;
};

// Turns the clock on by 20 milliseconds while it paints, more than a frame of 16, so time moves on
// in the middle of a picture.
struct SlowToPaint : UIView {
    void paintContent(QPainter &) override {
        auto &clock = MainThread::instance();
        clock.turnClock(clock.now() + Milliseconds(20));
    }
};

// Of two pictures in one colour, from 0 to 255.
int largestDifference(const QImage &one, const QImage &other) {
    // Only red is compared, which tells white (255) from blue (0). The size is taken from the
    // first picture, so the other must be at least as large.
    int largest = 0;
    for (int y = 0; y < one.height(); ++y)
        for (int x = 0; x < one.width(); ++x)
            largest = std::max(largest, std::abs(qRed(one.pixel(x, y)) - qRed(other.pixel(x, y))));
    return largest;
}

// Two screens, of which the upper one slides in while the lower one recedes into the dark.
class Slide : public testing::Test {
protected:
    Slide() {
        for (const auto &screen : {lower, upper}) {
            screen->setClipsToBounds(true);
            screen->add<UIView>(screen->bounds())->setBackground(QColor(Qt::white));
            for (int row = 0; row < 10; ++row)
                screen->add<UILabel>({10, row * 30.0, 180, 30})->setText("Song 歌 " + QString::number(row));
        }
        // Only the lower screen has the label that counts its paintings, and only that screen is
        // in the window at first.
        text = lower->add<Counted>({100, 100, 100, 100});
        text->setText("text");
        window->addSubview(lower);
        window->makeKeyAndVisible();
        hand.wait(500);
    }

    // Call it with true first: sliding out needs the dark view made on the way in. The upper
    // screen starts at 200, just outside the right edge, and the dark one lies over everything in
    // the lower screen.
    void slide(bool isIn) {
        if (isIn) {
            upper->setFrame({200, 0, 200, 300});
            window->addSubview(upper);
            dark = lower->add<UIView>(lower->bounds());
            dark->setBackground(QColor(Qt::black));
            dark->setAlpha(0);
        }
        UIView::animate(0.35,
                        [&] {
                            upper->setFrame({isIn ? 0.0 : 200.0, 0, 200, 300});
                            dark->setAlpha(isIn ? 0.5 : 0);
                            lower->setTransform(isIn ? QTransform::fromScale(0.9, 0.9) : QTransform());
                        },
                        {Unowned, [this, isIn](bool) {
                             // After sliding in, both views have to stay. After sliding out they
                             // go, so that the window is as it was and the next slide in can add a
                             // new dark view.
                             if (isIn)
                                 return;
                             upper->removeFromSuperview();
                             dark->removeFromSuperview();
                         }});
    }

    ViewPtr lower = make<UIView>({0, 0, 200, 300});
    ViewPtr upper = make<UIView>({0, 0, 200, 300});
    ViewPtr dark;
    std::shared_ptr<Counted> text;
    std::shared_ptr<UIWindow> window = make<UIWindow>({0, 0, 200, 300});
    Hand hand{*window};
};

} // namespace

TEST_F(Slide, LeavesOnTheScreenWhatANewPaintingWouldShow) {
    const auto before = hand.shown();
    for (const bool isIn : {true, false}) {
        slide(isIn);
        // 25 frames of 16 make 400 milliseconds, enough for the slide of 350 to end.
        for (int frame = 0; frame < 25; ++frame) {
            hand.wait(16);
            QApplication::processEvents();
        }
        // Pictures of different formats are unequal to QImage whatever they show, hence the
        // conversion.
        EXPECT_EQ(hand.shown(), hand.picture().convertToFormat(QImage::Format_RGB32)) << isIn;
    }
    EXPECT_EQ(hand.shown(), before);
}

// It comes into sight strip by strip, whose edges seldom fall between two pixels.
TEST_F(Slide, LeavesNoLineInARoundedPictureAtAnyZoom) {
    for (int row = 0; row < 3; ++row) {
        const auto card = upper->add<UIView>({17, 7 + row * 97.0, 160, 90});
        card->setCornerRadius(6);
        card->setClipsToBounds(true);
        card->add<UIView>(card->bounds())->setBackground(QColor(Qt::blue));
    }
    window->setShorterSide(200);
    // With 200 units across, these widths give 1.6, 1.665 and 1.75 pixels to a unit. At 333 the
    // left edge of a card, 17, falls on about 28.3.
    for (const int width : {320, 333, 350}) {
        window->surface().resize(width, width * 3 / 2);
        for (const bool isIn : {true, false}) {
            slide(isIn);
            for (int frame = 0; frame < 30; ++frame) {
                hand.wait(16);
                QApplication::processEvents();
            }
            // Blending at the edges may differ a little, but a white line in the blue would differ
            // by far more than 8.
            EXPECT_LT(largestDifference(hand.shown(), hand.picture()), 8) << width << isIn;
        }
    }
}

TEST_F(Slide, PaintsAScreenOnceWhileItsDarknessGrows) {
    text->times = 0;
    slide(true);
    // These 192 milliseconds lie within the slide. The lower screen is scaled and darkened all the
    // while, yet its text may be painted just once.
    for (int frame = 0; frame < 12; ++frame) {
        hand.wait(16);
        QApplication::processEvents();
    }
    EXPECT_EQ(text->times, 1);
}

TEST_F(Slide, ShowsWhatChangesBeforeAndAfterItComesIntoSight) {
    const auto mark = upper->add<UIView>({0, 0, 200, 20});
    const auto colourAt = [&](int x) { return QColor(hand.shown().pixel(x, 10)).name(); };
    window->addSubview(upper);
    mark->setBackground(QColor(Qt::red));
    // Taking the picture at each step matters, since it makes the strip that has come into sight
    // part of what was already shown.
    for (const double left : {180, 170, 160, 150})
        upper->setFrame({left, 0, 200, 300}), hand.wait(16), hand.shown();
    EXPECT_EQ(colourAt(190), "#ff0000");
    mark->setBackground(QColor(Qt::blue));
    for (const double left : {140, 130, 120, 110, 20})
        upper->setFrame({left, 0, 200, 300}), hand.wait(16), hand.shown();
    // With the screen at 20, pixel 25 is its column 5, which was in sight while the mark was still
    // red. Pixel 190 is column 170, which comes into sight only with this last step. Both must be
    // blue, and pixel 10 still belongs to the lower screen.
    EXPECT_EQ(colourAt(25), "#0000ff");
    EXPECT_EQ(colourAt(190), "#0000ff");
    EXPECT_EQ(colourAt(10), "#ffffff");
}

// The desktop may ask for it at any time, also between a change and the next frame.
TEST_F(Slide, PaintsTheViewsThatAreThereNow) {
    const auto red = upper->add<UIView>({0, 100, 200, 20});
    const auto green = upper->add<UIView>({0, 120, 200, 20});
    red->setBackground(QColor(Qt::red));
    green->setBackground(QColor(Qt::green));
    slide(true);
    // Changes something and grabs the surface with no wait between, then gives the colours in the
    // middle of the red and of the green bar.
    const auto coloursAfter = [&](const std::function<void()> &change) {
        (void)hand.picture(); // from now on it slides as one picture
        change();
        const auto painted = window->surface().grab().toImage();
        return painted.pixelColor(190, 110).name() + painted.pixelColor(190, 130).name();
    };
    // Leaves 50 milliseconds of the slide, so the upper screen is still moving but already covers
    // pixel 190.
    hand.wait(300);
    EXPECT_EQ(coloursAfter([] {}), "#ff0000#00ff00");
    EXPECT_EQ(coloursAfter([&] { red->removeFromSuperview(); }), "#ffffff#00ff00");
    // At the back, green lies under the white ground of its own screen.
    EXPECT_EQ(coloursAfter([&] { upper->sendSubviewToBack(*green); }), "#ffffff#ffffff");
    // The ground is at 1 now that green is at 0, so index 5 is above it and red shows again.
    EXPECT_EQ(coloursAfter([&] { upper->insertSubview(red, 5); }), "#ff0000#ffffff");
    // Adding red to the lower screen takes it out of the upper one, which hides it here.
    EXPECT_EQ(coloursAfter([&] { lower->addSubview(red); }), "#ffffff#ffffff");
    const auto removeAll = [&] {
        for (const auto &view : upper->subviews())
            view->removeFromSuperview();
    };
    EXPECT_EQ(coloursAfter(removeAll), coloursAfter([&] { upper->removeFromSuperview(); }));
}

TEST_F(Slide, ShowsOneMomentInAFrameHoweverLongThatTakes) {
    window->setShorterSide(200);
    lower->add<SlowToPaint>(lower->bounds())->setBackground(QColor(Qt::red));
    upper->add<UIView>({0, 0, 4, 300})->setBackground(QColor(Qt::blue));
    window->addSubview(upper);
    hand.wait(100);
    UIView::animate(0.35, [&] { upper->setFrame({200, 0, 200, 300}); });
    int frames = 0;
    for (; upper->isTravelling(); ++frames) {
        hand.wait(16);
        const auto shown = hand.shown();
        int edge = 0;
        // The blue strip is the left edge of the upper screen. All that lies before it has been
        // uncovered and must be red; if edge and background came from different moments, some
        // other colour would be left between them.
        while (edge < shown.width() && shown.pixelColor(edge, 150) != QColor(Qt::blue))
            ++edge;
        for (int x = 0; x < edge; ++x)
            ASSERT_EQ(shown.pixelColor(x, 150).name(), "#ff0000") << x << " of " << edge;
    }
    // Makes sure that the loop has really looked at a moving screen. If a frame takes 16 + 20
    // milliseconds, about ten of them fit into 350.
    EXPECT_GT(frames, 5);
}

TEST_F(Slide, FollowsAFingerThatMovesOnBeforeTheFrameIsPainted) {
    window->setShorterSide(200);
    upper->setFrame({150, 0, 200, 300});
    window->addSubview(upper);
    hand.wait(100);
    // The last step goes back from 10 to 90, so the lower screen must also be uncovered again.
    for (const double left : {120, 60, 10, 90}) {
        upper->setFrame({left + 20, 0, 200, 300});
        hand.wait(16);
        // Moves once more after the frame's wait, and the picture must show this place and not the
        // one 20 further right.
        upper->setFrame({left, 0, 200, 300});
        const auto shown = hand.shown();
        EXPECT_EQ(shown, hand.picture().convertToFormat(QImage::Format_RGB32)) << left;
    }
}

// Also where the column begins between two pixels.
TEST_F(Slide, LeavesAloneWhatLiesStillBehindAFadingPopover) {
    const auto column = window->add<UIView>({21, 11, 179, 289});
    column->setClipsToBounds(true);
    column->addSubview(lower);
    window->setShorterSide(200);
    for (const int width : {320, 333, 347}) {
        window->surface().resize(width, width * 3 / 2);
        hand.wait(500);
        const auto before = hand.shown();
        const auto popover = column->add<UIView>(column->bounds());
        popover->add<UIView>({0, 0, 20, 20})->setBackground(QColor(Qt::red));
        for (const double alpha : {0, 1, 0}) {
            UIView::animate(0.2, [&] { popover->setAlpha(alpha); });
            for (int frame = 0; frame < 15; ++frame) {
                hand.wait(16);
                // The red square ends at 31 units, below 54 pixels even at the largest width, so
                // nothing from 60 on may change while the popover fades.
                const QRect rest(0, 60, width, width);
                ASSERT_EQ(hand.shown().copy(rest), before.copy(rest)) << width << ' ' << alpha << frame;
            }
        }
        popover->removeFromSuperview();
        hand.wait(100);
        EXPECT_EQ(hand.shown(), before) << width;
    }
}
