#include "foundation/network/RaNetworkSwitcher.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "online-screens/OnlineStage.h"
#include "online-screens/home/MoreNewSongsController.h"
#include "online-screens/home/OMRadioController.h"
#include "online-screens/home/SongFirstPublicViewController.h"
#include "online-screens/lists/OMSongsController.h"
#include "online/OnlineMusicManager.h"
#include "platform/core/Bundle.h"
#include "playback/player/AuMusicPlayer.h"
#include "screen-framework/RaWebViewController.h"
#include "screen-framework/SharedScreens.h"
#include "ui-kit/scrolling/ContentLoadState.h"

namespace {

using OnlineHome = SongFirstPublicViewController;
using TileMark = ImageCollectionCell::Mark;

class HomeStage : public OnlineStage {
public:
    using OnlineStage::OnlineStage;

    std::shared_ptr<OnlineHome> showHome() {
        const auto screen = make<OnlineHome>();
        show(screen);
        return screen;
    }
    // The order is Posters, FirstPublics, Rank, Categories. Comparing the result with
    // std::vector(4, state) therefore demands that all four sections agree.
    static std::vector<LoadState> statesOf(const OnlineHome &screen) {
        return {screen.stateOf(OnlineHome::Posters), screen.stateOf(OnlineHome::FirstPublics),
                screen.stateOf(OnlineHome::Rank), screen.stateOf(OnlineHome::Categories)};
    }
    // True once no section is Loading, which includes sections that failed, so callers still have
    // to check the states themselves.
    static bool endsLoading(const OnlineHome &screen) {
        return RunLoop::runUntil(
            [&] { return std::ranges::count(statesOf(screen), LoadState::Loading) == 0; });
    }
    // Tile screens have one state, read from their content view. The home screen is an
    // OnlineTilesController too, but overload resolution picks the version above for it, which
    // looks at each section.
    static bool endsLoading(const OnlineTilesController &screen) {
        return RunLoop::runUntil(
            [&] { return contentLoadState(*screen.contentView()) != LoadState::Loading; });
    }
    // Looks at the load views on display instead of at a controller, so it serves screens of
    // different types. A screen with no load view at all passes, because the count is then 0.
    bool showsNoLoad() {
        return RunLoop::runUntil([&] {
            return std::ranges::count(hand.findAll<RaContentLoadView>(), LoadState::Loading,
                                      &RaContentLoadView::state) == 0;
        });
    }
    void tapTile(const OnlineTilesController &screen, IndexPath path) {
        // Called for its effect, not its result: it gets the grid laid out, so that the item at
        // this path exists before the scroll. The second call does the same for the new position,
        // because cellAt() is dereferenced and needs a cell there.
        hand.findAll();
        screen.collectionView()->scrollToItem(path, ScrollPosition::Middle, false);
        hand.findAll();
        hand.tap(*screen.collectionView()->cellAt(path));
        settle();
    }
    template <class Screen>
    static std::shared_ptr<Screen> top() {
        // Null when the top screen is of another type, so tests assert the result before they
        // dereference it.
        return std::dynamic_pointer_cast<Screen>(stack()->topViewController());
    }
};

TEST(OnlineHome, ShowsItsFourSectionsAndOpensWhatIsTapped) {
    for (const auto idiom : {Stage::Idiom::Pad, Stage::Idiom::Phone}) {
        const bool isPad = idiom == Stage::Idiom::Pad;
        const QString name = isPad ? "pad" : "phone";
        HomeStage on(idiom);
        QStringList opened;
        // Replaces the shared factory with one that only records the id, so home stays on top and
        // the next tile can be tapped directly.
        sharedScreens().post = [&](const QString &id, bool, const QString &) {
            opened.append(id);
            return nullptr;
        };
        sharedScreens().timeline = [&](const Timeline &posts) {
            opened.append(QString("timeline %1").arg(posts.exposedContentType));
            return nullptr;
        };
        const auto home = on.showHome();
        ASSERT_TRUE(on.endsLoading(*home));
        EXPECT_EQ(on.statesOf(*home), std::vector(4, LoadState::Loaded));
        on.save("home-" + name);
        on.hand.findAll(); // the grid counts its items when it is laid out
        // FirstPublics holds 8 items on the pad (0 to 7) and 6 on the phone (0 to 5). The last of
        // them leads to the new-songs screen, as the tap further down checks.
        const int last = isPad ? 7 : 5;
        EXPECT_EQ(home->collectionView()->numberOfItems(OnlineHome::FirstPublics), last + 1);

        on.hand.tap(*on.hand.find<FocusImageFrame>());
        on.settle();
        ASSERT_TRUE(on.top<RaWebViewController>());
        EXPECT_EQ(on.top<RaWebViewController>()->requestURLString, on.service.url("/pages/albums/501"));
        on.back();
        // Moves on to the second poster (index 1). Unlike the first, which opened a web page, it
        // goes through the post hook and leaves "502" in the record.
        on.hand.find<FocusImageFrame>()->switchToFocusImage(1);
        on.settle();
        on.hand.tap(*on.hand.find<FocusImageFrame>());
        on.tapTile(*home, {OnlineHome::FirstPublics, 0});
        on.tapTile(*home, {OnlineHome::Categories, 0});
        on.save("home-end-" + name);
        // In order of the taps: "502" from the second poster, "505" from the first FirstPublics
        // tile, "timeline 1" from the first category. The first poster left no entry, as it opened
        // a web view.
        EXPECT_EQ(opened, QStringList({"502", "505", "timeline 1"}));

        on.tapTile(*home, {OnlineHome::FirstPublics, last});
        EXPECT_TRUE(on.top<MoreNewSongsController>());
        on.save("weekly-" + name);
        on.back();

        on.tapTile(*home, {OnlineHome::Rank, 1});
        ASSERT_TRUE(on.top<OMSongsController>());
        EXPECT_EQ(on.top<OMSongsController>()->onlineList()->list_id, 292);
        EXPECT_EQ(on.top<OMSongsController>()->statOrigin, "rank");
        on.back();

        // Both idioms must end at the same grid of six lists, though the tile sits at a different
        // index.
        on.tapTile(*home, {OnlineHome::Rank, isPad ? 6 : 5}); // on the pad a tile without a chart
        ASSERT_TRUE(on.top<OMSongGridController>());
        EXPECT_EQ(on.top<OMSongGridController>()->contentArray().size(), 6);
        on.save("charts-" + name);
        on.back();

        on.tapTile(*home, {OnlineHome::Categories, 5});
        EXPECT_TRUE(on.top<OMRadioController>());
        on.back();
    }
}

TEST(OnlineHome, EverySectionEndsItsLoadAndATapTriesAllThatFailed) {
    // However the service fails, the sections must end in the same state, NetworkDisabled, and
    // none may stay Loading.
    for (const auto trouble : {Trouble::Failing, Trouble::Cut, Trouble::ErrorPage, Trouble::Refusing}) {
        SCOPED_TRACE(static_cast<int>(trouble));
        HomeStage on(Stage::Idiom::Phone);
        on.service.setTrouble(trouble);
        const auto home = on.showHome();
        ASSERT_TRUE(on.endsLoading(*home));
        EXPECT_EQ(on.statesOf(*home), std::vector(4, LoadState::NetworkDisabled));
        on.save("home-failed");

        // Lifts the trouble for one path only. A single tap then has to bring back FirstPublics,
        // while Rank, which asks "/orvan", fails again. This shows that each section keeps a state
        // of its own.
        on.service.setTrouble(Trouble::None, "/recomm");
        on.hand.tap(Bundle::text("oh load failed"));
        ASSERT_TRUE(on.endsLoading(*home));
        EXPECT_EQ(home->stateOf(OnlineHome::FirstPublics), LoadState::Loaded);
        EXPECT_EQ(home->stateOf(OnlineHome::Rank), LoadState::NetworkDisabled);

        on.service.setTrouble(Trouble::None);
        auto &pull = RaPullState::of(*home->collectionView());
        // Starts a refresh as a pull would. With no trouble left, it must bring in the sections
        // that were still failed.
        pull.hangTheViewUp(PullType::Refresh);
        ASSERT_TRUE(on.endsLoading(*home));
        EXPECT_EQ(on.statesOf(*home), std::vector(4, LoadState::Loaded));
        on.settle();
        // After a refresh that succeeded the strip is back at Pulling once things settle; a failed
        // one ends as Failed, as the next test checks.
        EXPECT_EQ(pull.pullToRefreshState(), PullState::Pulling);
    }
}

TEST(OnlineHome, WhatIsShownStaysUntilARefreshHasBroughtMore) {
    HomeStage on(Stage::Idiom::Phone);
    const auto home = on.showHome();
    ASSERT_TRUE(on.endsLoading(*home));
    on.settle();
    // Whole means that the posters are there, no load view covers a section, and FirstPublics has
    // the phone's 6 items.
    const auto isWhole = [&] {
        return on.hand.find<FocusImageFrame>() && !on.hand.find<RaContentLoadView>() &&
               home->collectionView()->numberOfItems(OnlineHome::FirstPublics) == 6;
    };
    EXPECT_TRUE(isWhole());
    on.service.setTrouble(Trouble::Failing);
    auto &pull = RaPullState::of(*home->collectionView());
    pull.hangTheViewUp(PullType::Refresh);
    // Checked right after the refresh starts and again after it has failed: neither moment may
    // clear the sections or put a load view in their place.
    EXPECT_TRUE(isWhole());
    ASSERT_TRUE(on.endsLoading(*home));
    EXPECT_TRUE(isWhole());
    EXPECT_EQ(pull.pullToRefreshState(), PullState::Failed);
}

TEST(OnlineHome, TheChartsTakeNoOtherList) {
    HomeStage on;
    // Holds back the real answer for the charts, so that Rank is still Loading when the notice
    // below arrives.
    on.service.setTrouble(Trouble::Slow, "/orvan");
    const auto home = on.showHome();
    // A successful answer to a request for list 200, posted by hand. Rank must stay Loading, so
    // the section has to match the request and not take whatever sub-lists come by.
    Notices::OMMessage_GetSubSongListById.post({{RequestType::SubLists, 200}, true, {on.list(301)}});
    EXPECT_EQ(home->stateOf(OnlineHome::Rank), LoadState::Loading);
    on.service.setTrouble(Trouble::None, "/orvan");
    ASSERT_TRUE(on.endsLoading(*home));
    EXPECT_EQ(home->stateOf(OnlineHome::Rank), LoadState::Loaded);
}

TEST(OnlineHome, WaitsForWiFiInOnlyWiFiMode) {
    HomeStage on;
    // Both the mode and the cellular network are set before the screen is made, so that its very
    // first load meets them.
    RaNetworkSwitcher::shared().setOnlyWifiMode(true);
    on.networkIs(NetworkStatus::ReachableViaWWAN);
    const auto home = on.showHome();
    EXPECT_EQ(contentLoadState(*home->contentView()), LoadState::NoWiFi);
    // The request must not go out at all; sending it and dropping the answer would fail here.
    EXPECT_TRUE(on.service.calls("/recomm").isEmpty());

    // No tap follows: the change to Wi-Fi alone has to start the load.
    on.networkIs(NetworkStatus::ReachableViaWiFi);
    ASSERT_TRUE(on.endsLoading(*home));
    EXPECT_EQ(on.statesOf(*home), std::vector(4, LoadState::Loaded));
    EXPECT_TRUE(on.hand.sees(Bundle::text("New Song First Public")));
}

TEST(OnlineHome, WithoutAServiceEachScreenSaysSoOnce) {
    HomeStage on;
    for (const QString &name : on.service.configuration().keys())
        ServiceConfiguration::setValue(name, "");
    // Kept in a variable because its expected text differs from that of the other screens.
    const ScreenPtr search = sharedScreens().searchHome();
    for (const ScreenPtr &screen :
         {sharedScreens().onlineHome(), search, sharedScreens().radio(on.list(70)),
          sharedScreens().songListGrid(on.list(200)), ScreenPtr(make<MoreNewSongsController>())}) {
        on.show(screen);
        auto texts = on.hand.texts();
        // Takes out one occurrence of the header title, so the comparison below allows exactly one
        // further text. A message shown twice would fail.
        texts.removeOne(std::static_pointer_cast<NBaseFrameController>(screen)->headerTitle());
        EXPECT_EQ(texts,
                  QStringList{Bundle::text(screen == search ? "search own songs" : "no service set up")});
    }
}

TEST(OnlineHome, SurvivesALyingServiceAndBeingLeftWhileItLoads) {
    HomeStage on(Stage::Idiom::Phone);
    // All rounds share one stage, so what a screen leaves behind in one round is still around in
    // the next.
    for (const auto trouble : {Trouble::Slow, Trouble::Hostile, Trouble::Hostile, Trouble::Hostile}) {
        on.service.setTrouble(trouble);
        for (const ScreenPtr &screen :
             {sharedScreens().onlineHome(), sharedScreens().searchHome(), sharedScreens().radio(on.list(70)),
              sharedScreens().songListGrid(on.list(200)), ScreenPtr(make<MoreNewSongsController>())}) {
            on.push(screen);
            screen->initViewInfos();
            // In the Slow round the screens are left while they still load, so only the Hostile
            // rounds demand that no load view is left Loading.
            EXPECT_TRUE(trouble == Trouble::Slow || on.showsNoLoad());
            on.back();
        }
    }
}

TEST(NewSongs, AllPagesComeOnceAndAWeekGoesOnOverThem) {
    HomeStage on;
    // Page p answers with weeks 10 - p and 9 - p: page 1 has 9 and 8, page 2 has 8 and 7, page 3
    // has 7 and 6. Weeks 8 and 7 are thus split across two pages.
    on.service.serve("/recomm/new_songs_more", [](stand_in::Call &call) {
        const int page = call.integer("page");
        const auto song = [](int week) {
            return QVariantMap{{"title", "a"}, {"year", 2015}, {"week", week}};
        };
        return stand_in::success(QVariantList{song(10 - page), song(9 - page)}, {{"pages", 3}});
    });
    // The first load fails, so page 1 has to be asked for a second time.
    on.service.setTrouble(Trouble::Failing, "/recomm/");
    const auto weeks = on.open<MoreNewSongsController>();
    ASSERT_TRUE(on.endsLoading(*weeks));
    on.service.setTrouble(Trouble::None, "/recomm/");
    on.hand.tap(Bundle::text("oh load failed"));
    for (int page = 1; page <= 3; ++page) {
        // Each page adds one new week to the two of page 1, so after page p there are p + 1
        // albums: 2, 3 and then 4.
        ASSERT_TRUE(RunLoop::runUntil([&] { return weeks->albums().size() > page; }));
        // Asked twice in a row, so the second call must not fetch the same page again. After page
        // 3 neither call may fetch, because the service reports 3 pages.
        weeks->willPullToLoadMore();
        weeks->willPullToLoadMore();
    }

    QStringList pages;
    for (const auto &call : on.service.calls("/recomm/"))
        pages.append(call.query["page"]);
    // Page 1 appears twice for the failed attempt and the tap; every other page appears once.
    EXPECT_EQ(pages.join(' '), "1 1 2 3");
    QStringList shown;
    for (const auto &week : weeks->albums())
        shown.append(QString("%1:%2").arg(week.week).arg(week.singSongs.size()));
    // Weeks 8 and 7 have 2 songs each, one from either page, which shows that a week is continued
    // and not started anew.
    EXPECT_EQ(shown.join(' '), "9:1 8:2 7:2 6:1");
    EXPECT_TRUE(on.hand.sees("09"));
}

TEST(SongGrid, EachKindOfListEndsItsLoadAndCanBeTriedAgain) {
    for (const int type : {OnlineListType::Category, OnlineListType::CategoryIndex,
                           OnlineListType::RadioChannel, OnlineListType::RadioTag})
        for (const bool hasNetwork : {true, false}) {
            SCOPED_TRACE(type);
            HomeStage on(Stage::Idiom::Phone);
            const auto list = on.list(stand_in::SongListsId);
            // Set before the screen opens, so one catalogue list can stand for every kind.
            list->type = type;
            on.service.setTrouble(Trouble::ErrorPage);
            if (!hasNetwork)
                on.networkIs(NetworkStatus::NotReachable);
            const auto grid = on.open<OMSongGridController>(list);
            ASSERT_TRUE(on.endsLoading(*grid));

            on.service.setTrouble(Trouble::None);
            on.networkIs(NetworkStatus::ReachableViaWiFi); // which is another attempt
            // With the network there all along, the status set above is no change, so only a tap
            // makes the screen try again.
            if (hasNetwork)
                on.hand.tap(Bundle::text("oh load failed"));
            ASSERT_TRUE(on.endsLoading(*grid));
            ASSERT_FALSE(grid->contentArray().isEmpty());
            EXPECT_TRUE(on.hand.sees(grid->contentArray().first()->title));
        }
}

// The fixture is itself the stage, so each test gets a fresh one, and the helpers can be called
// without an object.
class Radio : public testing::Test, public HomeStage {
protected:
    // Also called from within a test, to open a second radio screen after the first was left.
    void SetUp() override {
        radio = open<OMRadioController>(list(70));
        ASSERT_TRUE(endsLoading(*radio));
    }
    TileMark markOf(const QString &channel) { return hand.find<ImageCollectionCell>(channel)->mark(); }
    // Both must agree at the same moment. A status other than Playing expects the Paused mark.
    bool comesToBe(PlaybackStatus status) { // the player, and the mark of the second channel
        return RunLoop::runUntil([&] {
            hand.wait(1);
            return player.playbackStatus() == status &&
                   markOf("快乐") ==
                       (status == PlaybackStatus::Playing ? TileMark::Playing : TileMark::Paused);
        });
    }

