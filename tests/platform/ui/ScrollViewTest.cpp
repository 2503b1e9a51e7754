/*
 * Drives a scroll view of 200 by 400 with 2000 of content below each other, by a simulated finger,
 * a wheel or direct calls, and checks where the content comes to rest. The fixture puts the view
 * into a window, and its delegate logs the phases of a movement in words, so that a test can
 * compare their order as well as the offset. A drag moves the offset at once, while glides, page
 * turns and animated moves need a hand.wait before their end can be checked. Offsets grow as the
 * finger goes up or left. The parameterised tests compare pictures of moving rows pixel by pixel.
 */
#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"
#include "support/Hand.h"

#include <QPaintEvent>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// A drag ends as "let go" if a glide follows and as "laid down" if not. didScroll is merely
// counted, so the list holds phases alone and can be compared whole.
struct Log : UIScrollViewDelegate {
    QStringList calls;
    // Runs inside didEndDragging, so a test can change the view while the end of the drag is still
    // being reported.
    std::function<void(UIScrollView &)> onEnd;
    int scrolls = 0;
    void didScroll(UIScrollView &) override { ++scrolls; }
    void willBeginDragging(UIScrollView &) override { calls << "drag"; }
    void didEndDragging(UIScrollView &view, bool glides) override {
        calls << (glides ? "let go" : "laid down");
        if (onEnd)
            onEnd(view);
    }
    void willBeginDecelerating(UIScrollView &) override { calls << "glide"; }
    void didEndDecelerating(UIScrollView &) override { calls << "rest"; }
};

class ScrollView : public testing::Test {
protected:
    ScrollView() {
        window->addSubview(view);
        view->setContentSize({200, 2000});
        view->setDelegate(log);
        window->makeKeyAndVisible();
    }
    double y() const { return view->contentOffset().y(); }

    std::shared_ptr<UIWindow> window = make<UIWindow>({0, 0, 200, 400});
    std::shared_ptr<UIScrollView> view = make<UIScrollView>({0, 0, 200, 400});
    std::shared_ptr<Log> log = std::make_shared<Log>();
    // Must stay below the window, since members are initialised in the order of their declaration
    // and this one needs *window.
    Hand hand{*window};
};

} // namespace

TEST_F(ScrollView, FollowsTheFingerAndRestsWithIt) {
    hand.drag({100, 300}, {100, 100});
    // The finger goes 200, but a little of that may be spent before the drag begins, so anything
    // from 180 to 200 will do.
    EXPECT_NEAR(y(), 190, 10);
    EXPECT_THAT(log->calls, ElementsAre("drag", "laid down"));
    const double before = y();
    hand.wait(1000);
    EXPECT_EQ(y(), before);
}

// The label covers the visible part both at offset 0 and at 50, so nothing is uncovered by the
// move. The whole 200 by 400 must be painted nevertheless, because the text in it has shifted.
TEST_F(ScrollView, IsPaintedAnewAlsoWhenOneViewFillsItBeforeAndAfter) {
    struct Repaints : QObject {
        QRegion seen;
        bool eventFilter(QObject *, QEvent *event) override {
            if (event->type() == QEvent::Paint)
                seen += static_cast<QPaintEvent *>(event)->region();
            // False lets the event go on to the surface, which still paints itself.
            return false;
        }
    } repaints;
    view->add<UILabel>({0, 0, 200, 2000})->setText("A long text");
    window->surface().installEventFilter(&repaints);
    hand.wait(100);
    QCoreApplication::processEvents();
    // Forgets the paintings caused by adding the label. The wait and processEvents above have let
    // them happen, so what is seen from here on comes from the new offset.
    repaints.seen = {};
    view->setContentOffset({0, 50});
    hand.wait(100);
    QCoreApplication::processEvents();
    EXPECT_TRUE(repaints.seen.contains(QRect(0, 0, 200, 400)));
}

// The glide must bring at least 150 more within 300 of waiting, and a press must hold the content
// where it is. The second fling goes the other way, farther than the content has to give, and must
// end exactly at 0 and not beyond it.
TEST_F(ScrollView, GlidesOnAfterAFlingAndStopsUnderAFinger) {
    hand.fling({100, 300}, {100, 200});
    EXPECT_THAT(log->calls, ElementsAre("drag", "let go", "glide"));
    const double released = y();
    hand.wait(300);
    EXPECT_GT(y(), released + 150);
    hand.press({100, 200});
    const double held = y();
    hand.wait(300);
    EXPECT_EQ(y(), held);
    hand.lift();
    EXPECT_EQ(log->calls.last(), "rest");
    hand.fling({100, 100}, {100, 390}, 60);
    hand.wait(4000);
    EXPECT_EQ(y(), 0);
    EXPECT_EQ(log->calls.last(), "rest");
}

