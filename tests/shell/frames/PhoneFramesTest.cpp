/*
 * Drives the phone's main frame from the guides of a first start to its tabs, the side bar, the
 * home with its entries and the player that may turn. start() puts the main frame into a
 * navigation controller and hands it a splash, or none. Most tests go through
 * startAfterTheGuides(), since the guides would otherwise lie over the home and take the first
 * taps. The settings outlive the frames within a test, so a second start() finds the guides
 * already seen.
 */
#include "FramesFixture.h"
#include "account/ProfileNotices.h"
#include "account/favourites/ListCollector.h"
#include "account/favourites/SongsCollector.h"
#include "downloads/DownloadQueue.h"
#include "foundation/settings/GuideFlags.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/storage/SettingsDictionary.h"
#include "library/LibraryServices.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controls/MenuButton.h"
#include "screen-framework/PageGuideController.h"
#include "screen-framework/SidebarSlide.h"
#include "shell/frames/GestureGuideController.h"
#include "shell/frames/MyHomeEntryView.h"
#include "shell/frames/NMainFrameController.h"
#include "shell/frames/NRaNavigationController.h"
#include "shell/frames/UserAvatarView.h"
#include "support/Reader.h"
#include "support/TaggedSong.h"
#include "ui-kit/NetworkSwitch.h"

namespace {

using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::SizeIs;

class PhoneFrames : public FramesFixture {
protected:
    PhoneFrames() : FramesFixture(Idiom::Phone) {}

    // Without a splash the controller gets a null one and shows none. The callbacks are set before
    // the controller enters the window, as both are needed while it comes up.
    void start(const ScreenPtr &splash = nullptr) {
        mainFrame = make<NMainFrameController>();
        mainFrame->didFirstAppear = {Unowned, [this] { ++secondStages; }};
        const auto root = make<NRaNavigationController>(mainFrame);
        root->makeSplash = [splash] { return splash; };
        window->setRootViewController(root);
        settle();
    }
    // Both guides are dealt with before start(), because the frames look for unseen ones as they
    // come up. The returned guide itself isn't needed.
    void startAfterTheGuides() {
        markGuideAsSeen(GuideFlag::SideBar);
        EXPECT_TRUE(PageGuideController::unseenGuide(PageGuideController::Guide::FirstRun));
        start();
    }
    void swipe(QPointF from, QPointF to) {
        hand.fling(from, to);
        settle();
    }
    void goBack() {
        stack()->popViewControllerAnimated(false);
        settle();
    }
    std::shared_ptr<MyHomeEntryView> entry(const QString &title) { return hand.find<MyHomeEntryView>(title); }

