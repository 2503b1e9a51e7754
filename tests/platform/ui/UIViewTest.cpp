/*
 * Checks the view tree: frames and autoresizing, animations, and which parts are drawn again and
 * when. Many of the tests put a ManualClock in place before making a window and advance it by
 * hand, so an animation can be looked at in the middle of its way. What is seen is read from a
 * grab of the window's surface or a snapshot, and how much was painted from DrawnView and Paints.
 */
#include "platform/ui/views/UIView.h"
#include "platform/core/ManualClock.h"
#include "platform/ui/views/UILabel.h"
#include "platform/ui/window/UIWindow.h"

#include <QApplication>
#include <QPaintEvent>
#include <QPainter>
#include <QWidget>
#include <gtest/gtest.h>

namespace {

// Keeps the rectangles it was asked to draw, so a test can tell both how often and how much was
// redrawn.
class DrawnView : public UIView {
public:
    void drawRect(QPainter &painter, const QRectF &dirty) override {
        drawn.push_back(dirty);
        painter.fillRect(dirty, Qt::red);
    }
    std::vector<QRectF> drawn;
};

// Adds up the paint events of a widget and their regions. It returns false so that the widget
// still gets the event and paints.
struct Paints : QObject {
    bool eventFilter(QObject *, QEvent *event) override {
        if (event->type() == QEvent::Paint) {
            ++count;
            painted += static_cast<QPaintEvent *>(event)->region();
        }
        return false;
    }
    int count = 0;
    QRegion painted;
};

} // namespace

TEST(UIView, AutoresizingSharesTheDifferenceBySize) {
    struct Case {
        Flexibles flexibles;
        QRectF before, after;
    };
    // The parent grows by 100 and 50. With both side margins flexible, 10 on the left and 10 on
    // the right take 50 each, so x goes from 10 to 60. A width of 0 still takes the whole 100 when
    // nothing else is flexible.
    const Case cases[] = {
        {{}, {10, 10, 20, 20}, {10, 10, 20, 20}},
        {Flexible::LeftMargin, {10, 10, 20, 20}, {110, 10, 20, 20}},
        {Flexible::Width | Flexible::Height, {10, 10, 20, 20}, {10, 10, 120, 70}},
        {Flexible::LeftMargin | Flexible::RightMargin, {10, 0, 80, 20}, {60, 0, 80, 20}},
        {Flexible::Width, {0, 0, 0, 20}, {0, 0, 100, 20}},
    };
    for (const auto &one : cases) {
        const auto parent = make<UIView>({0, 0, 100, 50});
        const auto child = make<UIView>(one.before);
        child->setAutoresizing(one.flexibles);
        parent->addSubview(child);
        parent->setFrame({0, 0, 200, 100});
        EXPECT_EQ(child->frame(), one.after) << int(one.flexibles);
    }
}

TEST(UIView, FrameIsTheBoxAroundTheTransformedView) {
    const auto view = make<UIView>({0.1, 0.7, 100, 50});
    EXPECT_EQ(view->frame(), QRectF(0.1, 0.7, 100, 50));
    view->setFrame({0, 0, 100, 50});
    // Scaling works around the centre (50, 25), which leaves a box from (25, 12.5) to (75, 37.5).
    view->setTransform(QTransform::fromScale(0.5, 0.5));
    EXPECT_EQ(view->frame(), QRectF(25, 12.5, 50, 25));
    view->setFrame({0, 0, 100, 50});
    // Setting the frame of a scaled view works back to its bounds: 100 / 0.5 = 200.
    EXPECT_EQ(view->bounds().size(), QSizeF(200, 100));
    EXPECT_EQ(view->frame(), QRectF(0, 0, 100, 50));
}

