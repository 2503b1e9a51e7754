/*
 * Lays out the navigation bar, its background, the tab bar and a table row, and checks them by
 * exact frames, by the colour of single pixels and by what their buttons report. Most of the
 * navigation tests fill an item first and then give it to the bar, since the bar takes its
 * buttons, title and background from there. Changes made to the item afterwards have to show on
 * the bar for as long as it holds that item.
 */
#include "platform/ui/controls/MenuButton.h"
#include "ui-kit/ScreenBench.h"
#include "ui-kit/bars/BlurredBackgroundView.h"
#include "ui-kit/bars/TVNavigationBar.h"
#include "ui-kit/bars/TabBar.h"
#include "ui-kit/cells/TableCell.h"
#include "ui-kit/controls/TVAutoScrollLabel.h"

using testing::ElementsAre;

namespace {

class Bars : public ScreenBench {
protected:
    // The action keeps a copy of the title it was made with, so a button renamed later still
    // writes its first name into heard.
    BarButtonItemPtr button(const QString &title) {
        return make<TVBarButtonItem>(
            title, TVBarButtonItem::Action{Unowned, [this, title](UIButton &) { heard << title; }});
    }

    QStringList heard;
    // Made after the base class, which must have set up the page by then.
    std::shared_ptr<TVNavigationBar> bar = page->add<TVNavigationBar>({0, 0, 320, 64});
    NavigationItemPtr item = make<TVNavigationItem>("我的歌单");
};

} // namespace

TEST_F(Bars, ButtonsStandAtTheEdgesAndTheTitleInTheMiddle) {
    const auto wide = button("完成");
    wide->setWidth(60);
    wide->setImage(UIImage::named("user_navi_button.png"));
    item->setLeftButtonItem(make<TVBarButtonItem>(UIImage::named("btn_back"), nullptr));
    item->setRightButtonItems({wide, button("编辑")});
    item->setBlurredColor(Qt::white);
    bar->setNavigationItem(item);
    page->add<MenuButton>({0, 80, 44, 44})->setLineWidth(3);
    page->add<MenuButton>({60, 80, 44, 44})->setStyle(MenuButton::Style::Open, true);
    hand.wait(300);
    hand.save("navigation-bar");
    EXPECT_EQ(bar->leftButtons()[0]->frame(), QRectF(0, 20, 44, 44));
    // The first right item stands outermost: 320 - 60 = 260, and the next one, 44 wide, at 260 -
    // 44 = 216. The bar's upper 20 points stay free.
    EXPECT_EQ(bar->rightButtons()[0]->frame(), QRectF(260, 20, 60, 44));
    EXPECT_EQ(bar->rightButtons()[1]->frame(), QRectF(216, 20, 44, 44));
    // The wider side counts for both: the right buttons take 60 + 44 = 104, so the title runs from
    // 104 to 216 and stays in the middle.
    EXPECT_EQ(bar->titleLabel().frame(), QRectF(104, 20, 112, 44));
    hand.press(Hand::middleOf(*wide->barButton())); // without a pressed picture it keeps its own
    EXPECT_EQ(wide->barButton()->backgroundImage(ControlState::Highlighted), wide->image());
}

TEST_F(Bars, TheBarFollowsItsItemAndNoOther) {
    const auto old = button("old");
    item->setLeftButtonItems({old, button("b"), button("c")});
    bar->setNavigationItem(item);
    const auto first = bar->leftButtons()[0];
    item->setTitle("title");
    item->setLeftButtonItem(button("new"));
    // This item has left the bar. The button that showed it is reused for "new", so a late title
    // must not get through to it.
    old->setTitle("stale");
    EXPECT_THAT(bar->leftButtons(), ElementsAre(first));
    EXPECT_TRUE(hand.sees("title") && !hand.sees("b"));
    hand.tap("new");
    item->leftButtonItem()->setTitle("newer");
    hand.tap("newer");
    // Tapped as "new" and as "newer", but the action is the same and so is what it writes.
    EXPECT_THAT(heard, ElementsAre("new", "new"));

    bar->setNavigationItem(make<TVNavigationItem>("other"));
    item->setTitle("ignored");
    EXPECT_TRUE(hand.sees("other") && !hand.sees("newer"));
    // An item taken off the bar gives up its button, and its new title changes nothing.
    EXPECT_FALSE(item->leftButtonItem()->barButton());
    EXPECT_FALSE(bar->backgroundView());
}