// Some desktops tell when the finger was where, and some don't.
TEST_F(ScrollView, AFlickThatABusyMachineHandlesInOneGoIsNotLost) {
    // With 8 the touches carry times from 0 to 32 after the start; with 0 they all carry the same
    // one. No wait lies between them, so the speed can't be taken from the time at which they are
    // handled.
    for (const int step : {8, 0}) {
        view->setContentOffset({});
        auto &touches = window->touches();
        auto time = RunLoop::now();
        touches.began({100, 300}, 0, time);
        for (const double at : {260, 220, 180})
            touches.moved({100, at}, 0, time += Milliseconds(step));
        touches.ended({100, 180}, 0, time += Milliseconds(step));
        // Of the way from 300 to 180, which is 120, the first 10 are spent on recognising the
        // drag.
        EXPECT_EQ(y(), 110) << step;
        hand.wait(300);
        EXPECT_GT(y(), 300) << step;
        // Lets this glide run out before the next round sets the offset back to 0.
        hand.wait(4000);
    }
}

// There are just two moves, 50 apart, with long gaps between them. The 60 before the lift are
// hardly more than the 52 before a move, so they must not count as the finger having come to rest.
TEST_F(ScrollView, GlidesOnWhereASlowMachineSeesLittleOfTheFling) {
    hand.press({100, 300});
    for (const double at : {250, 200}) {
        hand.wait(52);
        hand.moveTo({100, at}, 8);
    }
    hand.wait(60);
    hand.lift();
    EXPECT_THAT(log->calls, ElementsAre("drag", "let go", "glide"));
}

TEST_F(ScrollView, ARestBeforeTheFlingDoesNotWeakenIt) {
    double reached[2];
    for (const int rest : {0, 1}) {
        view->setContentOffset({});
        hand.press({100, 300});
        // The first round doesn't rest and the second rests for 180 before it moves. If that time
        // entered the speed, the second glide would end short of the first.
        hand.wait(rest * 180);
        hand.moveTo({100, 200}, 40);
        hand.lift();
        hand.wait(4000);
        reached[rest] = y();
    }
    EXPECT_NEAR(reached[1], reached[0], 1);
}

TEST_F(ScrollView, PullingPastTheTopSpringsBackToTheInsetInForce) {
    // The inset changes just as the finger lets go, so the view must spring back to -50, the top
    // as it is now, and not to the 0 that was the top during the pull.
    log->onEnd = [](UIScrollView &one) { one.setContentInset({0, 50, 0, 0}); };
    hand.press({100, 100});
    hand.moveTo({100, 310});
    // The finger goes 210 down, but past the top the content follows it only in part, by something
    // between 60 and 130.
    EXPECT_LT(y(), -60);
    EXPECT_GT(y(), -130);
    hand.lift();
    hand.wait(2000);
    EXPECT_EQ(y(), -50);
}

// A page is as wide as the view, 200. A quick fling of 60 turns one, while a slow drag of 40 falls
// back to where it was.
TEST_F(ScrollView, PagesTurnOneAtATime) {
    view->setPaging(true);
    view->setContentSize({1000, 400});
    hand.fling({150, 100}, {90, 100}, 40);
    hand.wait(2000);
    EXPECT_EQ(view->contentOffset(), QPointF(200, 0));
    hand.drag({100, 100}, {60, 100});
    hand.wait(2000);
    EXPECT_EQ(view->contentOffset(), QPointF(200, 0));
    hand.press({180, 100});
    hand.moveTo({30, 100});
    // Switched off in the middle of a drag, with the finger never lifted, the view must not stay
    // between two pages. It has been pulled 150 of 200, so it settles on the next page, at 400.
    view->setScrollEnabled(false);
    hand.wait(2000);
    EXPECT_EQ(view->contentOffset(), QPointF(400, 0));
}