TEST(UIView, OnlyThePictureTravels) {
    ManualClock clock;
    const auto window = make<UIWindow>({0, 0, 200, 100});
    const auto view = make<UIView>({0, 0, 10, 10});
    view->setBackground(QColor(Qt::white));
    window->addSubview(view);
    window->makeKeyAndVisible();

    int done = 0;
    UIView::animate(0.3,
                    [&] {
                        view->setFrame({100, 0, 10, 10});
                    },
                    {Unowned, [&](bool finished) { done += finished ? 1 : 100; }});
    // The frame has its final value at once; only the picture is still on its way. After half the
    // time it covers 50 to 60, so pixel 55 is white and 105 still black.
    EXPECT_EQ(view->frame().x(), 100);
    EXPECT_TRUE(view->isTravelling());
    clock.advance(Milliseconds(150));
    const auto halfWay = window->surface().grab().toImage();
    EXPECT_EQ(halfWay.pixelColor(55, 5), QColor(Qt::white));
    EXPECT_EQ(halfWay.pixelColor(105, 5), QColor(Qt::black));
    EXPECT_EQ(done, 0);
    clock.advance(Milliseconds(150));
    EXPECT_EQ(done, 1);
    EXPECT_EQ(window->surface().grab().toImage().pixelColor(105, 5), QColor(Qt::white));
}

TEST(UIView, DrawsOnlyWhatIsMarked) {
    ManualClock clock;
    const auto window = make<UIWindow>({0, 0, 200, 100});
    const auto view = make<DrawnView>({0, 0, 100, 100});
    window->addSubview(view);
    window->makeKeyAndVisible();
    clock.advance(Milliseconds(50));
    ASSERT_EQ(view->drawn.size(), 1u);
    view->setNeedsDisplay({0, 0, 10, 10});
    view->setNeedsDisplay({20, 0, 10, 10});
    // Moving the view must not draw it again: the one new drawing covers just the box around the
    // two marked parts, 0 to 30.
    view->setCenter({100, 50});
    clock.advance(Milliseconds(50));
    ASSERT_EQ(view->drawn.size(), 2u);
    EXPECT_EQ(view->drawn.back(), QRectF(0, 0, 30, 10));
}

TEST(UIView, DrawsWholePixelsWhereAPointIsNoWholeNumberOfThem) {
    ManualClock clock;
    const auto window = make<UIWindow>({0, 0, 1000, 500});
    window->setShorterSide(400);
    const auto view = make<DrawnView>({0, 0, 100, 100});
    window->addSubview(view);
    window->makeKeyAndVisible();
    clock.advance(Milliseconds(50));
    ASSERT_EQ(window->scale(), 1.25);
    view->setNeedsDisplay({1, 1, 10, 10});
    clock.advance(Milliseconds(50));
    // The scale is 500 / 400 = 1.25, so 1 to 11 is 1.25 to 13.75 in pixels. Rounded outwards to 1
    // and 14, that is 0.8 to 11.2 in points, 10.4 wide.
    EXPECT_EQ(view->drawn.back(), QRectF(0.8, 0.8, 10.4, 10.4));
}

TEST(UIView, AFadeIsPaintedToItsEndAndThenNothing) {
    ManualClock clock;
    const auto window = make<UIWindow>({0, 0, 200, 100});
    const auto view = make<UIView>({0, 0, 100, 100});
    window->addSubview(view);
    window->makeKeyAndVisible();
    Paints paints;
    window->surface().installEventFilter(&paints);
    const auto paintsWithin = [&](int milliseconds) {
        paints.count = 0;
        clock.advance(Milliseconds(milliseconds));
        QApplication::processEvents();
        return paints.count;
    };
    // Lets the paintings from showing the window pass, so that they are not counted for the fade.
    paintsWithin(100);
    UIView::animate(0.25, [&] { view->setAlpha(0.5); });
    EXPECT_GT(paintsWithin(249), 0);
    // The fade ends at 250 ms, just after the first step. Its last state still has to be painted,
    // and after that nothing more.
    EXPECT_GT(paintsWithin(40), 0);
    EXPECT_EQ(paintsWithin(1000), 0);
}

