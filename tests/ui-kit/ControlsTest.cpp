/*
 * Touches sliders, a knob, labels and buttons with a simulated hand and checks them by their
 * values, by what they report and by the colour of single pixels. Plain colours stand in for the
 * pictures, so one pixel tells which part of a control lies there. Reports are gathered in lists,
 * which shows both what was told and how often. Sliders report a little later than the touch, so
 * their tests call hand.wait(0) before they look.
 */
#include "platform/audio/AudioSession.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/views/ShimmerView.h"
#include "ui-kit/WidgetBench.h"
#include "ui-kit/cells/BubbleLabel.h"
#include "ui-kit/controls/ColorLabel.h"
#include "ui-kit/controls/DisableHighlightedAndSelectedButton.h"
#include "ui-kit/controls/IrregularButton.h"
#include "ui-kit/controls/RaCircleProgressView.h"
#include "ui-kit/controls/RaSlider.h"
#include "ui-kit/controls/SettingButton.h"
#include "ui-kit/controls/SwipeView.h"
#include "ui-kit/controls/TVAutoScrollLabel.h"
#include "ui-kit/controls/TVCircularProgressView.h"
#include "ui-kit/controls/TVJellyButton.h"
#include "ui-kit/controls/TVKnobView.h"
#include "ui-kit/controls/VolumeView.h"

#include <QtMath>

namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::IsEmpty;

class Controls : public WidgetBench {
protected:
    // Blue is the part that has been played and red the thumb. Values told during a drag go to one
    // list and those at its end to the other.
    std::shared_ptr<RaSlider> addSlider(UIView &parent, const QRectF &frame, RaSlider::Style style) {
        const auto slider = parent.add<RaSlider>(frame);
        slider->setSliderStyle(style);
        slider->setProgress1Image(plain(Qt::blue));
        slider->setThumbImage(plain(Qt::red));
        slider->addTarget(
            alive, [this](double value) { ongoing << value; }, [this](double value) { finished << value; });
        return slider;
    }
    // Along a circle about (160, 200), in degrees clockwise from the top.
    void circle(int from, int to) {
        // The y axis points down, hence the minus: 0 gives (160, 140), 90 gives (220, 200) and -90
        // gives (100, 200).
        const auto at = [](int degrees) {
            return QPointF(160, 200) +
                   60 * QPointF(qSin(qDegreesToRadians(degrees)), -qCos(qDegreesToRadians(degrees)));
        };
        hand.press(at(from));
        // Moves by 3 degrees, so the two angles must differ by a multiple of 3 or the loop never
        // meets its end. The finger stays down afterwards, and the caller decides how the touch
        // ends.
        while (from != to)
            hand.moveTo(at(from += to > from ? 3 : -3), 8);
    }

    QList<double> ongoing, finished;
};

TEST_F(Controls, TheThumbFollowsTheFingerAndNotThePlayerMeanwhile) {
    const auto slider = addSlider(*page, {50, 100, 220, 4}, RaSlider::Style::Horizontal);
    slider->setProgress1Value(0.25);
    QString touches;
    slider->setTouchTarget(
        alive, [&] { touches += "began "; }, [&] { touches += "moved "; }, [&] { touches += "ended "; });
    // Counts as a touch that ended but moves nothing: it is the "ended" at the front of the text,
    // and no value comes of it.
    hand.drag({250, 102}, {200, 102}); // beside the thumb
    hand.press({110, 94});             // on what hangs over the track
    hand.moveTo({210, 150});
    // What the player reports must not pull the thumb from under the finger.
    slider->setProgress1Value(0);
    EXPECT_EQ(colorAt({210, 95}), Qt::red);
    EXPECT_EQ(colorAt({195, 102}), Qt::blue);
    hand.lift();
    EXPECT_TRUE(touches.startsWith("ended began moved ") && touches.endsWith("moved ended "))
        << qPrintable(touches);
    EXPECT_THAT(finished, IsEmpty());
    hand.wait(0);
    // The thumb's middle travels 200 points, from 60 to 260, so 0.25 lies at x = 110. Moving 100
    // points to the right adds 0.5. The value is told on the next turn of the event loop, which is
    // why the list was still empty right after lifting.
    EXPECT_THAT(finished, ElementsAre(DoubleNear(0.75, 1e-9)));
    EXPECT_THAT(ongoing, IsEmpty());

    hand.press({210, 102});
    hand.moveTo({100, 102});
    // A touch taken away is not a choice: no second value is told, but the slider must stop
    // believing that it is being moved.
    hand.loseFingers();
    hand.wait(0);
    EXPECT_EQ(finished.size(), 1);
    EXPECT_FALSE(slider->isMovingPosition());
}