// A view at its top stays at its top when the inset changes, hence -64 and then -20. At 1600, the
// lower end (2000 - 400), the top inset changes nothing. Shorter content or a taller frame draw
// the offset back to the new end: 1000 - 400 = 600, then 1000 - 500 = 500. An offset set by code
// is taken as it is, even far past the end.
TEST_F(ScrollView, ChangesOfTheContentKeepItInPlace) {
    view->setContentInset({0, 64, 0, 0});
    EXPECT_EQ(y(), -64);
    view->setContentInset({0, 20, 0, 0});
    EXPECT_EQ(y(), -20);
    view->setContentOffset({0, 1600});
    view->setContentInset({0, 64, 0, 0});
    EXPECT_EQ(y(), 1600);
    view->setContentSize({200, 1000});
    EXPECT_EQ(y(), 600);
    view->setFrame({0, 0, 200, 500});
    EXPECT_EQ(y(), 500);
    view->setContentOffset({0, 5000});
    EXPECT_EQ(y(), 5000);
}

TEST_F(ScrollView, MovesByCodeWithoutPretendingAHand) {
    view->setContentOffset({0, 0});
    // The offset was 0 already, and setting it again reports no scrolling.
    EXPECT_EQ(log->scrolls, 0);
    view->setContentOffset({0, 300}, true);
    // An animated move hasn't begun when the call returns. It is about halfway after 150 and has
    // arrived by 350.
    EXPECT_EQ(y(), 0);
    hand.wait(150);
    EXPECT_NEAR(y(), 150, 30);
    hand.wait(200);
    EXPECT_EQ(y(), 300);
    EXPECT_GT(log->scrolls, 10);
    EXPECT_THAT(log->calls, IsEmpty());
}

// The inner view is as wide as its content and can't move sideways, so a drag that is mostly
// horizontal turns the outer page. One that is mostly vertical moves the inner view and leaves the
// pages alone.
TEST_F(ScrollView, InnerOneLeavesWhatItCannotMoveToTheOuterOne) {
    const auto pages = make<UIScrollView>({0, 0, 200, 400});
    pages->setPaging(true);
    pages->setContentSize({600, 400});
    pages->addSubview(view);
    window->addSubview(pages);
    hand.drag({150, 100}, {20, 110});
    hand.wait(1000);
    EXPECT_EQ(pages->contentOffset(), QPointF(200, 0));
    EXPECT_EQ(y(), 0);
    pages->setContentOffset({0, 0});
    hand.drag({100, 300}, {110, 100});
    EXPECT_GT(y(), 100);
    EXPECT_EQ(pages->contentOffset(), QPointF(0, 0));
}

TEST_F(ScrollView, WheelScrollsWhatLiesUnderIt) {
    // Two notches add up to the full 160, and the delegate hears of them as one drag.
    window->wheelTurned({100, 100}, {0, 80}, false);
    window->wheelTurned({100, 100}, {0, 80}, false);
    hand.wait(500);
    EXPECT_EQ(y(), 160);
    EXPECT_THAT(log->calls, ElementsAre("drag", "laid down"));
    for (int i = 0; i < 10; ++i)
        window->wheelTurned({100, 100}, {0, -60}, true);
    EXPECT_LT(y(), -30);
    hand.wait(1000);
    EXPECT_EQ(y(), 0);
}

TEST_F(ScrollView, WheelTurnsPagesUnlessTheyHaveLists) {
    view->setContentSize({600, 400});
    view->setPaging(true);
    const auto turn = [&] {
        window->wheelTurned({100, 100}, {0, 80}, false);
        hand.wait(1000);
        return view->contentOffset().x();
    };
    EXPECT_EQ(turn(), 200);
    // The list lies on the second page, the one in sight now, and has 20 to scroll. From here on
    // the notch belongs to the list, and the page stays even when the list has no way left.
    view->add<UIScrollView>({200, 0, 200, 400})->setContentSize({200, 420});
    EXPECT_EQ(turn(), 200);
    EXPECT_EQ(turn(), 200) << "the list is at its end";
}

