/*
 * Puts single controls into a 320 by 480 window, works them with Hand and checks their state and,
 * for some, the ValueChanged events. Changes made by code must stay silent, so the counters show
 * what the hand alone has done.
 */
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/controls/UIDatePicker.h"
#include "platform/ui/controls/UIPageControl.h"
#include "platform/ui/controls/UISwitch.h"
#include "platform/ui/views/UIActivityIndicatorView.h"
#include "support/Hand.h"

#include <QTimeZone>
#include <gtest/gtest.h>

namespace {

class Controls : public testing::Test {
protected:
    void show(const ViewPtr &view) {
        window->addSubview(view);
        window->makeKeyAndVisible();
    }
    std::shared_ptr<UIWindow> window = make<UIWindow>({0, 0, 320, 480});
    Hand hand{*window};
};

} // namespace

TEST_F(Controls, EachStateOfAButtonFallsBackToTheNormalOne) {
    const auto button = make<UIButton>({0, 40, 100, 40});
    button->setTitle("play");
    button->setTitle("pause", ControlState::Selected);
    show(button);
    EXPECT_EQ(button->titleLabel().text(), "play");
    button->setSelected(true);
    // Selected and pressed together have no title of their own; the selected one still shows.
    hand.press({50, 60});
    EXPECT_EQ(button->titleLabel().text(), "pause");
    hand.lift();
    button->setSelected(false);
    button->setEnabled(false);
    EXPECT_EQ(button->titleLabel().text(), "play");
}

TEST_F(Controls, ASwitchReportsEveryChangeByHandAndNoneByCode) {
    const auto control = make<UISwitch>({20, 40, 300, 100});
    int changes = 0;
    control->addTarget(
        weak(window.get()), [&](UIControl &) { ++changes; }, ControlEvent::ValueChanged);
    show(control);
    EXPECT_EQ(control->frame(), QRectF(20, 40, 51, 31));
    control->setOn(true);
    EXPECT_EQ(changes, 0);
    hand.wait(300);
    hand.tap({45, 55});
    EXPECT_FALSE(control->on());
    EXPECT_EQ(changes, 1);
    hand.drag({30, 55}, {68, 55});
    EXPECT_TRUE(control->on());
    EXPECT_EQ(changes, 2);
}

TEST_F(Controls, ASpinnerThatTurnsRepaintsOnlyItself) {
    const auto spinner = make<UIActivityIndicatorView>({100, 100, 0, 0}, UIActivityIndicatorView::LargeWhite);
    show(spinner);
    EXPECT_TRUE(spinner->hidden());
    spinner->startAnimating();
    const auto first = hand.picture();
    hand.wait(250);
    const auto second = hand.picture();
    EXPECT_NE(first, second);
    // The spinner begins at x = 100, so the 99 columns at the left edge must not change between
    // the pictures.
    EXPECT_EQ(first.copy(0, 0, 99, 480), second.copy(0, 0, 99, 480));
    spinner->stopAnimating();
    EXPECT_FALSE(spinner->isAnimating());
}

TEST_F(Controls, APageControlStepsOnePageATap) {
    const auto pages = make<UIPageControl>({0, 40, 200, 30});
    pages->setPageCount(3);
    int changes = 0;
    pages->addTarget(
        weak(window.get()), [&](UIControl &) { ++changes; }, ControlEvent::ValueChanged);
    show(pages);
    // Page 0 goes to 1 and 2, the third tap finds no further page, and the tap left of the middle
    // goes back to 1: three changes from four taps.
    for (const double x : {150, 150, 150, 20})
        hand.tap({x, 55});
    EXPECT_EQ(pages->currentPage(), 1);
    EXPECT_EQ(changes, 3);
}

TEST_F(Controls, ADatePickerTurnsBackWhatCannotBeChosen) {
    const auto day = [](int year, int month, int date) {
        return QDateTime(QDate(year, month, date), QTime(0, 0), QTimeZone::utc());
    };
    const auto picker = make<UIDatePicker>({0, 40, 300, 200});
    int changes = 0;
    picker->addTarget(
        weak(window.get()), [&](UIControl &) { ++changes; }, ControlEvent::ValueChanged);
    show(picker);
    picker->setRange({}, day(2015, 6, 10));
    picker->setDate(day(2015, 1, 31));
    hand.wait(20);
    hand.drag({150, 140}, {150, 90}); // a month further
    hand.wait(1000);
    // 31 January moved on by a month would be 31 February, so the day falls back to 28. The
    // correction doesn't count as a second change.
    EXPECT_EQ(picker->date(), day(2015, 2, 28));
    EXPECT_EQ(changes, 1);
    // Spins the months past June; the picker comes back to the end of its range, day included.
    hand.fling({150, 200}, {150, 60}, 60);
    hand.wait(3000);
    EXPECT_EQ(picker->date(), day(2015, 6, 10));

    const auto timer = make<UIDatePicker>({0, 250, 300, 200}, UIDatePicker::CountDown);
    show(timer);
    timer->setCountDown(5);
    // Less than a minute is raised to 60 seconds.
    EXPECT_EQ(timer->countDown(), 60);
    timer->setCountDown(90 * 60);
    EXPECT_EQ(timer->countDown(), 90 * 60);
    // The chosen row lies at the picker's middle, y = 250 + 200 / 2 = 350, and rows are 36 high,
    // so this picks two minutes more: 90 becomes 92.
    hand.tap(QPointF(220, 350 + 2 * 36)); // two rows under the chosen one
    EXPECT_EQ(timer->countDown(), 92 * 60);
}
