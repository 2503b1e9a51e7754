/*
 * Tries the scrolling widgets on a 768 by 768 page: a grid, a collection layout, an index bar, a
 * poster carousel, a slide show and stretching covers. The tests act through the bench's hand, let
 * time pass with hand.wait(), and judge by frames, by the colour at a point or by what a delegate
 * has noted. Plain coloured pictures stand for content, so one pixel tells which picture is on
 * top. Pictures from the web come from a local server, and tests wait for these with
 * RunLoop::runUntil instead of a fixed time.
 */
#include "platform/net/HttpQueue.h"
#include "platform/ui/controls/UIPageControl.h"
#include "platform/ui/scrolling/UICollectionView.h"
#include "ui-kit/WidgetBench.h"
#include "ui-kit/scrolling/FixedInterSpaceFlowLayout.h"
#include "ui-kit/scrolling/FocusImageFrame.h"
#include "ui-kit/scrolling/GridView.h"
#include "ui-kit/scrolling/SectionIndexBar.h"
#include "ui-kit/scrolling/SliderShow.h"
#include "ui-kit/scrolling/TVCoverView.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class ScrollingWidgets : public WidgetBench {
protected:
    // The expected frames below are worked out from this width; another size would change the
    // gaps, the wrapping and the posters' places.
    ScrollingWidgets() : WidgetBench({768, 768}) {}
};

struct GridSource : GridViewDelegate {
    int numberOfColumns(GridView &) override { return 4; }
    int numberOfCells(GridView &, int) override { return cells; }
    double widthOfCell() override { return 150; }
    double heightOfCellInSection(int) override { return 100; }
    GridCellPtr gridCellAt(GridViewCellIndex index) override {
        // Counts the cells made, which lets a test tell reused cells from new ones. The title is
        // the running number in rows of four, so row 1, column 2 reads 6.
        ++made;
        const auto cell = make<GridViewCell>({});
        cell->titleLabel().setText(QString::number(index.row * 4 + index.column));
        return cell;
    }
    void didCellSelected(GridView &, GridViewCellIndex index) override {
        calls << QString("tap %1 %2").arg(index.row).arg(index.column);
    }
    // Column 0 is refused before the count is touched. Column 1 agrees and lowers the count in the
    // same step, so the source already reports 6 cells when the grid asks again after a deletion.
    bool shouldCellDelete(GridViewCellIndex index) override { return index.column == 1 && cells-- > 0; }
    void didCellFlagSelected(GridView &, GridViewCellIndex) override { calls << "flag"; }

    int cells = 7;
    int made = 0;
    QStringList calls;
};

class Grid : public ScrollingWidgets {
protected:
    Grid() {
        grid->setDelegate(source);
        // Drawing once makes the grid lay out its cells, which the tests look up right away.
        hand.picture();
    }

    std::shared_ptr<GridSource> source = std::make_shared<GridSource>();
    std::shared_ptr<GridView> grid = page->add<GridView>(page->bounds());
};

TEST_F(Grid, CellsShareTheWidthAndAreMadeOncePerReload) {
    // Four cells of 150 leave 168 of 768, shared by five gaps of 33.6. Column 2 so begins at 3 *
    // 33.6 + 2 * 150 = 400.8, and two rows of 100 with three gaps are 300.8 high.
    EXPECT_EQ(grid->gridCellAt({0, 1, 2})->frame(), QRectF(400.8, 33.6, 150, 100));
    // Seven cells fill the first row and three places of the second, so column 3 there has no
    // cell.
    EXPECT_EQ(grid->gridCellAt({0, 1, 3}), nullptr);
    EXPECT_DOUBLE_EQ(grid->tableView().contentSize().height(), 300.8);

    grid->setFrame({0, 0, 700, 768});
    grid->setLineSpace(12);
    hand.picture();
    // At a width of 700 the gaps are 100 / 5 = 20, hence 3 * 20 + 300 = 360, while the line space
    // of 12 now rules the height alone. The count of 7 shows that a new layout keeps the old
    // cells.
    EXPECT_EQ(grid->gridCellAt({0, 1, 2})->frame(), QRectF(360, 12, 150, 100));
    EXPECT_EQ(source->made, 7);

    source->cells = 401;
    grid->reloadData();
    const auto before = hand.texts();
    grid->scrollToRow(100);
    // Cell 400 is the first and only one of row 100, the last row of 401 cells.
    EXPECT_TRUE(hand.sees("400"));
    const int made = source->made;
    grid->scrollToRow(0);
    EXPECT_THAT(hand.texts(), testing::UnorderedElementsAreArray(before));
    EXPECT_EQ(source->made, made);
}