// What Qt says of a wheel, a fine wheel and a touchpad, on X11 and on Wayland.
TEST_F(ScrollView, ScrollsAsFarAsOtherProgramsWhateverTurns) {
    const QPointingDevice mouse("mouse", 2, QInputDevice::DeviceType::Mouse,
                                QPointingDevice::PointerType::Generic, QInputDevice::Capability::Scroll, 1,
                                3);
    const QPointingDevice touchpad("touchpad", 3, QInputDevice::DeviceType::TouchPad,
                                   QPointingDevice::PointerType::Finger, QInputDevice::Capability::Scroll, 2,
                                   3);
    // Qt counts a turn towards the user as negative, so both values are negated and a positive
    // argument moves the offset on. An angle of 120 is one notch of a common wheel.
    const auto turn = [&](int angle, int pixels, const QPointingDevice &device) {
        QWheelEvent event({100, 100}, {100, 100}, {0, -pixels}, {0, -angle}, {}, {}, Qt::NoScrollPhase, false,
                          Qt::MouseEventNotSynthesized, &device);
        QCoreApplication::sendEvent(&window->surface(), &event);
    };
    const auto comesTo = [&](const std::function<void()> &gesture) {
        view->setContentOffset({0, 0});
        gesture();
        hand.wait(1000);
        return y();
    };
    EXPECT_EQ(comesTo([&] { turn(120, 0, mouse); }), 80);
    EXPECT_EQ(comesTo([&] { turn(120, 120, mouse); }), 80) << "as some drivers count on X11";
    EXPECT_EQ(comesTo([&] { turn(120, 0, touchpad); }), 80) << "others take a mouse for a touchpad";
    EXPECT_EQ(comesTo([&] {
                  for (int part = 0; part < 8; ++part)
                      turn(15, 15, mouse);
              }),
              80);
    EXPECT_EQ(comesTo([&] {
                  // Replaces the 0 set by comesTo. From 40 a notch back would lead to -40, so the
                  // movement must stop at the top, also while it is still under way.
                  view->setContentOffset({0, 40});
                  turn(-120, -120, mouse);
                  hand.wait(150);
                  EXPECT_GE(y(), 0) << "it pulls nothing past an end";
              }),
              0);
    EXPECT_EQ(comesTo([&] { turn(400, 400, touchpad); }), 200) << "50 units of the pointer's way";
    window->setShorterSide(200);
    // Now 200 units fill 400 pixels. The touchpad's 100 units cover the same 200 pixels as its 200
    // did before, while a notch remains 80 units in any window.
    window->surface().resize(400, 800);
    EXPECT_EQ(comesTo([&] { turn(400, 400, touchpad); }), 100) << "as far on the screen, in a larger window";
    EXPECT_EQ(comesTo([&] { turn(120, 120, mouse); }), 80) << "as many rows";
}

TEST_F(ScrollView, AFineWheelTurnsAPageWithEachNotch) {
    view->setContentSize({200 * 9, 400});
    view->setPaging(true);
    for (const double page : {1, 2, 3}) {
        // Eight parts of 10 make one notch of 80, spread over 1600. The pauses must not lose what
        // has been gathered, nor may a single part turn a page.
        for (int part = 0; part < 8; ++part) {
            window->wheelTurned({100, 100}, {0, 10}, false);
            hand.wait(200);
        }
        hand.wait(500);
        EXPECT_EQ(view->contentOffset().x(), 200 * page);
    }
}

TEST_F(ScrollView, ANotchTurnsThePageThatAFingerHasBrought) {
    window->setShorterSide(375); // in its pixels this page begins at 1799.9999999999998
    view->setContentSize({200 * 12, 400});
    view->setPaging(true);
    view->setContentOffset({1600, 0});
    hand.fling({150, 100}, {90, 100}, 40);
    hand.wait(1000);
    // QPointF compares approximately, so a tiny rounding error passes here. The next notch must
    // bear it too: 1799.99 / 200 rounded down is page 8, and the page after that would be 1800
    // again.
    EXPECT_EQ(view->contentOffset(), QPointF(1800, 0));
    window->wheelTurned({100, 100}, {0, 80}, false);
    hand.wait(1000);
    EXPECT_EQ(view->contentOffset(), QPointF(2000, 0));
}

TEST_F(ScrollView, EachFrameShowsItFurtherOn) {
    for (int row = 0; row < 20; ++row)
        view->add<UILabel>({0, row * 100.0, 200, 100})->setText(QString::number(row));
    for (const int phase : {3, 16, 7}) { // between the steps of the movement and the frames
        // Longer than an animated move takes, so the last one has ended. The three moves lead to
        // 500, 1000 and 1500, short of the end at 1600, and 15 frames of 16 fall within the
        // movement.
        hand.wait(400 + phase);
        view->setContentOffset({0, y() + 500}, true);
        auto last = hand.shown();
        for (int frame = 0; frame < 15; ++frame) {
            hand.wait(16);
            const auto next = hand.shown();
            EXPECT_NE(next, last) << phase << ' ' << frame;
            last = next;
        }
    }
}