TEST_F(Controls, AnUprightSliderInAListSlidesToItsTopAndTheListStays) {
    const auto list = page->add<UIScrollView>(page->bounds());
    list->setContentSize({320, 2000});
    addSlider(*list, {100, 100, 10, 120}, RaSlider::Style::Vertical)->setContinuous(true);
    // Runs from inside the slider to well above its top at y = 100, so the value has to stop at 1.
    // The list is long enough to scroll and must not take the gesture over.
    hand.fling({105, 210}, {105, 30});
    hand.wait(0);
    EXPECT_TRUE(ongoing.size() > 3 && std::ranges::is_sorted(ongoing));
    EXPECT_THAT(finished, ElementsAre(1));
    EXPECT_EQ(list->contentOffset(), QPointF());
}

TEST_F(Controls, TheVolumeViewFollowsAndSetsTheMachinesVolume) {
    auto &session = AudioSession::sharedInstance();
    // A control that does nothing keeps the test from changing the volume of the machine it runs
    // on.
    session.setVolumeControl([](float) {});
    page->add<VolumeView>({0, 100, 228, 28});
    session.reportVolume(0.5f);
    hand.wait(50);
    // 50 points to the left out of a travel of 200, which is 228 less the 28 of the thumb, take
    // 0.5 down to 0.25.
    hand.drag({114, 114}, {64, 114});
    hand.wait(0);
    EXPECT_NEAR(session.outputVolume(), 0.25, 1e-6);
}

TEST_F(Controls, TheKnobTurnsWithTheFingerAndDoesNotWindUp) {
    const auto knob = page->add<TVKnobView>({80, 120, 160, 160});
    // The range goes clockwise from 168 past 360 to 12, which is 204 degrees. The finger's turn
    // from -90 to 12 makes 102, half of that, and so the value 50.
    knob->setRotationBeganAngle(168);
    knob->setRotationEndAngle(12);
    knob->setContinuous(false);
    knob->setMaximumValue(100);
    knob->addTarget(
        alive, [&](UIControl &) { finished << knob->value(); }, ControlEvent::ValueChanged);
    // The centre has no angle to turn by, and a tap there must not report a value.
    hand.tap({160, 200});
    circle(-90, 12);
    hand.lift();
    EXPECT_THAT(finished, ElementsAre(DoubleNear(50, 1e-6)));
    EXPECT_NEAR(knob->backgroundImageView().value(), 0.5, 1e-6);
    EXPECT_NE(colorAt({150, 130.5}), Qt::white); // the arc has come up the left side to the top
    EXPECT_EQ(colorAt({170, 130.5}), Qt::white);

    // 240 degrees from the middle would go far past the end, so the value stops at 100. Turning
    // back by 51, a quarter of the range, must count from there and give 75; an excess that was
    // kept would have to be undone first.
    circle(-90, 150);
    circle(150, 99);
    hand.lift();
    EXPECT_NEAR(knob->value(), 75, 1e-6);
    EXPECT_EQ(finished.size(), 2); // the turn that was cancelled told nothing
}

