/*
 * Checks a table of 44 high rows: how it reuses cells, chooses rows, and keeps its place when rows
 * come, go or move. The delegate answers from plain fields that a test changes; the table learns
 * of a change only when the test then calls reloadData or insertRows. A cell's text names the row
 * for which it was filled, which shows whether it has been filled anew or merely moved. Where rows
 * shift, followRows comes after reloadData and is given a function that says whether an old row is
 * the same as a new one.
 */
#include "platform/ui/controls/UITextField.h"
#include "platform/ui/scrolling/UITableView.h"
#include "support/Hand.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct Rows : UITableViewDelegate {
    std::vector<int> counts{100};
    int made = 0;
    std::vector<IndexPath> selected;
    bool selectable = true;
    QStringList titles;

    int numberOfSections(UITableView &) override { return static_cast<int>(counts.size()); }
    int numberOfRows(UITableView &, int section) override {
        return counts[static_cast<std::size_t>(section)];
    }
    CellPtr cellForRow(UITableView &table, IndexPath path) override {
        auto cell = table.dequeue("row");
        if (!cell) {
            // Counts only the cells that had to be built because dequeue had none to give.
            ++made;
            cell = make<UITableViewCell>({}, UITableViewCell::Subtitle, "row");
        }
        // Written for a reused cell too, which would otherwise still show its former row.
        cell->textLabel().setText(QString("%1.%2").arg(path.section).arg(path.row));
        return cell;
    }
    QString titleForHeader(UITableView &, int section) override {
        // A single section has no header, so there row n begins at exactly n * 44.
        return counts.size() > 1 ? QString("Section %1").arg(section) : QString();
    }
    QStringList indexTitles(UITableView &) override { return titles; }
    bool shouldSelect(UITableView &, IndexPath) override { return selectable; }
    void didSelect(UITableView &, IndexPath path) override { selected.push_back(path); }
};

class Table : public testing::Test {
protected:
    Table() {
        table->setDelegate(rows);
        window->addSubview(table);
        window->makeKeyAndVisible();
    }
    QString textAt(IndexPath path) {
        const auto cell = table->cellAt(path);
        // An empty text stands for a row that has no cell at the moment.
        return cell ? cell->textLabel().text() : QString();
    }

    std::shared_ptr<Rows> rows = std::make_shared<Rows>();
    std::shared_ptr<UIWindow> window = make<UIWindow>({0, 0, 200, 440});
    std::shared_ptr<UITableView> table = make<UITableView>({0, 0, 200, 440});
    Hand hand{*window};
};

} // namespace

TEST_F(Table, AFewCellsServeAllRows) {
    EXPECT_EQ(table->contentSize(), QSizeF(200, 4400));
    hand.fling({100, 400}, {100, 40}, 60);
    hand.wait(5000);
    EXPECT_GT(table->contentOffset().y(), 1000);
    // The view is ten rows high, and eleven are in sight when it stands between two. A few more
    // cells may exist, but far from one for each row passed.
    EXPECT_LE(rows->made, 13);
    EXPECT_LE(table->subviews().size(), 12u);
    for (const auto &path : table->visibleRows())
        EXPECT_EQ(textAt(path), QString("0.%1").arg(path.row));
    EXPECT_EQ(table->cellAt({0, 0}), nullptr);
    EXPECT_EQ(table->cellAt({0, 100}), nullptr);
}

TEST_F(Table, ATapSelectsAndADragDoesNot) {
    // 60 / 44 lies in the second row, so row 1 is highlighted while pressed and selected on
    // lifting.
    hand.press({100, 60});
    EXPECT_TRUE(table->cellAt({0, 1})->highlighted());
    hand.lift();
    EXPECT_THAT(rows->selected, ElementsAre(IndexPath{0, 1}));
    EXPECT_FALSE(table->cellAt({0, 1})->highlighted());
    EXPECT_TRUE(table->cellAt({0, 1})->selected());
    hand.drag({100, 200}, {100, 150});
    EXPECT_EQ(rows->selected.size(), 1u);
    rows->selectable = false;
    hand.tap({100, 100});
    EXPECT_EQ(rows->selected.size(), 1u);
    // Selecting by code marks the row but doesn't tell the delegate, so the count stays 1.
    table->selectRow({0, 90}, false, ScrollPosition::Middle);
    EXPECT_EQ(rows->selected.size(), 1u);
    EXPECT_TRUE(table->cellAt({0, 90})->selected());
    // The row's middle is at 90 * 44 + 22 = 3982, and the offset of 3762 puts it at half of 440.
    EXPECT_EQ(table->rectForRow({0, 90}).center().y() - table->contentOffset().y(), 220);
}