class ScrollViewOfRows : public ScrollView, public testing::WithParamInterface<std::pair<int, double>> {
protected:
    struct Drawn : UIView {
        void drawRect(QPainter &painter, const QRectF &) override { painter.fillRect(bounds(), Qt::black); }
    };
    struct Painted : UIView {
        void paintContent(QPainter &painter) override { painter.fillRect(bounds(), Qt::black); }
    };

    // Rows are black in five ways.
    void addRow(int row, const QRectF &place) {
        const auto black = UIImage::draw(
            place.size(), [&](QPainter &painter) { painter.fillRect(QRectF({}, place.size()), Qt::black); });
        // Two neighbours share a way before the next begins: rows 0 and 1 take the first, row 7
        // the fourth (7 / 2 = 3), and row 10 the first again.
        switch (row / 2 % 5) {
        case 0:
            return view->add<UIView>(place)->setBackground(QColor(Qt::black));
        case 1:
            return static_cast<void>(view->add<Drawn>(place));
        case 2:
            return static_cast<void>(view->add<Painted>(place));
        case 3:
            return view->add<UIImageView>(place)->setImage(black);
        default:
            const auto clip = view->add<UIView>(place);
            clip->setClipsToBounds(true);
            // Reaches from -20 to 40 while the row is only 12 high, so it looks like the other
            // rows only if it is clipped at both edges.
            clip->add<UIView>({0, -20, 200, 60})->setBackground(QColor(Qt::black));
        }
    }
};

TEST_P(ScrollViewOfRows, KeepsTheirDistancesWhileItMoves) {
    const auto [shorterSide, rowHeight] = GetParam();
    window->setShorterSide(shorterSide);
    view->setBackground(QColor(Qt::white));
    for (int row = 0; row < 70; ++row)
        addRow(row, {0, row * rowHeight, 200, 12});
    const auto shown = [&] { return hand.picture().copy(100, 0, 1, 300); };
    auto last = shown();
    // Looks for a shift of 0 to 23 whole pixels that turns the last picture into this one. 270 +
    // 23 stays within the 300 copied, and a picture that hasn't moved passes too. Rows rounded one
    // by one would change their distances, and no shift would fit.
    const auto isLastMoved = [&](const QImage &next) {
        for (int pixels = 0; pixels < 24; ++pixels)
            if (next.copy(0, 0, 1, 270) == last.copy(0, pixels, 1, 270))
                return true;
        return false;
    };
    const auto expectWholePixels = [&](const char *what) {
        const auto next = shown();
        EXPECT_TRUE(isLastMoved(next)) << what << " at " << y();
        last = next;
    };
    const auto follow = [&](const char *what) {
        for (int frame = 0; frame < 120; ++frame) {
            hand.wait(16);
            expectWholePixels(what);
        }
    };
    hand.press({100, 250});
    // Steps of 1.7 keep bringing the offset between two pixels.
    for (double finger = 250; finger > 150; finger -= 1.7) {
        hand.moveTo({100, finger}, 16);
        expectWholePixels("under a finger");
    }
    hand.lift();
    follow("gliding");
    window->wheelTurned({100, 100}, {0, 40}, false);
    follow("turned by a wheel");
    for (int part = 0; part < 8; ++part) {
        window->wheelTurned({100, 100}, {0, 3.3}, true);
        expectWholePixels("on a touchpad");
    }
}

// On a surface 200 pixels wide, rows begin 28.3 * 200 / 230, or about 24.6, pixels apart.
INSTANTIATE_TEST_SUITE_P(BetweenPixels, ScrollViewOfRows, testing::Values(std::pair(230, 28.3)));
// Here rows are 26 * 200 / 256 = 20.3125 pixels apart, so row 8 begins at exactly 162.5, where
// rounding may go either way.
INSTANTIATE_TEST_SUITE_P(HalfwayBetweenPixels, ScrollViewOfRows, testing::Values(std::pair(256, 26.0)));
