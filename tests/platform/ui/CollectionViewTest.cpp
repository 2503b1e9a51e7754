/*
 * Checks where a flow layout puts items, how few views serve many of them, and whether the scroll
 * position survives a change of size. Albums supplies the counts, one entry per section. New
 * counts or layout values are followed by reloadData(), and the wait after it lets the view lay
 * itself out.
 */
#include "platform/ui/scrolling/UICollectionView.h"
#include "support/Hand.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

struct Albums : UICollectionViewDelegate {
    std::vector<int> counts{7};
    std::vector<IndexPath> selected;
    int numberOfSections(UICollectionView &) override { return static_cast<int>(counts.size()); }
    int numberOfItems(UICollectionView &, int section) override {
        return counts[static_cast<std::size_t>(section)];
    }
    ItemPtr cellForItem(UICollectionView &view, IndexPath path) override {
        auto cell = view.dequeue(ElementKind::Cell, "album", path);
        // Ties the view to its item, so a test can notice a reused view that stands for the wrong
        // one.
        cell->setTag(path.row);
        return cell;
    }
    void didSelectItem(UICollectionView &, IndexPath path) override { selected.push_back(path); }
};

class Collection : public testing::Test {
protected:
    Collection() {
        layout->setItemSize({90, 100});
        layout->setSectionInset({10, 5, 10, 5});
        view->registerView(ElementKind::Cell, "album", [this] {
            ++made;
            return make<UICollectionReusableView>({});
        });
        view->setDelegate(albums);
        window->addSubview(view);
        window->makeKeyAndVisible();
    }
    std::vector<double> columns() const {
        std::vector<double> x;
        for (const auto &path : view->visibleItems())
            x.push_back(view->cellAt(path)->frame().x());
        return x;
    }

    int made = 0;
    std::shared_ptr<Albums> albums = std::make_shared<Albums>();
    std::shared_ptr<UICollectionViewFlowLayout> layout = std::make_shared<UICollectionViewFlowLayout>();
    std::shared_ptr<UIWindow> window = make<UIWindow>({0, 0, 330, 400});
    std::shared_ptr<UICollectionView> view = make<UICollectionView>({0, 0, 330, 400}, layout);
    Hand hand{*window};
};

} // namespace

TEST_F(Collection, LinesShareTheSpareWidthAndKeepTheirColumns) {
    // The inset is left 10, top 5, right 10, bottom 5. That leaves 310 of 330; three items take
    // 270, and the spare 40 makes two gaps of 20, hence x = 10, 120, 230.
    EXPECT_THAT(columns(), ElementsAre(10, 120, 230, 10, 120, 230, 10));
    EXPECT_EQ(view->contentSize(), QSizeF(330, 3 * 100 + 2 * 10 + 10));
    albums->counts = {2, 0, 1};
    layout->setHeaderSize({330, 20});
    view->reloadData();
    hand.wait(20);
    EXPECT_THAT(columns(), ElementsAre(10, 120, 10));
    // The empty section adds its header but no insets: 20 + 110 for section 0, 20 for section 1,
    // then 20 + 5 above the item of section 2.
    EXPECT_EQ(view->cellAt({2, 0})->frame().y(), 20 + 110 + 20 + 20 + 5);
    layout->setItemSize({200, 100});
    view->reloadData();
    hand.wait(20);
    // One item of 200 fits a line and is centred: (330 - 200) / 2 = 65.
    EXPECT_THAT(columns(), ElementsAre(65, 65, 65));
}

TEST_F(Collection, ViewsServeAgainAndItemsAreSelected) {
    albums->counts = {3000};
    view->reloadData();
    hand.wait(20);
    // x = 150 lies in the second column (120 to 210) and y = 150 in the second line (115 to 215),
    // so this is item 3 + 1 = 4.
    hand.tap({150, 150});
    EXPECT_THAT(albums->selected, ElementsAre(IndexPath{0, 4}));
    EXPECT_TRUE(view->cellAt({0, 4})->selected());
    hand.fling({100, 350}, {100, 40}, 60);
    hand.wait(4000);
    EXPECT_LE(made, 20);
    for (const auto &path : view->visibleItems())
        EXPECT_EQ(view->cellAt(path)->tag(), path.row);
    view->scrollToItem({0, 1500}, ScrollPosition::Top, false);
    hand.wait(20);
    EXPECT_EQ(view->cellAt({0, 1500})->frame().y(), view->contentOffset().y());
}

TEST_F(Collection, WhatIsAtTheTopStaysThereWhenTheWindowIsTurned) {
    albums->counts = {100};
    view->reloadData();
    hand.wait(20);
    const auto turn = [&](double width, double height) {
        view->setFrame({0, 0, width, height});
        hand.wait(20);
    };
    // The top, a place between and the very end, worked out once at the starting size. The last
    // turn of a round restores that size, so the next offset fits again.
    for (const double offset : {0.0, 1000.0, view->contentSize().height() - 400}) {
        view->setContentOffset({0, offset});
        hand.wait(20);
        const auto first = view->visibleItems().front();
        turn(630, 330);
        EXPECT_THAT(view->visibleItems(), testing::Contains(first));
        turn(530, 330);
        turn(330, 400);
        EXPECT_EQ(view->contentOffset().y(), offset);
    }
}