TEST_F(Controls, TheLineShowsWhatIsPlayedOverWhatIsBuffered) {
    const auto line = page->add<RaCircleProgressView>({0, 100, 100, 4});
    line->setProgressTintColor(Qt::gray);
    line->setProgress2TintColor(Qt::red);
    line->setProgress(0.8);
    line->setProgress2(0.3);
    // The red part reaches x = 30 and lies over the grey, which reaches 80.
    EXPECT_EQ(colorAt({20, 102}), Qt::red);
    EXPECT_EQ(colorAt({60, 102}), Qt::gray);
    line->setIgnoreProgress(true);
    // NAN, as a division of zero by zero gives it, must draw nothing rather than a full line.
    line->setProgress2(NAN);
    EXPECT_EQ(colorAt({20, 102}), Qt::white);
}

TEST_F(Controls, ALongTextRestsRunsRoundAndStopsForANewOne) {
    const QString text = "A text that is much too long for its label";
    // Just as wide as the text, the narrowest label that has no need to scroll.
    const double width = textSize(text, systemFont(17)).width();
    const auto label = page->add<TVAutoScrollLabel>({10, 100, width, 24});
    label->setText(text);
    // Gives the label up to a minute to start and returns as soon as it runs, so a false means a
    // whole minute at rest.
    const auto everMoves = [&] {
        for (int second = 0; second < 60 && !label->scrolling(); ++second)
            hand.wait(1000);
        return label->scrolling();
    };
    EXPECT_FALSE(everMoves());

    label->setFrame({10, 100, 100, 24});
    const auto strip = [&] { return label->snapshot().pixels(); };
    const auto atRest = strip();
    ASSERT_TRUE(everMoves());
    hand.wait(2000);
    // The same text again must not start the round anew, unlike a different one.
    label->setText(text);
    EXPECT_TRUE(label->scrolling());
    EXPECT_NE(strip(), atRest);
    while (label->scrolling())
        hand.wait(100);
    // After a round the text stands exactly where it began, pixel for pixel.
    EXPECT_EQ(strip(), atRest);

    label->setText("Short"); // during the pause before the next round
    EXPECT_FALSE(everMoves());
    label->setText(text);
    ASSERT_TRUE(everMoves());
    label->setScrollEnabled(false);
    EXPECT_FALSE(everMoves());
}

TEST_F(Controls, ABubbleGrowsToTheLeftAndShrinksAgain) {
    const auto bubble = page->add<BubbleLabel>({100, 100, 20, 20});
    bubble->setContentWithInteger(-1234);
    EXPECT_TRUE(hand.sees("-1234"));
    EXPECT_LT(bubble->frame().left(), 90);
    // The right edge stays at 120 while the bubble widens to the left, and a single digit brings
    // back the first frame.
    EXPECT_EQ(bubble->frame().right(), 120);
    bubble->setContentWithInteger(7);
    EXPECT_EQ(bubble->frame(), QRectF(100, 100, 20, 20));
}

TEST_F(Controls, ASettingButtonNeverShowsWhatItsTargetHasNotHeard) {
    const auto button = page->add<SettingButton>({100, 100, 60, 30});
    QList<bool> heard;
    button->addTarget(alive, [&](UIControl &) { heard << button->on(); });
    hand.tap(*button);
    // The finger is lifted far below the button, so nothing may be switched or told.
    hand.drag({130, 115}, {130, 300});
    // From now on a tap is still reported but leaves the button on, hence the second true.
    button->setKeepStatus(true);
    hand.tap(*button);
    EXPECT_THAT(heard, ElementsAre(true, true));
}

TEST_F(Controls, AJellyButtonSpringsBackHoweverItsTouchEnds) {
    const auto button = page->add<TVJellyButton>({100, 100, 100, 100});
    button->setBackground(Qt::red);
    hand.press({150, 150});
    hand.wait(500);
    // Pressed, the button is smaller, so the page shows just inside its left edge. Losing the
    // touch must bring it back as lifting would.
    EXPECT_EQ(colorAt({102, 150}), Qt::white);
    hand.loseFingers();
    hand.wait(200);
    EXPECT_EQ(colorAt({102, 150}), Qt::red);
}