TEST_F(Table, OnlyAPlainTapChoosesARow) {
    hand.drag({40, 60}, {160, 60}); // no way for the table, and not out of the row
    // The way sideways chooses nothing, though it ends in the same row. These 2 units are still a
    // tap, so row 1 is chosen once in all.
    hand.fling({100, 60}, {100, 62});
    EXPECT_THAT(rows->selected, ElementsAre(IndexPath{0, 1}));
    hand.wait(100);
    hand.tap({120, 70}); // the second half of a double click
    EXPECT_EQ(rows->selected.size(), 1u);
    hand.tap({120, 95}); // at once, but on another row
    EXPECT_EQ(rows->selected.size(), 2u);
    hand.wait(400);
    // The same row again, but after 400 it is no longer part of a double click.
    hand.tap({120, 95});
    EXPECT_EQ(rows->selected.size(), 3u);

    hand.press({40, 60});
    hand.moveTo({160, 60});
    EXPECT_FALSE(table->cellAt({0, 1})->highlighted());
}

TEST_F(Table, ReloadingKeepsThePlaceAndDropsTheSelection) {
    table->setContentOffset({0, 1000});
    table->selectRow({0, 25}, false);
    table->reloadData();
    EXPECT_EQ(table->selectedRow(), std::nullopt);
    EXPECT_FALSE(table->cellAt({0, 25})->selected());
    EXPECT_EQ(table->contentOffset().y(), 1000);
    rows->counts = {5};
    // The delegate has five rows by now, yet the old cells stay until the reload. After it 5 * 44
    // = 220 doesn't fill the view, and the offset returns to 0.
    EXPECT_EQ(textAt({0, 25}), "0.25");
    table->reloadData();
    EXPECT_THAT(table->visibleRows(), testing::SizeIs(5));
    EXPECT_EQ(table->contentOffset().y(), 0);
}

TEST_F(Table, AFlungListEndsAtItsTopWhenItNoLongerFillsTheScreen) {
    rows->counts = {20};
    table->reloadData();
    hand.fling({100, 400}, {100, 300});
    hand.wait(50);
    rows->counts = {7};
    table->reloadData();
    // The first 13 rows are gone, so old row 13 is now row 0. The seven left are 308 high, less
    // than the view, and the running glide must end at the top.
    table->followRows([](int before, int now) { return now == before - 13; }, 0);
    hand.wait(5000);
    EXPECT_EQ(table->contentOffset().y(), 0);
}

