#include "foundation/network/RaNetworkSwitcher.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "online-screens/OnlineStage.h"
#include "online-screens/lists/IdsSongsController.h"
#include "online-screens/lists/OMPlazaController.h"
#include "online-screens/lists/OMSingerController.h"
#include "online-screens/lists/OMSongListController.h"
#include "online-screens/lists/OnlineAlbumController.h"
#include "online-screens/video/OMMVListController.h"
#include "online/OnlineMusicCache.h"
#include "platform/core/Bundle.h"
#include "playback/player/AuMusicPlayer.h"
#include "ui-kit/scrolling/ContentLoadState.h"

namespace {

using PagedScreen = std::shared_ptr<OnlineListController>;

// A search list is marked by its type and carries the text to look for as its title.
OnlineListPtr searchListFor(const QString &text) {
    const auto list = std::make_shared<OnlineListInfoModel>();
    list->type = OnlineListType::Search;
    list->title = text;
    return list;
}

// The path goes to setTrouble(), so that only this kind's requests are disturbed. As open is a
// plain function pointer, the lambdas in the table cannot capture anything and get the stage as an
// argument.
struct ListKindCase {
    const char *name;
    const char *path; // that it asks
    PagedScreen (*open)(OnlineStage &);
};
// The first two kinds open the same screen class; the type of the list decides which path is
// asked.
const ListKindCase AllListKinds[] = {
    {"songs", "/orvan",
     [](OnlineStage &on) -> PagedScreen { return on.open<OMSongsController>(on.list(301)); }},
    {"search", "/v2/songs/search",
     [](OnlineStage &on) -> PagedScreen {
         return on.open<OMSongsController>(searchListFor(stand_in::singers().first().name));
     }},
    {"plaza", "/new/plaza/",
     [](OnlineStage &on) -> PagedScreen { return on.open<OMPlazaController>(on.list(80)); }},
    {"repair", "/v2/songs/download",
     [](OnlineStage &on) -> PagedScreen {
         return on.open<IdsSongsController>(QList{1001, 1002, 1003});
     }},
    {"singers", "/orvan",
     [](OnlineStage &on) -> PagedScreen { return on.open<OMSingerController>(on.list(61)); }},
    {"categories", "/orvan",
     [](OnlineStage &on) -> PagedScreen { return on.open<OMSongListController>(on.list(210)); }},
    {"videos", "/orvan",
     [](OnlineStage &on) -> PagedScreen { return on.open<OMMVListController>(on.list(stand_in::VideosId)); }},
    {"albums", "/albums/search",
     [](OnlineStage &on) -> PagedScreen {
         return on.open<OnlineAlbumController>(searchListFor(stand_in::singers().first().name));
     }},
};

class ListLoading : public testing::Test, protected OnlineStage {
protected:
    static LoadState stateOf(const PagedScreen &screen) { return contentLoadState(*screen->contentView()); }
    [[nodiscard]] static bool reaches(const PagedScreen &screen, LoadState state) {
        return RunLoop::runUntil([&] { return stateOf(screen) == state; });
    }
    // The ASSERT ends only this helper, not the test that called it.
    void expectRows(const PagedScreen &screen) {
        ASSERT_TRUE(reaches(screen, LoadState::Loaded));
        EXPECT_FALSE(hand.findAll<UITableViewCell>().empty());
    }
    // An ASSERT that fails in a check returns from that check alone, so back() still runs and the
    // next kind follows. A check has to leave its own screen on top, since exactly one is popped.
    void forEachKind(const std::function<void(const ListKindCase &)> &check) {
        for (const auto &kind : AllListKinds) {
            SCOPED_TRACE(kind.name);
            // Otherwise an answer kept from an earlier case could fill the screen without a
            // request, and the trouble set on the path would never be met.
            OnlineMusicCache::sharedOnlineMusicCache().clearMemory();
            check(kind);
            back();
        }
    }

