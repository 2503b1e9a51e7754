/*
 * Plays several fingers at once on a list and a button, including touches that are lost, held back
 * or never ended. The effects are counted: played collects the rows picked, menus the long presses
 * begun and presses the button's clicks. Fingers are placed in window coordinates, which don't
 * follow the list when it scrolls.
 */
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/controls/UITextField.h"
#include "platform/ui/scrolling/UITableView.h"
#include "support/Hand.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct Songs : UITableViewDelegate {
    QList<int> played;
    int numberOfRows(UITableView &, int) override { return 100; }
    CellPtr cellForRow(UITableView &table, IndexPath) override { return table.dequeue<UITableViewCell>(); }
    void didSelect(UITableView &, IndexPath path) override { played.append(path.row); }
};

// A list of songs with a menu for each, beside a button.
class Fingers : public testing::Test {
protected:
    static constexpr int Thumb = 1;

    Fingers() {
        list->setRowHeight(50);
        list->setDelegate(songs);
        // Adds 1 when the press begins and 0 in any other state, so a long press counts once
        // however often the handler runs.
        list->addGestureRecognizer(make<UIGestureRecognizer>(
            UIGestureRecognizer::LongPress, window,
            [this](UIGestureRecognizer &press) { menus += press.state() == GestureState::Began; }));
        button->addTarget(window, [this](UIControl &) { ++presses; });
        window->makeKeyAndVisible();
        hand.wait(50);
    }
    // Middle of a row in a list that isn't scrolled: row 2 spans 100 to 150, so y = 125.
    static QPointF row(int number) { return {150, number * 50. + 25}; }

    std::shared_ptr<UIWindow> window = make<UIWindow>({0, 0, 400, 600});
    std::shared_ptr<UITableView> list = window->add<UITableView>({0, 0, 300, 600});
    std::shared_ptr<UIButton> button = window->add<UIButton>({300, 0, 100, 100});
    std::shared_ptr<Songs> songs = std::make_shared<Songs>();
    int menus = 0;
    int presses = 0;
    Hand hand{*window};
};

TEST_F(Fingers, TouchNothingWhenTheDesktopTakesThemForItself) {
    hand.press(row(2));
    hand.press(row(4), Thumb);
    hand.wait(30);
    hand.loseFingers();
    hand.wait(1000);
    EXPECT_THAT(songs->played, IsEmpty());
    EXPECT_EQ(menus, 0);
    hand.tap(row(3));
    EXPECT_THAT(songs->played, ElementsAre(3));
}

TEST_F(Fingers, AreFollowedEachForItself) {
    hand.press({350, 50}, Thumb);
    hand.tap(row(2));
    hand.lift(Thumb);
    EXPECT_THAT(songs->played, ElementsAre(2));
    EXPECT_EQ(presses, 1);

    // One that lands during a short tap makes no long one of it.
    hand.press(row(3));
    hand.press({350, 50}, Thumb);
    hand.lift();
    // The thumb stays on the button past the time of a long press; that time must not be credited
    // to the finger that has left the list.
    hand.wait(1000);
    hand.lift(Thumb);
    EXPECT_THAT(songs->played, ElementsAre(2, 3));
    EXPECT_EQ(menus, 0);
}

TEST_F(Fingers, EndTheirTouchWhenWhatTheyLieOnIsReplaced) {
    const auto cell = list->cellAt({0, 2});
    const auto mark = cell->add<UIView>(cell->bounds());
    hand.press(row(2));
    EXPECT_TRUE(cell->highlighted());
    // mark covers the cell and so takes the touch. Its removal ends that touch, and the later lift
    // no longer plays the row.
    mark->removeFromSuperview();
    EXPECT_FALSE(cell->highlighted());
    hand.lift();
    EXPECT_THAT(songs->played, IsEmpty());
}

// The desktop may hold its news back until another one moves.
TEST_F(Fingers, MayEndLongBeforeTheWindowHearsOfIt) {
    hand.press({350, 50}, Thumb);
    hand.press(row(2));
    hand.wait(1000);
    // The finger was down long, but nothing came in meanwhile to show that it still was, so this
    // counts as a tap.
    hand.lift();
    EXPECT_THAT(songs->played, ElementsAre(2));
    EXPECT_EQ(menus, 0);

    hand.press(row(3));
    hand.wait(1000);
    // The thumb's move shows that the other finger is still down, and the overdue long press
    // begins.
    hand.moveTo({351, 50}, 8, Thumb);
    EXPECT_EQ(menus, 1);
}

TEST_F(Fingers, WhoseEndWasNeverToldLandAnewOnAFieldAndBesideIt) {
    const auto field = window->add<UITextField>({300, 200, 100, 40});
    field->becomeFirstResponder();
    hand.wait(50);
    hand.press({350, 500}, Thumb);
    hand.press({350, 50});
    // The same finger is pressed again without a lift. Its touch on the button ends without a
    // click, and the one click counted below comes from the last press.
    hand.press({350, 220});
    EXPECT_FALSE(button->highlighted());
    hand.press({350, 50});
    hand.lift();
    EXPECT_FALSE(button->highlighted());
    EXPECT_EQ(presses, 1);
}

TEST_F(Fingers, ThatHoldTheTabletLeaveTheListToOthers) {
    const auto scrolls = [&] {
        const double before = list->contentOffset().y();
        hand.drag(row(8), row(4));
        return list->contentOffset().y() - before;
    };
    for (const int slip : {0, 15}) { // with the second it has begun to drag the list
        list->setContentOffset({});
        hand.press(row(10), Thumb);
        hand.moveTo(row(10) - QPointF(0, slip), 80, Thumb);
        hand.wait(400);
        // The other finger travels from row 8 to row 4, 200 up; 150 allows for the stretch before
        // the drag takes hold.
        EXPECT_GT(scrolls(), 150) << slip;
        hand.lift(Thumb);
        EXPECT_THAT(songs->played, IsEmpty()) << "what lies under the thumb was moved away";
    }
}

TEST_F(Fingers, BrushNothingInAListThatIsDragged) {
    hand.press(row(8));
    hand.moveTo(row(4), 100);
    // While one finger drags, the thumb's tap picks no row, and the drag goes on: 100 further must
    // scroll more than 50.
    hand.tap(row(2), Thumb);
    EXPECT_THAT(songs->played, IsEmpty());
    const double before = list->contentOffset().y();
    hand.moveTo(row(2), 100);
    EXPECT_GT(list->contentOffset().y(), before + 50);
}

} // namespace