TEST_F(Bars, APictureComesBeforeTheColourAndCoversAnyWidth) {
    const auto ground = page->add<BlurredBackgroundView>({0, 100, 320, 50});
    ground->setBackgroundImage(plain(Qt::red, {100, 50}));
    ground->setBlurredBackgroundColor(Qt::blue);
    // At its own width the picture would cover x from 110 to 210 in the middle; red at x = 2 shows
    // that it is stretched. The colour set after it must not cover it.
    EXPECT_EQ(colorAt({2, 125}), QColor(Qt::red));
    EXPECT_FALSE(ground->edgeLine());
    // Takes the picture away, without which the colour would stay hidden.
    ground->clearContent();
    ground->setBlurredBackgroundColor(Qt::blue);
    ground->setEdgeLineStyle(BlurredBackgroundView::EdgeLineStyle::Top);
    EXPECT_EQ(colorAt({2, 125}), QColor(Qt::blue));
    EXPECT_EQ(ground->edgeLine()->frame(), QRectF(0, 0, 320, 1));
}

TEST_F(Bars, AShortBarKeepsItsPictureToItself) {
    item->setBackgroundImage(plain(Qt::red, {1024, 64}));
    bar->setNavigationItem(item);
    // The bar now covers y from 100 to 144, 20 points less than the picture is high. The points
    // just above and below must keep the white of the page.
    bar->setFrame({0, 100, 320, 44});
    EXPECT_EQ(colorAt({2, 142}), QColor(Qt::red));
    EXPECT_EQ(colorAt({2, 146}), QColor(Qt::white));
    EXPECT_EQ(colorAt({2, 98}), QColor(Qt::white));
}

TEST_F(Bars, ATabReportsAsItIsTouchedAndIsSelectedOnlyByCode) {
    struct Listener : TabBarDelegate {
        void didSelectTabAtIndex(TabBar &, int index) override { touched.push_back(index); }
        std::vector<int> touched;
    };
    const auto listener = std::make_shared<Listener>();
    const auto tabBar = make<TabBar>({0, 100, 320, 49});
    page->add<TabBarView>({0, 100, 320, 149})->setTabBar(tabBar);
    std::vector<TabBar::Tab> tabs;
    for (int count = 0; count < 4; ++count) {
        tabs.push_back(make<TabButton>({}));
        tabs.back()->setNormalImage(plain(Qt::lightGray));
        tabs.back()->setHighlightImage(plain(Qt::darkCyan));
    }
    tabBar->setDelegate(listener);
    tabBar->setTabs(tabs);
    // Setting the same tabs twice must not double them: four share 320 points, 80 each, and the
    // third starts at 160.
    tabBar->setTabs(tabs);
    tabBar->setSelectedIndex(1);
    // Past the last index, 3, and so without effect: tab 1 is still selected at the end.
    tabBar->setSelectedIndex(4);
    tabs[3]->setCountViewValue(0);
    hand.save("tab-bar");
    EXPECT_EQ(Hand::middleOf(*hand.find("0")).x(), 310.5);
    EXPECT_EQ(tabs[2]->frame(), QRectF(160, 0, 80, 49));
    // The finger is not lifted, so the report comes with the touch. It is also the only one, which
    // shows that selecting by code is not reported.
    hand.press(Hand::middleOf(*tabs[2]));
    EXPECT_THAT(listener->touched, ElementsAre(2));
    EXPECT_TRUE(tabs[1]->selected() && !tabs[2]->selected());
}

TEST_F(Bars, ALongTitleOfAPlainRowEndsBeforeTheAccessory) {
    const auto cell = page->add<TableCell>({0, 100, 320, 65}, UITableViewCell::Subtitle);
    cell->textLabel().setText(QString(40, u'长'));
    cell->setAccessoryView(make<UIButton>({0, 0, 30, 30}));
    cell->layoutIfNeeded();
    // The accessory becomes 100 by 100 whatever size it was given, and stands in the middle of the
    // row's height: (65 - 100) / 2 = -17.5. The text stops at its left edge, 216.
    EXPECT_EQ(cell->accessoryView()->frame(), QRectF(216, -17.5, 100, 100));
    EXPECT_EQ(cell->textLabel().frame().left(), 77);
    EXPECT_EQ(cell->textLabel().frame().right(), 216);
}