    std::shared_ptr<OMRadioController> radio;
    AuMusicPlayer &player = AuMusicPlayer::sharedMusicPlayer();
};

TEST_F(Radio, PlaysTheChannelThatWasTappedLastAndPausesIt) {
    // Keeps the first channel's request open while the second is tapped.
    service.setTrouble(Trouble::Slow, "/vipradiosong");
    hand.tap("安静");
    hand.tap("快乐");
    EXPECT_EQ(markOf("安静"), TileMark::None);
    EXPECT_EQ(markOf("快乐"), TileMark::Loading);
    // The late answer for the first channel, posted by hand. It was given up for the second, so
    // nothing may reach the player.
    Notices::OMMessage_GetFMRadioSongs.post(
        {{RequestType::RadioSongs, radio->contentArray()[0]->list_id}, true, {song(1001)}});
    EXPECT_FALSE(player.currentMediaItem());

    service.setTrouble(Trouble::None, "/vipradiosong");
    ASSERT_TRUE(comesToBe(PlaybackStatus::Playing));
    const int channel = radio->contentArray()[1]->list_id;
    EXPECT_EQ(player.playList()->listid, channel);
    EXPECT_EQ(player.currentMediaItem()->onlineSongId(), stand_in::selection(channel, 50).first().id);

    hand.wait(500); // else it is a double click
    hand.tap("快乐");
    ASSERT_TRUE(comesToBe(PlaybackStatus::Paused));
    back();
    // A new screen has to take its mark from the player, since the tap was made on the old one.
    SetUp();
    EXPECT_EQ(markOf("快乐"), TileMark::Paused);
    save("radio");
    // Counted before the tap, because resuming a paused channel must not ask for its songs again.
    const auto asked = service.calls("/vipradiosong").size();
    hand.tap("快乐");
    ASSERT_TRUE(comesToBe(PlaybackStatus::Playing));
    EXPECT_EQ(service.calls("/vipradiosong").size(), asked);
}

TEST_F(Radio, AChannelThatFailsSaysSoAndOneThatIsLeftDoesNotStart) {
    service.setTrouble(Trouble::Failing, "/vipradiosong");
    hand.tap("安静");
    ASSERT_TRUE(RunLoop::runUntil([&] { return markOf("安静") == TileMark::None; }));
    hand.wait(300);
    EXPECT_TRUE(hand.sees(Bundle::text("Network not available")));

    service.setTrouble(Trouble::Slow, "/vipradiosong");
    hand.tap("快乐");
    back();
    service.setTrouble(Trouble::None, "/vipradiosong");
    // The answer to the very channel that was tapped. The radio member keeps the controller alive
    // after back(), so it is not destruction that stops the playback; a screen that was left must
    // not start it.
    Notices::OMMessage_GetFMRadioSongs.post(
        {{RequestType::RadioSongs, radio->contentArray()[1]->list_id}, true, {song(1001)}});
    EXPECT_FALSE(player.currentMediaItem());
}

} // namespace