TEST_F(Grid, TapsAreReportedAndLeaveNoCellLit) {
    const auto cell = grid->gridCellAt({0, 1, 1});
    cell->setImageNormal(plain(Qt::blue));
    cell->setImageHighlight(plain(Qt::red));
    // A point near the cell's upper right corner, clear of the title in its middle, so that the
    // colour read there is the cell's picture.
    const auto corner = cell->convertPoint({140, 10}, nullptr);
    hand.tap(*cell);
    hand.tap(corner);
    EXPECT_EQ(colorAt(corner), Qt::red);
    hand.wait(100);
    EXPECT_EQ(colorAt(corner), Qt::blue);
    // The drag starts 10 below the cell's top and ends 110 below it, outside its height of 100. It
    // is reported as a flag and not as a third tap.
    hand.drag(corner, corner + QPointF(0, 100));
    EXPECT_THAT(source->calls, ElementsAre("tap 1 1", "tap 1 1", "flag"));
}

TEST_F(Grid, LosesOnlyCellsThatItsSourceGivesAway) {
    for (const int column : {0, 1}) {
        grid->deleteCellAt({0, 0, column});
        // Titles come from the index. Once a cell is gone the rest are numbered 0 to 5, so the 6
        // vanishes although another cell was deleted.
        EXPECT_EQ(hand.sees("6"), column == 0);
    }
}

TEST_F(Grid, ALongPressEditsOnlyAnEditableGrid) {
    for (const bool editable : {false, true}) {
        grid->setEditable(editable);
        hand.press({100, 100});
        hand.wait(600);
        hand.lift();
        hand.wait(200);
        EXPECT_EQ(grid->isEditing(), editable);
    }
    // The press lies within the first cell, yet a long press must not count as a tap, whether or
    // not the grid can be edited.
    EXPECT_THAT(source->calls, IsEmpty());
}

TEST_F(ScrollingWidgets, ItemsGoUnderTheShortestColumn) {
    struct Source : UICollectionViewDelegate {
        int numberOfItems(UICollectionView &, int) override { return 6; }
        ItemPtr cellForItem(UICollectionView &view, IndexPath) override {
            return view.dequeue<UICollectionReusableView>();
        }
        QSizeF sizeForItem(UICollectionView &, IndexPath path) override {
            // Traced with gaps of 10 below items: the first two end at 110 and 60, so the third
            // goes to 70 on the right and ends at 150. The fourth goes to 120 on the left and ends
            // at 180, the fifth to 160 on the right, also ending at 180. On this tie the sixth
            // goes right, to 190.
            return {300, std::array{100., 50., 80., 60., 20., 10.}[path.row]};
        }
    };
    const auto source = std::make_shared<Source>();
    const auto layout = std::make_shared<FixedInterSpaceFlowLayout>();
    layout->setSectionInset({8, 10, 0, 0});
    layout->setFooterSize({0, 30});
    page->add<UICollectionView>(page->bounds(), layout)->setDelegate(source);
    hand.picture();
    QList<QPointF> corners;
    for (const auto &element : layout->elementsIn(page->bounds()))
        corners << element.frame.topLeft();
    EXPECT_EQ(corners, (QList<QPointF>{{8, 10}, {316, 10}, {316, 70}, {8, 120}, {316, 160}, {316, 190}}));
    // The lower column ends at 190 + 10 = 200, and the footer adds 30. The header was given no
    // size and therefore has no element.
    EXPECT_EQ(layout->contentSize().height(), 230);
    EXPECT_FALSE(layout->element(ElementKind::Header, {}));
}