TEST_F(Controls, ASelfLitButtonGlowsAfterASingleTapOnly) {
    const auto button = page->add<DisableHighlightedAndSelectedButton>({100, 100, 60, 60});
    button->setSelected(true);
    EXPECT_FALSE(button->selected());
    hand.tap(*button);
    hand.wait(240);
    EXPECT_TRUE(button->highlighted());
    hand.wait(20);
    // The finger is still down when this is checked, 260 ms after the tap: no glow may be seen,
    // neither left from the tap nor made by the press.
    hand.press({130, 130});
    EXPECT_FALSE(button->highlighted());
}

TEST_F(Controls, AnIrregularButtonLetsTouchesThroughWhereItIsClear) {
    const auto button = page->add<IrregularButton>({0, 100, 80, 20});
    EXPECT_EQ(window->hitTest({60, 110}), button.get());
    const auto half = UIImage::draw(
        {40, 20}, [](QPainter &painter) { painter.fillRect(0, 0, 20, 20, Qt::red); }, 2);
    // Whether the picture is stretched over the 80 points or stands in the middle at its own 40,
    // red ends at x = 40. Each setter is cleared after its turn, so the background can't catch
    // touches while the image is tried.
    for (const auto set : {&UIButton::setBackgroundImage, &UIButton::setImage}) {
        ((*button).*set)(half, {});
        EXPECT_EQ(window->hitTest({35, 110}), button.get());
        EXPECT_EQ(window->hitTest({45, 110}), page.get());
        ((*button).*set)({}, {});
    }
}

TEST_F(Controls, ASwipeCountsFromTwelvePoints) {
    struct Listener : SwipeViewDelegate {
        void swipeTo(SwipeView &, SwipeDirection direction) override { heard << direction; }
        QList<SwipeDirection> heard;
    };
    const auto listener = std::make_shared<Listener>();
    page->add<SwipeView>(page->bounds())->setDelegate(listener);
    // The way down is 100 points each time and must not matter; sideways 11 is too little and 12
    // enough. A move to the right counts as coming from the left.
    for (const int way : {11, 12, -11, -12})
        hand.drag({100, 100}, {100.0 + way, 200});
    EXPECT_THAT(listener->heard, ElementsAre(SwipeDirection::FromLeft, SwipeDirection::FromRight));
}

TEST_F(Controls, ColouredRunsFollowEachOtherAndEndWithTheLabel) {
    const auto label = page->add<ColorLabel>({0, 100, 100, 24});
    const double block = textSize("██", label->font()).width();
    label->addText("██", Qt::red);
    label->addText("██████████", Qt::blue);
    label->addText("██", Qt::green);
    EXPECT_EQ(colorAt({block / 4, 110}), Qt::red);
    EXPECT_EQ(colorAt({block * 1.25, 110}), Qt::blue);
    // Just past the label's right edge at 100: the long blue run must be cut off there.
    EXPECT_EQ(colorAt({104, 110}), Qt::white);
}

TEST_F(Controls, TheShimmerMovesOnlyWhileItIsOn) {
    const auto shimmer = page->add<ShimmerView>({0, 100, 230, 20});
    shimmer->setContent(make<UIImageView>({}, plain(Qt::black)));
    shimmer->setShimmering(true);
    hand.wait(1000);
    // The content is black on a white page, so a higher red value means a fainter spot: the band
    // has reached the middle while the edge is still pale. Switched off, the edge has to become
    // fully black again.
    EXPECT_LT(colorAt({115, 110}).red(), colorAt({5, 110}).red() - 50);
    shimmer->setShimmering(false);
    hand.wait(500);
    EXPECT_EQ(colorAt({5, 110}), Qt::black);
}

} // namespace
