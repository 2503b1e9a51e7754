/*
 * Plays touches into a window under a hand-turned clock and checks who ends up with each touch:
 * the view beneath it, a control, or a gesture recognizer on that view or one above it. The inner
 * view and the recognizers write to one shared log, so the order of its entries is what most tests
 * compare. A shared delegate decides whether a recognizer may begin and whether two may run
 * together. Time moves on just when a test advances the clock, so speeds and delays come out the
 * same at each run.
 */
#include "platform/core/ManualClock.h"
#include "platform/ui/controls/UIControl.h"
#include "platform/ui/window/UIWindow.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class TouchedView : public UIView {
public:
    explicit TouchedView(QStringList &log) : log_(log) {}
    void touchesBegan(const UITouch &) override { log_ << "view began"; }
    void touchesEnded(const UITouch &) override { log_ << "view ended"; }
    void touchesCancelled(const UITouch &) override { log_ << "view cancelled"; }

private:
    QStringList &log_;
};

struct Rules : UIGestureRecognizerDelegate {
    bool begins = true;
    bool together = false;
    bool shouldBegin(UIGestureRecognizer &) override { return begins; }
    bool shouldRecognizeSimultaneously(UIGestureRecognizer &, UIGestureRecognizer &) override {
        return together;
    }
};

class Gestures : public testing::Test {
protected:
    Gestures() {
        outer->addSubview(inner);
        window->addSubview(outer);
        window->makeKeyAndVisible();
    }

    // The state's number is the index into the words, so these must stand in the order of the
    // enum's values. Changed is left out of the log, or the ten moves of a drag would fill it.
    GesturePtr add(UIView &view, UIGestureRecognizer::Kind kind, const QString &name) {
        static const char *const states[] = {"possible", "began", "changed", "ended", "cancelled", "failed"};
        const auto gesture = std::make_shared<UIGestureRecognizer>(
            kind, weak(window.get()), [this, name](UIGestureRecognizer &one) {
                if (one.state() != GestureState::Changed)
                    log << name + " " + states[static_cast<int>(one.state())];
            });
        gesture->setDelegate(rules);
        view.addGestureRecognizer(gesture);
        return gesture;
    }
    void tap() {
        window->touches().began({50, 50});
        window->touches().ended({50, 50});
    }
    // Ten moves of 5 points, 10 ms apart, go from x 50 to x 100: 50 points in 100 ms. The finger
    // stays down afterwards, so a test can look at the pan under way and then call lift().
    void drag() {
        window->touches().began({50, 50});
        for (int x = 55; x <= 100; x += 5) {
            clock.advance(Milliseconds(10));
            window->touches().moved({double(x), 50});
        }
    }
    void lift() { window->touches().ended({100, 50}); }

    ManualClock clock;
    QStringList log;
    std::shared_ptr<Rules> rules = std::make_shared<Rules>();
    std::shared_ptr<UIWindow> window = make<UIWindow>({0, 0, 200, 200});
    std::shared_ptr<UIView> outer = make<UIView>({0, 0, 200, 200});
    // Keeps a reference to the log, which is therefore declared above it. Its frame spans 20 to
    // 120 both ways, so the touch at 50, 50 and the whole drag lie on it.
    std::shared_ptr<TouchedView> inner = make<TouchedView>({20, 20, 100, 100}, log);
};

} // namespace

TEST_F(Gestures, TapTakesTheTouchFromTheView) {
    add(*outer, UIGestureRecognizer::Tap, "tap");
    tap();
    EXPECT_THAT(log, ElementsAre("view began", "view cancelled", "tap ended"));
}

// The outer pan is added first, so it is depth and not the order of adding that decides. Once the
// delegate allows both, the inner one still reports before the outer one.
TEST_F(Gestures, DeepestPanWinsUnlessBothMay) {
    add(*outer, UIGestureRecognizer::Pan, "outer");
    add(*inner, UIGestureRecognizer::Pan, "inner");
    drag();
    lift();
    EXPECT_THAT(log, ElementsAre("view began", "view cancelled", "inner began", "inner ended"));

    log.clear();
    rules->together = true;
    drag();
    lift();
    EXPECT_THAT(log, ElementsAre("view began", "view cancelled", "inner began", "outer began", "inner ended",
                                 "outer ended"));
}

