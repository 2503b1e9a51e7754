/*
 * Tests a grid, a collection and a guide of several pages on a phone-sized stage. The fixture
 * shows a plain root; most tests push their screen onto it, work it with the simulated hand or a
 * change of skin, and then read positions or counters. The last test looks only at the stored
 * flags that remember which guides were seen.
 */
#include "foundation/storage/SettingsDictionary.h"
#include "platform/ui/controls/UIPageControl.h"
#include "screen-framework/BasegridController.h"
#include "screen-framework/PageGuideController.h"
#include "screen-framework/RaCollectionViewController.h"
#include "support/Reader.h"
#include "support/Stage.h"
#include "themes/ThemeManage.h"

namespace {

class ContentScreens : public testing::Test {
protected:
    ContentScreens() { stage.show(make<NRaBaseViewController>()); }

    static void changeSkin(const QString &name) {
        ThemeManage::shared().replaceThemeWithThemeName(name, SkinType::BuiltIn);
        RunLoop::settle();
    }
    void swipe(double from, double to) {
        hand.fling({from, 240}, {to, 240});
        hand.wait(1500);
    }

    Stage stage{Stage::Idiom::Phone};
    Hand &hand = stage.hand;
};

TEST_F(ContentScreens, AGridKeepsClearOfTheBarsAndItsCellsThroughANewSkin) {
    const auto screen = make<BasegridController>();
    stage.push(screen);
    screen->setFooterView(make<UIView>({0, 0, 320, 51}));
    const auto cell = hand.find<GridViewCell>("test");
    ASSERT_TRUE(cell);
    // The cell is centred across the width, (320 - 150) / 2 = 85, and starts 85 below the bars,
    // which end at 64. The footer's height of 51 comes back as the lower inset.
    EXPECT_EQ(cell->convertRect(cell->bounds(), nullptr), QRectF(85, 64 + 85, 150, 150));
    EXPECT_EQ(screen->gridView()->tableView().contentInset(), QMarginsF(0, 64, 0, 51));
    changeSkin("Night");
    EXPECT_EQ(hand.find<GridViewCell>(), cell);

    screen->gridView()->tableView().setContentOffset({0, 100});
    screen->titleLabelClicked();
    hand.wait(500);
    // With an upper inset of 64, the top of the content lies at -64 and not at 0.
    EXPECT_EQ(screen->gridView()->tableView().contentOffset().y(), -64);
}

TEST_F(ContentScreens, ACollectionReloadsWithANewSkinUnlessItIsToldNotTo) {
    struct Tiles : RaCollectionViewController {
        int numberOfItems(UICollectionView &, int) override { return 1; }
        ItemPtr cellForItem(UICollectionView &view, IndexPath) override {
            ++made;
            return view.dequeue<UICollectionReusableView>();
        }
        int made = 0;
    };
    const auto screen = make<Tiles>();
    stage.push(screen);
    const auto tile = hand.find<UICollectionReusableView>();
    EXPECT_EQ(tile->convertPoint({}, nullptr).y(), 64);
    for (const bool reloads : {true, false}) {
        screen->reloadCollectionViewWhenThemeChange = reloads;
        screen->made = 0;
        changeSkin(reloads ? "Night" : "Day");
        hand.wait(50);
        // There is one item, so a reload makes one cell, and the bool compares as 1 or 0.
        EXPECT_EQ(screen->made, reloads);
        EXPECT_EQ(screen->collectionView()->background().color(), currentTheme()->backgroundColor());
    }
}

TEST_F(ContentScreens, ACollectionScreenDoesWithoutALayout) {
    struct Bare : RaCollectionViewController {
        std::shared_ptr<UICollectionViewLayout> layoutForCollectionView() override { return nullptr; }
    };
    const auto screen = make<Bare>();
    stage.push(screen);
    // The collection view is null here, so neither the new skin nor the touch may rely on it.
    changeSkin("Night");
    swipe(20, 300);
    EXPECT_EQ(screen->collectionView(), nullptr);
}

TEST_F(ContentScreens, AGuideCanBeLeftOnlyPastItsLastPage) {
    const auto guide = PageGuideController::unseenGuide(PageGuideController::Guide::FirstRun);
    Lifetime alive;
    int ends = 0;
    guide->operationBlock = {alive, [&] { ++ends; }};
    stage.push(guide);
    hand.save("guide");
    // Starting at 20 the finger goes right, to 300, and pages back; starting at 300 it goes left,
    // to 20, and pages on. The first swipe finds no page before page 0 and must not close the
    // guide.
    for (const auto &[from, page] : {std::pair(20, 0), {300, 1}, {300, 2}, {20, 1}, {300, 2}}) {
        swipe(from, 320 - from);
        ASSERT_EQ(stage.stack()->topViewController(), guide);
        EXPECT_EQ(hand.find<UIPageControl>()->currentPage(), page);
    }
    const Reader reader(*stage.window, hand);
    swipe(20, 300);
    EXPECT_NE(reader.heard.join(' '), "") << "of the page that has come";
    // The swipe before went back to page 1, so the first of these only returns to page 2; the
    // second goes past it and ends the guide.
    swipe(300, 20);
    swipe(300, 20);
    EXPECT_NE(stage.stack()->topViewController(), guide);
    EXPECT_EQ(ends, 1);
}

TEST_F(ContentScreens, EachGuideIsShownOnceAndLeavesOtherFlagsAlone) {
    using Guide = PageGuideController::Guide;
    changeSetting("GuideViewFlags", 0x800);
    for (const auto guide : {Guide::FirstRun, Guide::SoundEffects, Guide::MusicCircle}) {
        EXPECT_TRUE(PageGuideController::unseenGuide(guide));
        TemporaryHome::restart();
        deviceFacts().isPad = false;
        EXPECT_FALSE(PageGuideController::unseenGuide(guide));
    }
    // 0x1c00 is the 0x800 from the start with 0x400 and 0x1000 added.
    EXPECT_EQ(settingOrDefault("GuideViewFlags", 0), 0x1c00);
}

} // namespace