// Each way ends where it would without them, or at most a frame's way before.
TEST_F(Table, WhatScrollsGoesOnWhileRowsComeAbove) {
    const auto fling = [&] { hand.fling({100, 400}, {100, 300}); };
    const auto lift = [&] { hand.lift(); };
    const auto notch = [&] { window->wheelTurned({100, 200}, {0, 80}, false); };
    const auto slip = [&] { window->wheelTurned({100, 200}, {0, 33}, true); };
    const auto goToRow = [&] { table->scrollToRow({0, 60}, ScrollPosition::Top, true); };
    const auto goToTop = [&] { table->setContentOffset({}, true); };
    const auto nothing = [] {};
    const auto pull = [&] {
        hand.press({100, 400});
        hand.moveTo({100, 300});
    };
    const auto pullOn = [&] {
        hand.moveTo({100, 200});
        hand.wait(200);
        hand.lift();
    };
    // "before" starts a movement, then the rows change, and "after" carries it on or ends it. In
    // the pulls the finger is still down when the rows come.
    const struct {
        const char *what;
        double from;
        // 3960 is the lower end, 4400 - 440, so this pull goes beyond it.
        std::function<void()> before, after;
    } ways[] = {{"fling", 1000, fling, nothing},         {"pull", 1000, pull, pullOn},
                {"pull past the end", 3960, pull, lift}, {"notches", 1000, notch, notch},
                {"touchpad", 1000, slip, slip},          {"to a row", 1000, goToRow, nothing},
                {"to the top", 1000, goToTop, nothing}};
    for (const auto &way : ways) {
        const auto comesTo = [&](int more) {
            rows->counts = {100};
            table->reloadData();
            table->setContentOffset({0, way.from});
            way.before();
            hand.wait(50);
            rows->counts = {100 + more};
            table->reloadData();
            // Each old row is found "more" rows further down, as if all the new ones had come
            // above it.
            table->followRows([&](int before, int now) { return now == before + more; }, 0);
            way.after();
            hand.wait(5000);
            return table->contentOffset().y();
        };
        const double undisturbed = comesTo(0);
        // Ten rows are 440 high, so a way to row 60 ends at 3080 instead of 2640. The top remains
        // the top, hence 0 for a way that leads there.
        EXPECT_NEAR(comesTo(10), undisturbed == 0 ? 0 : undisturbed + 440, 20) << way.what;
    }
}

TEST_F(Table, WhatOneSeesStaysThoughSomeOfItGoesOrIsMovedFar) {
    const auto isGoneOrAt = [](int goneFrom, int goneTo, int movedToEnd) {
        return [=](int before, int now) {
            // Rows from goneFrom up to but without goneTo disappear, and movedToEnd becomes row
            // 99. The others move up by one for each of these that was above them. With 200
            // nothing is moved, as there is no such row.
            const int others = before - (before >= goneTo ? goneTo - goneFrom : 0) - (before > movedToEnd);
            return (before < goneFrom || before >= goneTo) && now == (before == movedToEnd ? 99 : others);
        };
    };
    const auto comesTo = [&](double from, const auto &isSame) {
        table->setContentOffset({0, from});
        table->reloadData();
        table->followRows(isSame, 0);
        hand.wait(1000);
        return table->contentOffset().y();
    };
    // Row 22 is at the top, 42 of it out of sight. It is gone, like all up to 24, so row 25, now
    // row 5, takes its place: 5 * 44 - 262 = -42.
    EXPECT_EQ(comesTo(1010, isGoneOrAt(5, 25, 200)), 1010 - 17 * 44) << "what follows comes to the top";
    // Row 22 has gone to the end, and the view doesn't follow it there. Row 23 stays 2 below the
    // top as row 22.
    EXPECT_EQ(comesTo(1010, isGoneOrAt(0, 0, 22)), 1010 - 44);
    EXPECT_EQ(comesTo(1010, [](int before, int now) { return before > 24 && now == before; }), 1010)
        << "others have come in their place";
    EXPECT_EQ(comesTo(1010, isGoneOrAt(25, 26, 200)), 1010) << "those below it come up";
    EXPECT_EQ(comesTo(
                  10, [](int before, int now) { return now == before + 3; }),
              10)
        << "at the very top";
    // Following row 90 to 93 would lead to 4092, past the end at 3960.
    EXPECT_EQ(comesTo(3960, [](int before, int now) { return now == (before + 3) % 100; }), 3960)
        << "its last rows are the first now, and leave no gap";
}

TEST_F(Table, HeadersStickUntilTheNextOneComes) {
    rows->counts = {10, 0, 20};
    table->reloadData();
    // Finds a header by its shape, a subview that holds nothing but a label with the title, and
    // gives its distance from the top of the view. -1000 means that there is none.
    const auto header = [&](int section) {
        for (const auto &view : table->subviews())
            if (const auto inner = view->subviews(); inner.size() == 1)
                if (const auto *label = dynamic_cast<UILabel *>(inner[0].get()))
                    if (label->text() == QString("Section %1").arg(section))
                        return view->frame().y() - table->contentOffset().y();
        return -1000.0;
    };
    hand.wait(20);
    EXPECT_EQ(header(0), 0);
    table->setContentOffset({0, 200});
    hand.wait(20);
    EXPECT_EQ(header(0), 0);
    table->setContentOffset({0, 28 + 430});
    hand.wait(20);
    // The next header begins at 28 + 440 = 468, which is 10 below the top here. It pushes this
    // one, 28 high, up to -18.
    EXPECT_EQ(header(0), -18);
    EXPECT_EQ(header(1), 10);
    // The empty section still has its header, so three of them lie above this row.
    EXPECT_EQ(table->rectForRow({2, 0}).y(), 28 + 440 + 28 + 28);
}