TEST_F(Gestures, PanKnowsWayAndSpeed) {
    const auto pan = add(*outer, UIGestureRecognizer::Pan, "pan");
    drag();
    EXPECT_EQ(pan->translationIn(*outer), QPointF(50, 0));
    EXPECT_NEAR(pan->velocityIn(*outer).x(), 500, 1);
    // Sets what has been covered so far to 5, so the next 10 points from x 100 to x 110 make 15
    // and not 60.
    pan->setTranslation({5, 0}, *outer);
    window->touches().moved({110, 50});
    EXPECT_EQ(pan->translationIn(*outer), QPointF(15, 0));
    // The finger is still down here, so switching the recognizer off has to end the running pan as
    // cancelled.
    pan->setEnabled(false);
    EXPECT_EQ(log.last(), "pan cancelled");
}

TEST_F(Gestures, OneThatMayNotBeginLeavesTheTouchToTheView) {
    rules->begins = false;
    add(*outer, UIGestureRecognizer::Pan, "pan");
    drag();
    lift();
    EXPECT_THAT(log, ElementsAre("view began", "view ended"));
}

TEST_F(Gestures, SingleTapWaitsForTheDoubleTap) {
    const auto twice = add(*inner, UIGestureRecognizer::Tap, "double");
    const auto once = add(*inner, UIGestureRecognizer::Tap, "single");
    twice->setTapsRequired(2);
    // The single tap is held back until the double one has failed for lack of a second tap, which
    // has happened 400 ms later.
    once->requireToFail(*twice);
    tap();
    EXPECT_FALSE(log.contains("single ended"));
    clock.advance(Milliseconds(400));
    EXPECT_TRUE(log.contains("single ended"));

    // Puts a second between the rounds, so the tap before doesn't count as the first half of the
    // next pair.
    clock.advance(Milliseconds(1000));
    log.clear();
    tap();
    clock.advance(Milliseconds(100));
    tap();
    clock.advance(Milliseconds(1000));
    EXPECT_TRUE(log.contains("double ended"));
    EXPECT_FALSE(log.contains("single ended"));
}

TEST_F(Gestures, LongPressNeedsARestingFinger) {
    add(*inner, UIGestureRecognizer::LongPress, "press");
    window->touches().began({50, 50});
    // 499 ms and then 1 ms make 500, the moment at which the press begins. Lifting right after
    // that ends it.
    clock.advance(Milliseconds(499));
    EXPECT_THAT(log, ElementsAre("view began"));
    clock.advance(Milliseconds(1));
    window->touches().ended({50, 50});
    EXPECT_THAT(log, ElementsAre("view began", "view cancelled", "press began", "press ended"));

    log.clear();
    // The finger has moved 50 points before it rests, so even a further second doesn't make a
    // press of it and the view keeps its touch.
    drag();
    clock.advance(Milliseconds(1000));
    lift();
    EXPECT_THAT(log, ElementsAre("view began", "view ended"));
}

TEST_F(Gestures, ControlKeepsItsTapButNotThePan) {
    add(*outer, UIGestureRecognizer::Tap, "tap");
    add(*outer, UIGestureRecognizer::Pan, "pan");
    const auto control = make<UIControl>({20, 20, 100, 100});
    control->addTarget(weak(window.get()), [&](UIControl &) { log << "pressed"; });
    // Lies over the inner view with the same frame, so the inner view logs nothing here. The
    // control keeps a tap from the outer recognizer but loses a drag to the pan, hence no second
    // "pressed".
    outer->addSubview(control);
    tap();
    EXPECT_THAT(log, ElementsAre("pressed"));
    drag();
    lift();
    EXPECT_THAT(log, ElementsAre("pressed", "pan began", "pan ended"));
    // A disabled control still doesn't let the tap through to the outer recognizer: the three
    // entries stay as they were.
    control->setEnabled(false);
    tap();
    EXPECT_EQ(log.size(), 3);
}

TEST_F(Gestures, WhatSlidesAwayTakesNoTouch) {
    // A center at x 300 with a width of 200 means a final frame from 200 to 400, outside the
    // window. Neither a touch where the view is heading nor one at its old place during the slide
    // may reach the inner view.
    UIView::animate(0.3, [&] { outer->setCenter({300, 100}); });
    window->touches().began({250, 50});
    clock.advance(Milliseconds(100));
    tap();
    EXPECT_THAT(log, IsEmpty());
}