TEST(UIView, WhatHangsOverItsEdgeIsRepaintedWithIt) {
    ManualClock clock;
    const auto window = make<UIWindow>({0, 0, 200, 200});
    const auto low = make<UILabel>({50, 95, 100, 10});
    // Letters of this size stand out above and below the label's height of 10. The repainted
    // region has to hold them without growing to the whole window.
    low->setFont(systemFont(40));
    window->addSubview(low);
    window->makeKeyAndVisible();
    clock.advance(Milliseconds(50));
    QApplication::processEvents();
    Paints paints;
    window->surface().installEventFilter(&paints);
    low->setText("g");
    clock.advance(Milliseconds(50));
    QApplication::processEvents();
    EXPECT_TRUE(paints.painted.contains(QRect(50, 75, 100, 50)));
    EXPECT_LT(paints.painted.boundingRect().height(), 80);
}

TEST(UIView, WhatChangesOnTheWayIsSeen) {
    ManualClock clock;
    const auto window = make<UIWindow>({0, 0, 200, 100});
    const auto screen = make<UIView>({0, 0, 100, 100});
    const auto part = make<UIView>({10, 10, 50, 50});
    part->setBackground(QColor(Qt::red));
    screen->addSubview(part);
    window->addSubview(screen);
    window->makeKeyAndVisible();
    UIView::animate(
        1,
        [&] {
            screen->setAlpha(0);
            screen->setCenter({150, 50});
        },
        {}, Curve::Linear);
    const auto seenAt = [&](int x) {
        const auto color = window->surface().grab().toImage().pixelColor(x, 30);
        // Dividing by 8 hides small rounding differences between the colours.
        return std::pair(color.red() / 8, color.blue() / 8);
    };
    clock.advance(Milliseconds(200));
    // After a fifth of the way the part lies at 30 to 80 with alpha 0.8, and 255 * 0.8 / 8 gives
    // 25. At two fifths, alpha 0.6 gives 19.
    EXPECT_EQ(seenAt(50), std::pair(25, 0));
    part->setBackground(QColor(Qt::blue));
    clock.advance(Milliseconds(200));
    EXPECT_EQ(seenAt(70), std::pair(0, 19));
    // Were the part still shown, it would cover 70 to 120 at the next look.
    part->removeFromSuperview();
    clock.advance(Milliseconds(200));
    EXPECT_EQ(seenAt(90), std::pair(0, 0));
}

// Neither view has a window, so the snapshot has to draw the subview itself.
TEST(UIView, SnapshotOfAViewThatWasNeverShown) {
    const auto view = make<UIView>({50, 50, 40, 20});
    view->setBackground(QColor(Qt::green));
    view->addSubview(make<DrawnView>({0, 0, 10, 10}));
    const auto picture = view->snapshot();
    EXPECT_EQ(picture.size(), QSizeF(40, 20));
    EXPECT_EQ(picture.pixels().pixelColor(5, 5), QColor(Qt::red));
    EXPECT_EQ(picture.pixels().pixelColor(30, 15), QColor(Qt::green));
}

TEST(UIView, AThinLineShowsWhereverItLies) {
    const auto view = make<UIView>({0, 0, 20, 20});
    // At 11.75 the line crosses a pixel edge, and at 5.25 it fills only half a pixel; it must
    // still show as full black.
    for (const double y : {2.0, 5.25, 8.5, 11.75}) {
        const auto line = make<UIView>({0, y, 20, 0.5});
        line->setBackground(QColor(Qt::black));
        view->addSubview(line);
        EXPECT_EQ(view->snapshot().pixels().pixelColor(10, static_cast<int>(y)), QColor(Qt::black)) << y;
    }
}

TEST(UIView, APausedAnimationEndsLater) {
    ManualClock clock;
    const auto view = make<UIView>({0, 0, 20, 20});
    int ends = 0;
    LayerAnimation fade{LayerAnimation::Alpha, {0, 1}, 1};
    fade.stopped = {Unowned, [&](bool finished) { ends += finished ? 1 : 100; }};
    view->addAnimation("fade", fade);
    clock.advance(Milliseconds(500));
    view->setAnimationsPaused(true);
    // The pause does not count: 500 + 400 is 900 of 1000 ms, so the end comes only with the last
    // 100.
    clock.advance(Milliseconds(2000));
    view->setAnimationsPaused(false);
    clock.advance(Milliseconds(400));
    EXPECT_EQ(ends, 0);
    clock.advance(Milliseconds(100));
    EXPECT_EQ(ends, 1);
}