TEST_F(Table, InsertedRowsPushTheOthersDown) {
    table->selectRow({0, 3}, false);
    // The new count must be in place before insertRows, whose paths are those after the insertion.
    rows->counts = {102};
    table->insertRows({{0, 1}, {0, 2}}, UITableView::Fade);
    EXPECT_EQ(table->selectedRow(), (IndexPath{0, 5}));
    // The row has moved with its cell: filled again, it would say "0.5".
    EXPECT_EQ(textAt({0, 5}), "0.3");
    EXPECT_TRUE(table->cellAt({0, 5})->isTravelling());
    EXPECT_TRUE(table->cellAt({0, 1})->hasAnimation("row"));
    EXPECT_EQ(table->contentSize().height(), 102 * 44);
}

TEST_F(Table, TheIndexLeafsThroughSections) {
    rows->counts = {30, 30, 30};
    rows->titles = {"A", "B", "C"};
    table->reloadData();
    hand.wait(20);
    hand.press({190, 220});
    // The middle of the index is "B". One section is a header of 28 and 30 rows, so the second
    // begins at 1348.
    EXPECT_EQ(table->contentOffset().y(), 30 * 44 + 28);
    hand.moveTo({190, 260});
    hand.lift();
    EXPECT_EQ(table->contentOffset().y(), 2 * (30 * 44 + 28));
    // The index lies over the rows, and touching it must not choose one of them.
    EXPECT_THAT(rows->selected, IsEmpty());
}

TEST_F(Table, ARowInWhichOneWritesOutlivesScrolling) {
    const auto field = make<UITextField>({0, 0, 100, 30});
    table->cellAt({0, 2})->contentView()->addSubview(field);
    field->becomeFirstResponder();
    table->setContentOffset({0, 2000});
    hand.wait(100);
    // Row 2 is far out of sight, but its cell must neither be dropped nor given to another row
    // while the field in it has the focus. The reload below ends that.
    EXPECT_TRUE(field->isFirstResponder());
    table->setContentOffset({0, 0});
    hand.wait(100);
    EXPECT_TRUE(field->isDescendantOf(*table->cellAt({0, 2})));
    table->reloadData();
    hand.wait(100);
    EXPECT_FALSE(field->isFirstResponder());
}

TEST_F(Table, AReloadFromWithinARowTakesEffect) {
    struct Growing : Rows {
        void willDisplay(UITableView &list, UITableViewCell &, IndexPath path) override {
            // The check for 100 lets this happen just once, since the reload shows row 99 again.
            if (path.row == 99 && counts[0] == 100) {
                counts[0] = 150;
                list.reloadData();
            }
        }
    };
    const auto growing = std::make_shared<Growing>();
    table->setDelegate(growing);
    hand.wait(100);
    table->setContentOffset({0, 4400 - 440});
    hand.wait(100);
    // The reload was asked for while the table was still placing its cells, and must not be lost
    // or leave row 99 without one.
    EXPECT_EQ(table->contentSize().height(), 150 * 44);
    EXPECT_EQ(textAt({0, 99}), "0.99");
}

TEST_F(Table, PartsOfARowGiveWayToEachOther) {
    const auto cell = make<UITableViewCell>({0, 0, 300, 44}, UITableViewCell::Value1, "value");
    cell->detailTextLabel().setText("1");
    cell->layoutIfNeeded();
    const double narrow = cell->detailTextLabel().frame().width();
    cell->detailTextLabel().setText("12345");
    cell->layoutIfNeeded();
    // The label takes its width from the text, so five digits need more than three times the room
    // of one.
    EXPECT_GT(cell->detailTextLabel().frame().width(), narrow * 3);
}