TEST_F(ScrollingWidgets, TheIndexBarReportsEachLetterAndLeavesOnlyWhenLeftAlone) {
    struct Listener : SectionIndexBarDelegate {
        void sectionIndexBarSelected(SectionIndexBar &, int index) override { heard << index; }
        QList<int> heard;
    };
    const auto listener = std::make_shared<Listener>();
    const auto bar = page->add<SectionIndexBar>({768, 100, 30, 340});
    bar->setDelegate(listener);
    bar->setHideXAndShowX(768, 730);
    bar->setSectionIndexTitle({"A", "B", "C", "D"});
    bar->show();
    // One wait of 1500 is too short for the bar to leave, but two together are long enough. The
    // press below can only hit the bar if the second call began the delay anew.
    bar->hideDelayed();
    hand.wait(1500);
    bar->hideDelayed();
    hand.wait(1500);
    hand.press({745, 106});
    hand.moveTo({745, 320});
    // A resting finger must keep the bar in place, however long it rests; the delay starts again
    // after the lift.
    hand.wait(5000);
    hand.lift();
    // With 85 points for each of four letters, the press at 6 from the top is letter 0 and the end
    // at 220 is letter 2. Letter 1 is heard on the way, and the last letter twice.
    EXPECT_THAT(listener->heard, ElementsAre(0, 1, 2, 2));
    hand.wait(2100);
    bar->show(); // while it slides out
    hand.wait(1000);
    EXPECT_FALSE(bar->hidden());

    bar->setSectionIndexTitle({"#"});
    hand.tap({745, 110});
    EXPECT_EQ(listener->heard.last(), 0);
    hand.wait(2400);
    EXPECT_TRUE(bar->hidden());
}

TEST_F(ScrollingWidgets, PostersGoRoundByThemselvesAndByHand) {
    struct Listener : FocusImageFrameDelegate {
        void didSelectItem(FocusImageFrame &, const FocusImageItem &item) override { tags << item.tag; }
        QList<int> tags;
    };
    LocalServer server;
    const auto listener = std::make_shared<Listener>();
    const auto carousel = page->add<FocusImageFrame>({0, 100, 768, 190});
    carousel->setDelegate(listener);
    carousel->setPosterStyle(FocusImageFrame::PosterStyle::Window);
    const QList<FocusImageItem> posters = {
        {"", serve(server, "red"), 10}, {"", serve(server, "lime"), 11}, {"", serve(server, "blue"), 12}};
    carousel->setFocusImageItems(posters);
    const QPointF poster(384, 150);
    const auto shows = [&](const QColor &color) {
        return RunLoop::runUntil([&] { return colorAt(poster) == color; });
    };
    hand.wait(400);
    for (const auto color : {Qt::red, Qt::green, Qt::blue}) {
        EXPECT_TRUE(shows(color));
        hand.wait(5000);
    }
    // After the third poster the carousel has gone on to the first again.
    EXPECT_EQ(carousel->indexOfCurrentItem(), 0);

    hand.press({200, 150}); // back, past the first one, and slowly
    // The slow drag lasts longer than the 5 seconds between turns, so the carousel must not turn
    // by itself under the finger.
    hand.moveTo({560, 150}, 8000);
    hand.wait(200);
    hand.lift();
    hand.wait(1500);
    // The last of three posters rests at page 3 instead of 2, so there is one more page before the
    // first poster, which lets a drag go back past it. The page control still counts from 0.
    EXPECT_EQ(carousel->scrollView().contentOffset().x(), 3 * 404);
    EXPECT_EQ(carousel->pageControl().currentPage(), 2);
    carousel->setFocusImageItems(posters); // a refresh has brought the same ones
    EXPECT_EQ(colorAt(poster), Qt::blue);
    hand.tap(poster);
    hand.tap({50, 150});
    carousel->pause();
    // Time for four turns; a paused carousel has to stay where it is.
    hand.wait(20000);
    carousel->setPosterStyle(FocusImageFrame::PosterStyle::FullWidth);
    hand.tap(poster);
    carousel->setFocusImageItems({});
    // An emptied carousel has nothing to select, so this tap must add no tag.
    hand.tap(poster);
    EXPECT_THAT(listener->tags, ElementsAre(12, 11));
}