    // Past the last row, or the first.
    void pull(const PagedScreen &screen, PullType type) {
        auto &table = *screen->tableView();
        // Has the table laid out first, so that the content size read below is current.
        hand.findAll();
        // The offset at which the last row rests on the lower edge. With a content height of 2500,
        // a bottom inset of 50 and a visible height of 700 it is 1850.
        const double end =
            table.contentSize().height() + table.contentInset().bottom() - table.bounds().height();
        table.setContentOffset({0, type == PullType::LoadMore ? end : -table.contentInset().top()});
        // From the edge the finger moves on by 250 upwards to load more, or by 290 downwards to
        // refresh.
        hand.drag({600, 400}, {600, type == PullType::LoadMore ? 150.0 : 690.0});
    }
    [[nodiscard]] bool pullEnds(const PagedScreen &screen) {
        const auto &strips = RaPullState::of(*screen->tableView());
        const bool ended = RunLoop::runUntil([&] {
            // While the insets are at their base no strip is held open, and a fetch may not have
            // begun yet. Waiting before the states are read keeps that moment from being taken for
            // the end.
            hand.wait(strips.baseContentInsets() == screen->tableView()->contentInset() ? 300 : 0);
            return strips.pullToLoadMoreState() != PullState::Fetching &&
                   strips.pullToRefreshState() != PullState::Fetching;
        });
        // Settles after the result was taken, so callers find the table at rest whether or not the
        // pull ended.
        settle();
        return ended;
    }
};

TEST_F(ListLoading, AFailureEndsTheLoadAndATapTriesAgain) {
    const Trouble troubles[] = {Trouble::Failing, Trouble::ErrorPage, Trouble::Refusing, Trouble::Cut};
    std::size_t turn = 0;
    forEachKind([&](const ListKindCase &kind) {
        // The four troubles take turns over the eight kinds, so each one meets two kinds. As turn
        // is raised here, it is 1 during the first check, and only that one saves the "failed"
        // picture.
        service.setTrouble(troubles[turn++ % std::size(troubles)], kind.path);
        const auto screen = kind.open(*this);
        ASSERT_TRUE(reaches(screen, LoadState::NetworkDisabled));
        if (turn == 1)
            save("failed");
        service.setTrouble(Trouble::None, kind.path);
        hand.tap(Bundle::text("oh load failed"));
        expectRows(screen);
        save(kind.name);
    });
}

TEST_F(ListLoading, AScreenThatWasCoveredOrClosedWhileItLoadedIsNoneTheWorse) {
    forEachKind([&](const ListKindCase &kind) {
        service.setTrouble(Trouble::Slow, kind.path);
        // Only a weak pointer is kept, so the stack alone holds the screen. If it has expired
        // after back(), the request still under way does not keep it alive.
        const std::weak_ptr closed = kind.open(*this);
        back();
        EXPECT_TRUE(closed.expired());

        const auto screen = kind.open(*this);
        EXPECT_EQ(stateOf(screen), LoadState::Loading);
        // Covers the loading screen. The trouble is lifted while it is covered, and back() takes
        // away only the cover, after which the rows must come without a tap.
        open<NRaBaseViewController>();
        service.setTrouble(Trouble::None, kind.path);
        back();
        expectRows(screen);
    });
}

TEST_F(ListLoading, InTheOnlyWifiModeItWarnsUntilThereIsWifi) {
    RaNetworkSwitcher::shared().setOnlyWifiMode(true);
    forEachKind([&](const ListKindCase &kind) {
        // Set inside the loop, because the case before ended on Wi-Fi.
        networkIs(NetworkStatus::ReachableViaWWAN);
        const auto screen = kind.open(*this);
        ASSERT_TRUE(RunLoop::runUntil([&] { return !screen->isLoading(); }));
        EXPECT_EQ(stateOf(screen), LoadState::NoWiFi);
        // The rows have to follow from the change of network alone.
        networkIs(NetworkStatus::ReachableViaWiFi);
        expectRows(screen);
    });
}

TEST_F(ListLoading, ALyingServiceOrNoNetworkLeavesNothingLoading) {
    for (const auto network : {NetworkStatus::ReachableViaWiFi, NetworkStatus::NotReachable}) {
        networkIs(network);
        forEachKind([&](const ListKindCase &kind) {
            // Either way the screen may end in whatever state fits, as long as it leaves Loading.
            service.setTrouble(network == NetworkStatus::NotReachable ? Trouble::HangingUp : Trouble::Hostile,
                               kind.path);
            const auto screen = kind.open(*this);
            EXPECT_TRUE(RunLoop::runUntil([&] { return stateOf(screen) != LoadState::Loading; }));
            hand.findAll();
        });
    }
}

TEST_F(ListLoading, WithoutAServiceItSaysSoInOneLine) {
    for (const QString &key : service.configuration().keys())
        ServiceConfiguration::setValue(key, {});
    forEachKind([&](const ListKindCase &kind) {
        const auto screen = kind.open(*this);
        // Read right after opening with no wait for a state, so the screen has to know this
        // without asking the service, as the count of calls below confirms.
        EXPECT_EQ(stateOf(screen), LoadState::NoService);
        EXPECT_TRUE(hand.sees(Bundle::text("no service set up")));
        EXPECT_TRUE(service.calls(kind.path).isEmpty());
    });
}

TEST_F(ListLoading, EachPageComesOnceAlsoAfterAFailure) {
    const auto charts = open<OMSongsController>(list(stand_in::AllSongsId));
    expectRows(charts);
    service.setTrouble(Trouble::Failing, "/orvan");
    pull(charts, PullType::LoadMore);
    ASSERT_TRUE(pullEnds(charts));
    // The first page has 50 songs. The failed pull must neither add to them nor clear hasMore(),
    // or the page could not be asked for again.
    EXPECT_EQ(charts->songs().size(), 50);
    EXPECT_TRUE(charts->hasMore());

    service.setTrouble(Trouble::None, "/orvan");
    pull(charts, PullType::LoadMore);
    ASSERT_TRUE(pullEnds(charts));
    // All pages are in by now, so the third pull must leave this count as it is.
    const auto asked = service.calls("/orvan").size();
    pull(charts, PullType::LoadMore);
    settle();
    // An equal total rules out both a page that was skipped and one that was added twice.
    ASSERT_EQ(charts->songs().size(), stand_in::songs().size());
    EXPECT_EQ(charts->songs().last().song_id, stand_in::songs().last().id);
    EXPECT_TRUE(hand.sees(QString("共%1首歌").arg(stand_in::songs().size())));
    EXPECT_EQ(service.calls("/orvan").size(), asked);
}

TEST_F(ListLoading, ThePlayerGetsThePageThatALeftScreenHasAskedForToo) {
    auto &player = AuMusicPlayer::sharedMusicPlayer();
    const auto plaza = open<OMPlazaController>(list(80));
    expectRows(plaza);
    const auto count = plaza->songs().size();
    service.setTrouble(Trouble::Slow, "/new/plaza/");
    pull(plaza, PullType::LoadMore);
    hand.wait(1000);
    // Plays the last song loaded so far, so the next one can only come from the second page.
    hand.tap(plaza->songs().last().song_name);
    ASSERT_TRUE(RunLoop::runUntil([&] {
        hand.wait(1);
        // One call for the first page, one for the screen's pull and one for the player.
        return service.calls("/new/plaza/").size() == 3; // both wait for the second page
    }));
    stack()->pushViewController(make<NRaBaseViewController>(), false);
    // Pops the blank screen and then the plaza, so the one that asked is gone before the answer
    // comes.
    for (int screen = 0; screen < 2; ++screen)
        stack()->popViewControllerAnimated(false);
    player.playNext();
    service.setTrouble(Trouble::None, "/new/plaza/");
    EXPECT_TRUE(RunLoop::runUntil([&] {
        hand.wait(1);
        // With n songs on the first page at indices 0 to n - 1, index n is the first song of the
        // second page.
        return player.playCollection().items().indexOf(player.currentMediaItem()) == count;
    }));
}

TEST_F(ListLoading, TheAnswerToAnotherListOrAnEarlierSearchIsPassedOver) {
    service.setTrouble(Trouble::Slow);
    const auto own = open<OMSongsController>(list(301));
    // Both a success and a failure for list 302 arrive at the screen of list 301. Taking either
    // one would end its Loading state.
    for (const bool succeeded : {true, false})
        Notices::OMMessage_GetOnlineListSongsResult.post(
            {{.requestType = RequestType::ListSongs, .onlinelist = list(302)}, succeeded, {song(1001)}});
    EXPECT_EQ(stateOf(own), LoadState::Loading);

    const auto albums = open<OnlineAlbumController>(searchListFor(stand_in::albums().first().title));
    // The second search starts while the first is still unanswered. The first would find an album
    // and the second finds none, so any row at the end would stem from the earlier answer.
    albums->searchWithTitle("nothing of the kind");
    service.setTrouble(Trouble::None);
    EXPECT_TRUE(comesToSee("未找到专辑"));
    EXPECT_FALSE(hand.find<UITableViewCell>());
}

TEST_F(ListLoading, ThePlazaKeepsItsPagesThroughARefreshThatBringsNothingNew) {
    const auto plaza = open<OMPlazaController>(list(80));
    expectRows(plaza);
    pull(plaza, PullType::LoadMore);
    ASSERT_TRUE(pullEnds(plaza));
    const auto all = plaza->songs();
    // Both pages together. The two refreshes that follow, one without news and one refused, must
    // leave this list untouched.
    EXPECT_EQ(all.size(), 60);

    pull(plaza, PullType::Refresh);
    EXPECT_TRUE(comesToSee(Bundle::text("Already up to date")));
    ASSERT_TRUE(pullEnds(plaza));
    EXPECT_EQ(plaza->songs(), all);
    EXPECT_FALSE(plaza->hasMore());

    service.setTrouble(Trouble::Refusing, "/new/plaza/");
    pull(plaza, PullType::Refresh);
    EXPECT_TRUE(comesToSee(Bundle::text("Network not available")));
    ASSERT_TRUE(pullEnds(plaza));
    EXPECT_EQ(plaza->songs(), all);

    service.setTrouble(Trouble::None, "/new/plaza/");
    // From here on the plaza answers with another version that has 3 songs on a single page, so
    // the refresh has to replace the 60 songs instead of adding to them.
    service.serve("/new/plaza/", [](stand_in::Call &call) {
        return stand_in::success(
            stand_in::songEntries(stand_in::selection(8, 3), call),
            {{"extra", QVariantMap{{"version", 8}, {"curr_page", 1}, {"all_page", 1}}}, {"ttl", 5}});
    });
    pull(plaza, PullType::Refresh);
    ASSERT_TRUE(RunLoop::runUntil([&] { return plaza->songs().size() == 3; }));
    // Outlasts the ttl of 5 served above, after which the plaza announces that something new is
    // coming.
    hand.wait(5500);
    EXPECT_TRUE(hand.sees(Bundle::text("PlazaNewComing")));
    open<NRaBaseViewController>();
    hand.wait(4000);
    EXPECT_FALSE(hand.sees(Bundle::text("PlazaNewComing")));
}

TEST_F(ListLoading, RowsLeadOnToSongs) {
    open<OMSongListController>(list(stand_in::SingerListsId));
    const auto singer = stand_in::singers().first();
    // Each row opens the next level: first the singer's category, then the singer, whose songs are
    // checked below. The second row exists only after the first was chosen.
    for (const QString &row : {stand_in::listWithId(singer.category)->title, singer.name}) {
        ASSERT_TRUE(comesToSee(row));
        choose(row);
    }
    EXPECT_TRUE(comesToSee(stand_in::songs().first().title));
    save("singer");

    const auto album = stand_in::albums().last();
    open<OnlineAlbumController>(searchListFor(album.singer.name));
    ASSERT_TRUE(comesToSee(album.title));
    choose(album.title);
    ASSERT_TRUE(comesToSee(stand_in::songWithId(album.songIds.first())->title));
    save("album");
    hand.tap({600, 64 + 8 + 320});
    settle();
    // All texts are joined, so it does not matter which of the views holds the album's details.
    EXPECT_TRUE(hand.texts().join('|').contains(
        QString("%1 %2\n\n语言:%3").arg(album.title, album.singer.name, album.language)));
    save("album-info");
}

} // namespace