    std::shared_ptr<NMainFrameController> mainFrame;
};

TEST_F(PhoneFrames, TheFirstStartLeadsThroughTheGuidesOnce) {
    // A foreign bit, set beforehand to see that marking a guide keeps it: 0x800 with the side
    // bar's 0x2000 makes the 0x2800 below.
    changeSetting("GuideViewFlags", 0x800);
    start(make<Blank>("splash", diary));
    for (int page = 0; page < 3; ++page)
        swipe({280, 300}, {40, 300});
    EXPECT_THAT(diary, IsEmpty()) << "the guide stands in the splash's place";
    hand.save("phone-hint");
    ASSERT_TRUE(hand.sees("点这里打开菜单"));
    // The hint still lies over the main frame, so its first appearance has not been reported.
    EXPECT_EQ(secondStages, 0);

    tapAndSettle(*mainFrame->livelyButton());
    EXPECT_FALSE(hand.sees("点这里打开菜单"));
    EXPECT_TRUE(mainFrame->sidebarSlide()->isOpen());
    EXPECT_EQ(sharedSettingsDictionary()->value("GuideViewFlags").toUInt(), 0x2800u);
    EXPECT_EQ(secondStages, 1);
    EXPECT_EQ(firstAppearances, 1);
    hand.save("phone-side-bar");

    start(make<Blank>("splash", diary));
    EXPECT_EQ(topTitle(), "splash");
    // The new main frame lies under the splash and hasn't counted yet. It counts when the splash
    // goes, and not again after "other": 1 + 1 = 2.
    EXPECT_EQ(secondStages, 1);
    goBack();
    EXPECT_TRUE(mainFrame->isFront());
    push(make<Blank>("other", diary));
    goBack();
    EXPECT_EQ(secondStages, 2);
}

TEST_F(PhoneFrames, TapsAloneLeadThroughTheGuides) {
    start();
    // A tap on the page itself turns it, as the button does on the next one.
    tapAndSettle(QPointF(160, 300));
    tapAndSettle("下一页");
    // On the last page there is nothing left to skip.
    EXPECT_FALSE(hand.sees("跳过"));
    tapAndSettle("知道了");
    tapAndSettle("本地音乐");
    EXPECT_TRUE(mainFrame->isFront()) << "the tap ends the hint, and opens nothing";
    EXPECT_FALSE(mainFrame->sidebarSlide()->isOpen());
    EXPECT_TRUE(hasSeenGuide(GuideFlag::SideBar));
    EXPECT_EQ(secondStages, 1);

    push(PageGuideController::unseenGuide(PageGuideController::Guide::MusicCircle));
    tapAndSettle("跳过");
    EXPECT_TRUE(mainFrame->isFront());
}

TEST_F(PhoneFrames, EscapeLeavesTheGuides) {
    start();
    // The first Escape leaves the pages, but the hint is still in front. The second ends the hint,
    // which then counts as seen.
    for (const bool isFront : {false, true}) {
        hand.key(Qt::Key_Escape);
        settle();
        EXPECT_EQ(mainFrame->isFront(), isFront);
    }
    EXPECT_TRUE(hasSeenGuide(GuideFlag::SideBar));
}

TEST_F(PhoneFrames, PushedScreensCountUnderTheirTab) {
    startAfterTheGuides();
    for (const auto &[tab, module] :
         {std::pair{"我的", "my"}, {"搜索", "search"}, {"在线", "find_music"}, {"发现", "discovery"}}) {
        tapAndSettle(tab);
        push(make<Blank>("other", diary));
        // The blank names no module, so the answer comes from the tab under which it was pushed.
        EXPECT_EQ(stack()->topViewController()->statModule(), module);
        goBack();
    }
    // The diary also holds the notes of the "other" screens, hence a superset. The first tab is
    // missing because the home is no blank and takes no notes.
    EXPECT_THAT(diary, IsSupersetOf({"search*", "online*", "timeline 2/0*"}));
}

TEST_F(PhoneFrames, AScreenReaderHearsWhichTabIsOpen) {
    startAfterTheGuides();
    Reader reader(*window, hand);
    const auto isOpen = [&](const char *tab) {
        // A tab that isn't found counts as not open.
        auto *found = reader.find(Bundle::text(tab), QAccessible::RadioButton);
        return found && found->state().checked;
    };
    EXPECT_TRUE(isOpen("My"));
    EXPECT_FALSE(isOpen("Online"));
    reader.press(*reader.find(Bundle::text("Online"), QAccessible::RadioButton));
    EXPECT_TRUE(isOpen("Online"));
    EXPECT_FALSE(isOpen("My"));
}

TEST_F(PhoneFrames, AScreenReaderGoesIntoTheMenuAndBack) {
    startAfterTheGuides();
    mainFrame->canvasView()->add<UILabel>(mainFrame->canvasView()->bounds())->setText("Home");
    Reader reader(*window, hand);
    // Looks at what has the focus in the window. The name may go on after the expected words, so
    // its beginning is enough.
    const auto isAt = [&](const QString &name) {
        auto *thing = reader.window()->focusChild();
        return thing && Reader::nameOf(*thing).startsWith(name);
    };
    reader.press(Bundle::text("Spoken Menu"));
    hand.wait(500);
    EXPECT_TRUE(isAt(Bundle::text("Spoken Account"))) << qPrintable(reader.heard.join(u" | "));
    const auto effects = Bundle::text("sidebarmenu eq");
    reader.press(effects);
    settle();
    // The first Escape closes the effects and returns to their entry, as the menu is still open
    // behind them. The second closes the menu and returns to the button that opened it.
    for (const auto &place : {effects, Bundle::text("Spoken Menu")}) {
        hand.key(Qt::Key_Escape);
        hand.wait(500);
        EXPECT_TRUE(isAt(place)) << qPrintable(reader.heard.join(u" | "));
    }
    reader.press(Bundle::text("Spoken Menu"));
    // Asks for a button by its role, in case something else bears the same name.
    reader.press(*reader.find(Bundle::text("Spoken Close"), QAccessible::Button));
    hand.wait(500);
    EXPECT_TRUE(isAt(Bundle::text("Spoken Menu"))) << qPrintable(reader.heard.join(u" | "));
}

TEST_F(PhoneFrames, TheSideBarOpensOneScreenAtATime) {
    startAfterTheGuides();
    tapAndSettle(*mainFrame->livelyButton());
    EXPECT_EQ(mainFrame->livelyButton()->style(), MenuButton::Style::Open);
    changeSetting("NewMarkers", 1);
    // The place is taken once, because the entry may be on its way out by the second tap.
    const auto effects = Hand::middleOf(*hand.find("音效"));
    hand.tap(effects);
    // Comes before anything has settled, yet must not push a second screen: the stack holds the
    // main frame and the effects.
    hand.tap(effects);
    settle();
    EXPECT_THAT(stack()->viewControllers(), SizeIs(2));
    EXPECT_EQ(topTitle(), "effects");
    EXPECT_TRUE(stack()->topViewController()->themeInsensitive);
    // Opening the effects adds their bit and keeps the one that was there: 0x1 with 0x20 makes
    // 0x21.
    EXPECT_EQ(settingOrDefault("NewMarkers", 0).toInt(), 0x21);
    goBack();

    tapAndSettle("点击登录，体验更多");
    EXPECT_EQ(diary.back(), "login*");
    // The login is presented and not pushed, so goBack() would not close it.
    stack()->dismiss(false);
    logIn();
    tapAndSettle(QPointF(100, 46));
    EXPECT_EQ(topTitle(), "profile");
    goBack();
    tapAndSettle(*mainFrame->livelyButton());
    EXPECT_FALSE(hand.sees("音效"));
}

TEST_F(PhoneFrames, TheHomeOpensOnItsEntriesAndCanBePulledDown) {
    startAfterTheGuides();
    hand.save("phone-home");
    // From the top of the first entry to the bottom of the last one. The entries end 51 above the
    // window's lower edge: 568 - 51 = 517, and 480 - 51 = 429 in the shorter window, where they
    // shrink from 276 to 241.
    const auto entriesSpan = [&] {
        return std::pair(placeOf(*entry("本地音乐")).top(), placeOf(*entry("音乐圈")).bottom());
    };
    EXPECT_EQ(entriesSpan(), std::pair(517. - 276, 517.));
    // The finger stays down, so the check sees the entries during the drag and not after they have
    // sprung back.
    hand.press({160, 400});
    hand.moveTo({160, 200});
    EXPECT_EQ(entriesSpan().second, 517) << "they go no higher";
    hand.lift();
    settle();

    // Noted before the pull, since the switch is gone afterwards and can't be asked for its place.
    const auto corner = Hand::middleOf(*hand.find<NetworkSwitch>());
    swipe({160, 120}, {160, 500});
    hand.save("phone-home-pulled");
    EXPECT_FALSE(hand.find<NetworkSwitch>());
    tapAndSettle(corner);
    EXPECT_EQ(topTitle(), "backgrounds");
    goBack();
    // The wheel takes back what the swipe has pulled down, and the switch returns.
    window->wheelTurned({160, 300}, {0, 400}, false);
    settle();
    EXPECT_TRUE(hand.find<NetworkSwitch>());

    changeSkin("Night");
    hand.save("phone-home-night");
    resize(320, 480);
    EXPECT_EQ(entriesSpan(), std::pair(429. - 241, 429.));
    resize(568, 320);
    EXPECT_EQ(placeOf(*entry("本地音乐")), QRectF(0, 64, 568, 53));
    hand.save("phone-home-lying");
}

TEST_F(PhoneFrames, TheHomeCountsTheSongsAndTellsWhenThereAreNone) {
    startAfterTheGuides();
    tapAndSettle("还没有歌曲，点这里添加");
    EXPECT_TRUE(hand.sees("选择音乐文件夹"));
    hand.save("phone-first-start");
    goBack();
    writeSong(Home::documents() + "/a.mp3", {"Morning", "Anna"});
    EXPECT_TRUE(RunLoop::runUntil([&] {
        hand.wait(500);
        // Looking for the count has to lead to the same entry as looking for the title; a "1"
        // elsewhere would not do.
        return hand.find<MyHomeEntryView>("1") == entry("本地音乐") && !hand.sees("还没有歌曲，点这里添加");
    }));
}

TEST_F(PhoneFrames, NewsAreMarkedUnlessTheUserHasSeenThem) {
    int lists = 0;
    // The hook reads a local variable and would outlive it, so the last line of the test puts
    // another in its place.
    libraryServices().collectedListCount = [&] { return lists; };
    // The count has to change before the notice, as the home asks for it when the notice comes.
    const auto listsBecome = [&](int count) {
        lists = count;
        Notices::ListCollectionChanged.post();
    };
    startAfterTheGuides();
    const auto favourites = entry("收藏歌单");
    listsBecome(0);
    EXPECT_FALSE(favourites->isMarked());
    listsBecome(12);
    EXPECT_TRUE(favourites->isMarked());
    EXPECT_EQ(hand.find<MyHomeEntryView>("12"), favourites);
    tapAndSettle(*favourites);
    // The lists are open, so the user sees the change and needs no mark.
    listsBecome(13);
    EXPECT_FALSE(favourites->isMarked()) << "their screen is open";
    goBack();
    // Fewer than the 13 before, and marked all the same: a change counts, not just a growth. With
    // none left the mark goes.
    listsBecome(1);
    EXPECT_TRUE(favourites->isMarked());
    listsBecome(0);
    EXPECT_FALSE(favourites->isMarked());

    Notices::NewDownloadSongCount.post(3);
    EXPECT_TRUE(entry("我的下载")->isMarked());
    EXPECT_TRUE(hand.sees("已添加3个下载任务"));
    libraryServices().collectedListCount = [] { return 0; };
}

TEST_F(PhoneFrames, TheHomeFollowsTheLogIn) {
    startAfterTheGuides();
    // Nobody has asked for news, as there is no user yet.
    EXPECT_FALSE(circleNews);
    logIn();
    EXPECT_TRUE(hand.sees("Anna"));
    circleNews(true);
    EXPECT_TRUE(entry("音乐圈")->isMarked());
    EXPECT_FALSE(circleNews) << "one answer is enough";

    QImage photo(90, 90, QImage::Format_RGB32);
    photo.fill(Qt::red);
    // The folder's path has to end in a slash, since the name is simply added to it.
    ASSERT_TRUE(photo.save(RaUser::currentActiveUser().ensureUserFolder() + "avatar.jpg"));
    Notices::NotificationUserAvatarChanged.post();
    // The size is compared and not the colour, which a JPEG doesn't keep exactly.
    EXPECT_EQ(hand.find<UserAvatarView>()->image().pixels().size(), photo.size());

    RaUser::logoutCurrentUser();
    // The mark belonged to the user who has left.
    EXPECT_FALSE(entry("音乐圈")->isMarked());
    tapAndSettle("登录/注册");
    EXPECT_EQ(diary.back(), "login*");
    stack()->dismiss(false);
}

TEST_F(PhoneFrames, OnlyThePlayerTurns) {
    startAfterTheGuides();
    // Tells whether the window has really ended up in the asked direction. A refused turn leaves
    // its bounds as they were.
    const auto turnsTo = [&](Orientation orientation) {
        window->turnTo(orientation);
        settle();
        return (window->bounds().width() > window->bounds().height()) == isLandscape(orientation);
    };
    // The home stays upright. The same turn works below, once the player is in front.
    EXPECT_FALSE(turnsTo(Orientation::LandscapeRight));
    tapAndSettle(*hand.find<BlankBar>());
    EXPECT_TRUE(turnsTo(Orientation::LandscapeRight));
    EXPECT_EQ(player->lies, true);
    EXPECT_EQ(placeOf(*player->view()), QRectF(0, 0, 568, 320));

    changeSetting("LandscapeLocked", "YES");
    // The lock holds the player as it lies, so even the way back to upright is refused.
    EXPECT_FALSE(turnsTo(Orientation::Portrait));
    changeSetting("LandscapeLocked", "");
    EXPECT_TRUE(turnsTo(Orientation::Portrait));
}

TEST_F(PhoneFrames, AGestureGuideGoesWithTheSwipeThatItTeaches) {
    startAfterTheGuides();
    // The first two guides teach a swipe across, the last one a swipe down.
    for (const auto guide : {GuideFlag::SwitchTabs, GuideFlag::ClosePage, GuideFlag::BackToList}) {
        const QPointF start(60, 150), across(300, 150), down(60, 520);
        const bool isVertical = guide == GuideFlag::BackToList;
        push(make<GestureGuideController>(guide));
        hand.save(QString("phone-gesture-%1").arg(static_cast<int>(guide)));
        // The wrong direction comes first: the guide stays and doesn't count as seen.
        swipe(start, isVertical ? across : down);
        EXPECT_FALSE(mainFrame->isFront());
        EXPECT_FALSE(hasSeenGuide(guide));
        swipe(start, isVertical ? down : across);
        EXPECT_TRUE(mainFrame->isFront());
    }
    // 0x2000 is the side bar's bit from the start, and 0xE0 holds the three bits that the loop has
    // added.
    EXPECT_EQ(sharedSettingsDictionary()->value("GuideViewFlags").toUInt(), 0x20E0u);
}

} // namespace