TEST_F(ScrollingWidgets, ARefreshAsksAgainForAPosterWithoutItsPicture) {
    LocalServer server;
    const auto carousel = page->add<FocusImageFrame>({0, 100, 768, 190});
    const QList<FocusImageItem> posters = {{"", QString::fromStdString(server.url("/red"))}};
    carousel->setFocusImageItems(posters);
    ASSERT_TRUE(RunLoop::runUntil([&] { return server.requests().size() == 1; }));
    // The failed request has to leave the queue first. Only then does the refresh show that the
    // same address is asked for again, now that the server can answer.
    ASSERT_TRUE(RunLoop::runUntil([] { return HttpQueue::pictures().requests().isEmpty(); }));
    serve(server, "red");
    carousel->setFocusImageItems(posters);
    EXPECT_TRUE(RunLoop::runUntil([&] { return colorAt({384, 150}) == Qt::red; }));
}

TEST_F(ScrollingWidgets, ASlideShowSkipsWhatFailsAndEndsAfterItsPasses) {
    LocalServer server;
    const auto show = page->add<SliderShow>({10, 200, 100, 100});
    show->setDefaultImageWhenNoWebImage(plain(Qt::gray));
    show->setRepeatCount(1);
    show->setImages(
        {QString::fromStdString(server.url("/none")), serve(server, "red"), "", serve(server, "blue")});
    show->setStartAnimationRightNow(true);
    EXPECT_EQ(colorAt({50, 250}), Qt::gray);
    // Entry 0 fails and entry 2 is empty, so just 1 and 3 are shown. A repeat count of 1 means one
    // pass more than the first, hence two rounds.
    for (const int index : {1, 3, 1, 3}) {
        ASSERT_TRUE(RunLoop::runUntil([&] { return show->tappedIndex() == index; }));
        hand.wait(2000);
    }
    EXPECT_FALSE(show->isAnimating());
    EXPECT_EQ(colorAt({50, 250}), Qt::blue);
    EXPECT_EQ(show->photoFrameInKeyWindow(), QRectF(10, 200, 100, 100));

    show->setImages(
        {serve(server, "red"), serve(server, "blue")}); // a cell is used again in the middle of a fade
    ASSERT_TRUE(RunLoop::runUntil([&] {
        // Steps of one millisecond catch the fade soon after it starts, so that the list is
        // emptied in its midst. What is left of that fade must not cover the default picture.
        hand.wait(1);
        return colorAt({50, 250}) != Qt::gray;
    }));
    show->setImages({});
    hand.wait(5000);
    EXPECT_EQ(colorAt({50, 250}), Qt::gray);
}

TEST_F(ScrollingWidgets, EachCoverStretchesAndComesToRestByItself) {
    const auto list = page->add<UIScrollView>({0, 0, 320, 480});
    const auto other = page->add<UIScrollView>({400, 0, 320, 480});
    const auto content = make<UIView>({0, 0, 320, 60});
    const auto picture = plain(Qt::blue, {64, 40});
    addCoverWithImage(*list, picture, content, make<UIView>({0, 0, 320, 44}));
    addCoverWithImage(*other, picture, nullptr, nullptr);
    // The cover's 200 and the 44 of the view below it.
    EXPECT_EQ(coverHeaderViewHeight(*list), 244);

    list->setContentOffset({0, -25});
    // Pulled down by 25, the cover grows by 25 at the top, left and right: 320 + 50 wide and 200 +
    // 25 high. Its lower edge stays at 200.
    EXPECT_EQ(coverView(*list)->frame(), QRectF(-25, -25, 370, 225));
    EXPECT_DOUBLE_EQ(content->alpha(), 18.0 / 21);
    list->setContentOffset({0, -210});
    EXPECT_EQ(coverView(*list)->image(), picture);
    other->setContentOffset({0, 50});
    // The list jumps here from far beyond the top, and the other list has moved in between. Its
    // cover must still come back to its exact resting frame.
    list->setContentOffset({0, 5});
    EXPECT_EQ(coverView(*list)->frame(), QRectF(0, 0, 320, 200));
    // The content stands in the middle of the cover's height: (200 - 60) / 2 = 70.
    EXPECT_EQ(content->frame(), QRectF(0, 70, 320, 60));
    EXPECT_EQ(content->alpha(), 1);
}

} // namespace
