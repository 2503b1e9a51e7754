/*
 * Checks the overlay that takes the place of a page's content while it loads or cannot load, and
 * the strips for pulling a list to refresh or to load more. ListScreen supplies the rows and logs
 * delegate calls as short words, so tests can compare what was asked and how often. LoadStates
 * puts such a list on a page, and row "3" serves as the sign that content is visible. Pulling adds
 * insets for bars and switches both strips on. A strip stays until the test reports the end of
 * loading.
 */
#include "foundation/network/GeneralParameter.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "platform/core/Bundle.h"
#include "platform/ui/scrolling/UITableView.h"
#include "platform/ui/views/UIAlertView.h"
#include "ui-kit/WidgetBench.h"
#include "ui-kit/scrolling/ContentLoadState.h"
#include "ui-kit/scrolling/RaPullState.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct ListScreen : RaContentNetworkStateDelegate, RaPullStateDelegate, UITableViewDelegate {
    void didTapToRefresh(RaContentLoadView &) override { calls << "retry"; }
    void didChoseContinueIgnoreWIFIWarning(RaContentLoadView &, bool on) override {
        calls << (on ? "go on" : "stop");
    }
    void shouldLogin() override { calls << "log in"; }
    void willPullToRefresh() override { calls << "refresh"; }
    void willPullToLoadMore() override { calls << "more"; }
    int numberOfRows(UITableView &, int) override { return rows; }
    CellPtr cellForRow(UITableView &table, IndexPath path) override {
        const auto cell = table.dequeue<UITableViewCell>();
        cell->textLabel().setText(QString::number(path.row));
        return cell;
    }

    QStringList calls;
    int rows = 20;
};

class LoadStates : public WidgetBench {
protected:
    LoadStates() {
        GeneralParameter::sharedParameter();
        table->setDelegate(screen);
    }
    // The pretended network is static and would outlast the test, so a test that went cellular
    // must not leave it to the next one.
    ~LoadStates() override { Reachability::pretend(NetworkStatus::ReachableViaWiFi); }

    // The warning needs both: the wifi-only mode and a connection that is not wifi. Pending work
    // runs before returning, so a test can set a state directly afterwards.
    static void goCellular() {
        RaNetworkSwitcher::shared().setOnlyWifiMode(true);
        Reachability::pretend(NetworkStatus::ReachableViaWWAN);
        RunLoop::runPending();
    }
    bool sees(const char *key) { return hand.sees(Bundle::text(key)); }
    void tap(const char *key) { hand.tap(Bundle::text(key)); }

    std::shared_ptr<ListScreen> screen = std::make_shared<ListScreen>();
    std::shared_ptr<UITableView> table = page->add<UITableView>(page->bounds());
};

TEST_F(LoadStates, AFailureTakesTheContentsPlaceUntilARetryHasLoadedIt) {
    // Hidden before the overlay comes, this view must still be hidden after it goes. Showing every
    // subview again would be wrong.
    const auto alwaysHidden = page->add<UIView>({});
    alwaysHidden->setHidden(true);
    EXPECT_EQ(contentLoadState(*page), LoadState::NoOverlay);
    setContentLoadDelegate(*page, screen);
    setContentLoadState(*page, LoadState::NetworkDisabled);
    EXPECT_FALSE(hand.sees("3"));
    hand.tap({160, 225});
    // The first tap has already turned the overlay into a loading one, so this one must not ask
    // for a second retry.
    hand.tap({160, 225});
    EXPECT_THAT(screen->calls, ElementsAre("retry"));
    EXPECT_TRUE(sees("content loading"));
    setContentLoadState(*page, LoadState::Loaded);
    EXPECT_TRUE(hand.sees("3"));
    EXPECT_FALSE(sees("content loading"));
    EXPECT_TRUE(alwaysHidden->hidden());
}

TEST_F(LoadStates, NoOverlayOutstaysItsCause) {
    singleContentLoadView(*page).setShortestLoadingTime(Milliseconds(500));
    hand.wait(1000);
    setContentLoadState(*page, LoadState::EmptyPage);
    hand.wait(400);
    setContentLoadState(*page, LoadState::Loading); // has to wait
    hand.wait(200);
    // Loaded comes 200 ms after Loading was asked for, inside the 500 ms minimum, and a resize
    // follows at once. After two more seconds no state that was waiting may have replaced Loaded.
    setContentLoadState(*page, LoadState::Loaded);
    page->setFrame({0, 0, 300, 400});
    hand.wait(2000);
    EXPECT_EQ(contentLoadState(*page), LoadState::Loaded);

    setContentLoadState(*page, LoadState::NetworkDisabled);
    // Clearing must bring the content back by itself, without a Loaded state first.
    clearStateView(*page);
    EXPECT_TRUE(hand.sees("3"));
}

TEST_F(LoadStates, WithoutAServiceThereIsOneLineAndNothingToTap) {
    setContentLoadDelegate(*page, screen);
    setContentLoadState(*page, LoadState::Loading);
    goCellular();
    setContentLoadState(*page, LoadState::NoService);
    // The conditions for the wifi warning are all met here, yet the notice must not replace the
    // line about the service.
    Notices::NotificationWillTriggerNoWIFIWarning.post();
    EXPECT_TRUE(sees("no service set up"));
    EXPECT_FALSE(hand.sees("3"));
    EXPECT_THAT(hand.findAll<UIImageView>(), IsEmpty());
    tap("no service set up");
    EXPECT_THAT(screen->calls, IsEmpty());
}

TEST_F(LoadStates, PicturesStayInsideALowPage) {
    // At a height of 150 there is little room for a picture together with its text, so a picture
    // placed without regard to the height could start above the page, with a negative top.
    page->setFrame({0, 0, 320, 150});
    for (const auto state : {LoadState::NeedLogin, LoadState::NoWiFi, LoadState::EmptyPage,
                             LoadState::NetworkDisabled, LoadState::Loading}) {
        setContentLoadState(*page, state);
        EXPECT_GE(hand.find<UIImageView>()->frame().top(), 0) << static_cast<int>(state);
    }
}

TEST_F(LoadStates, TheWarningStandsInForLoadingUntilTheUserAllowsIt) {
    setContentLoadDelegate(*page, screen);
    setContentLoadState(*page, LoadState::Loaded);
    goCellular();
    // Content that has been loaded is not covered: the request is ignored and the state stays
    // Loaded. The states in the loop below have no content to protect, so each of them turns into
    // the warning.
    setContentLoadState(*page, LoadState::NoWiFi);
    EXPECT_EQ(contentLoadState(*page), LoadState::Loaded);
    for (const auto state : {LoadState::Loading, LoadState::NetworkDisabled, LoadState::EmptyPage}) {
        setContentLoadState(*page, state);
        EXPECT_EQ(contentLoadState(*page), LoadState::NoWiFi);
    }
    // One tap does three things: it ends the wifi-only mode, moves the overlay on to Loading and
    // tells the delegate "go on".
    tap("allow connect");
    EXPECT_FALSE(RaNetworkSwitcher::shared().onlyWifiMode());
    EXPECT_EQ(contentLoadState(*page), LoadState::Loading);
    EXPECT_THAT(screen->calls, ElementsAre("go on"));
}

TEST_F(LoadStates, WhatWaitsForWifiGoesOnOnceTheModeHasEndedElsewhere) {
    setContentLoadDelegate(*page, screen);
    goCellular();
    setContentLoadState(*page, LoadState::Loading);
    ASSERT_EQ(contentLoadState(*page), LoadState::NoWiFi);
    // Nobody answered the warning on this page, so the delegate hears "retry" instead of "go on",
    // and the overlay still moves on to Loading.
    RaNetworkSwitcher::shared().setOnlyWifiMode(false);
    EXPECT_EQ(contentLoadState(*page), LoadState::Loading);
    EXPECT_THAT(screen->calls, ElementsAre("retry"));
}

TEST_F(LoadStates, AlertsAskOnceAndMayOutliveTheOverlay) {
    setContentLoadDelegate(*page, screen);
    setRemindType(*page, RemindType::Alert);
    setContentLoadState(*page, LoadState::NeedLogin);
    // Asking twice for the same state must not stack a second alert on the first.
    setContentLoadState(*page, LoadState::NeedLogin);
    hand.wait(400);
    ASSERT_EQ(hand.findAll<UIAlertView>().size(), 1);
    setContentLoadState(*page, LoadState::Loaded);
    tap("login immediately"); // too late to count
    hand.wait(400);
    // A new request after Loaded asks again. Only the answer to this second alert counts, so "log
    // in" is heard once although its button was tapped twice.
    setContentLoadState(*page, LoadState::NeedLogin);
    hand.wait(400);
    tap("login immediately");
    hand.wait(400);
    EXPECT_THAT(screen->calls, ElementsAre("log in"));

    goCellular();
    setContentLoadState(*page, LoadState::Loading);
    setContentLoadState(*page, LoadState::Loaded);
    // The alert from the first Loading is still open, and passing through Loaded must not lead to
    // a second one.
    setContentLoadState(*page, LoadState::Loading);
    hand.wait(400);
    ASSERT_EQ(hand.findAll<UIAlertView>().size(), 1);
    // The alert stays open after its overlay is gone. Answering it then must do no harm and must
    // not end the wifi-only mode.
    clearStateView(*page);
    hand.wait(400);
    tap("continue");
    EXPECT_TRUE(RaNetworkSwitcher::shared().onlyWifiMode());
}

class Pulling : public LoadStates {
protected:
    Pulling() {
        table->setContentInset(Bars);
        pull.setPullStateDelegate(screen);
        pull.setEnablePullToRefresh(true);
        pull.setEnablePullToLoadMore(true);
        hand.wait(50);
    }
    // A positive way pulls down from y 80, a negative one pulls up from y 420, so the finger has
    // room in either direction. The wait lets the list come to rest before anything is checked.
    void pullBy(double way) {
        const QPointF start(160, way > 0 ? 80 : 420);
        hand.drag(start, start + QPointF(0, way));
        hand.wait(1500);
    }
    // Jumps without animation, so that a pull right after it starts at the end of the list.
    void goToEnd() { table->scrollToRow({0, screen->rows - 1}, ScrollPosition::Bottom, false); }

    // In the order left, top, right, bottom. At rest the list's offset is therefore -64, the top
    // inset with its sign turned.
    static constexpr QMarginsF Bars{0, 64, 0, 51};
    // Bound after the base class has created the table but before the constructor's body runs, so
    // the pull state is fetched before Bars are set.
    RaPullState &pull = RaPullState::of(*table);
};

TEST_F(Pulling, AFarPullRefreshesOnceAndTheListComesBackUnderItsBar) {
    pullBy(60);
    EXPECT_THAT(screen->calls, IsEmpty());
    pullBy(300);
    EXPECT_TRUE(sees("refreshing"));
    // The 64 of the bar and 70 for the open strip.
    EXPECT_EQ(table->contentOffset().y(), -134);
    hand.save("pull-refreshing");
    // A pull during a refresh must not ask again; "refresh" is still there once afterwards.
    pullBy(300);
    EXPECT_THAT(screen->calls, ElementsAre("refresh"));
    pull.loadingFinished(true, PullType::Refresh);
    hand.wait(300);
    EXPECT_EQ(table->contentInset(), Bars);
    EXPECT_EQ(table->contentOffset().y(), -64);
    EXPECT_FALSE(sees("refreshing"));
}

TEST_F(Pulling, TheStripOfAQuickRefreshGoesForGood) {
    hand.fling({160, 80}, {160, 380});
    // Reports the end at once, with no wait after the fling, so the strip may still be on its way
    // in. For 60 frames of 16 ms, nearly a second, it must not show up again.
    pull.loadingFinished(true, PullType::Refresh);
    const auto &strip = pull.ensureStateView(PullType::Refresh);
    for (int frame = 0; frame < 60; ++frame, hand.wait(16))
        EXPECT_EQ(strip.alpha(), 0) << frame;
    EXPECT_EQ(table->contentOffset().y(), -64);
}

TEST_F(Pulling, APullThatIsTakenBackOrLostAndABounceAskNothing) {
    hand.press({160, 80});
    hand.moveTo({160, 380});
    EXPECT_TRUE(sees("release to refresh"));
    // Goes back past the starting point at y 80 before lifting, so the pull is taken back although
    // "release to refresh" was already shown.
    hand.moveTo({160, 20}, 8);
    hand.wait(200);
    hand.lift();
    table->setContentOffset({0, 300});
    hand.fling({160, 400}, {160, 300}, 16);
    hand.wait(3000);
    hand.drag({160, 200}, {160, 260});
    EXPECT_THAT(screen->calls, IsEmpty());

    table->setContentOffset({0, -64});
    hand.press({160, 80});
    hand.moveTo({160, 380});
    EXPECT_TRUE(sees("release to refresh"));
    // The touch is lost instead of lifted. That must not count as a release, but the list still
    // has to return to its place.
    hand.loseFingers();
    hand.wait(1500);
    EXPECT_EQ(table->contentOffset().y(), -64);
    EXPECT_THAT(screen->calls, IsEmpty());
}

TEST_F(Pulling, LoadingMoreEndsWithTheLastPageAndLivesAgainWithANewList) {
    goToEnd();
    pullBy(-200);
    EXPECT_TRUE(sees("loading"));
    hand.save("pull-loading");
    pull.pullToLoadMoreEnded();
    hand.wait(300);
    EXPECT_EQ(table->contentInset(), Bars);
    // After the last page a pull at the end asks for nothing, so "more" stays at one. A successful
    // loadingFinished with the new list below makes loading possible again.
    pullBy(-200);
    EXPECT_THAT(screen->calls, ElementsAre("more"));

    screen->rows = 2; // a list that doesn't fill the view needs as far a pull
    table->reloadData();
    pull.loadingFinished(true, PullType::LoadMore);
    pullBy(-30);
    EXPECT_THAT(screen->calls, ElementsAre("more"));
    pullBy(-200);
    EXPECT_THAT(screen->calls, ElementsAre("more", "more"));
}

TEST_F(Pulling, TheRowsThatHaveComeStandWhereTheListWasPulled) {
    goToEnd();
    pullBy(-200);
    // Taken while the strip is open. When the strip closes, the list must not slide back by its
    // height, so that the new rows appear where it was.
    const double pulled = table->contentOffset().y();
    screen->rows = 40;
    table->reloadData();
    pull.loadingFinished(true, PullType::LoadMore);
    hand.wait(300);
    EXPECT_EQ(table->contentInset(), Bars);
    EXPECT_EQ(table->contentOffset().y(), pulled);
}

TEST_F(Pulling, TheWheelLoadsMoreAtTheBottomAndAgainAfterAFailure) {
    // The wait sits in the loop's step, so the last notch is followed by one too. A positive way
    // leads towards the end of the list.
    const auto turn = [&](int notches, double way) {
        for (int notch = 0; notch < notches; ++notch, hand.wait(200))
            window->wheelTurned({160, 200}, {0, way}, false);
    };
    // Turning on at the top must not refresh, and two notches down do not reach the end.
    turn(3, -60);
    turn(2, 60);
    EXPECT_THAT(screen->calls, IsEmpty());
    turn(20, 60);
    EXPECT_THAT(screen->calls, ElementsAre("more"));
    EXPECT_TRUE(sees("loading"));
    pull.loadingFinished(false, PullType::LoadMore);
    hand.wait(300);
    // After a failure the list is still at the bottom, and a single notch is enough to ask again.
    turn(1, 60);
    EXPECT_THAT(screen->calls, ElementsAre("more", "more"));
}

TEST_F(Pulling, NoStripKeepsItsRoom) {
    pullBy(300);
    table->setContentInset({0, 44, 0, 0}); // the screen's bars change meanwhile
    pull.loadingFinished(false, PullType::Refresh);
    // Closing the strip must keep the new bars' 44 and not restore the 64 from before the refresh.
    // This holds at once, before the wait.
    EXPECT_EQ(table->contentInset(), QMarginsF(0, 44, 0, 0));
    hand.wait(300);

    pullBy(300);
    pull.setBaseContentInsets(Bars);
    // New base insets leave an open strip its room: 64 for the bar and 70 for the strip. Switching
    // pulling off then takes away just the 70.
    EXPECT_EQ(table->contentInset().top(), 134);
    pull.setEnablePullToRefresh(false);
    EXPECT_EQ(table->contentInset(), Bars);
    hand.wait(300);

    pull.setEnablePullToRefresh(true);
    goCellular();
    setContentLoadState(*table, LoadState::Loading);
    // The warning covers the list now, so this pull opens no strip and the two refreshes from
    // above remain the only ones.
    pullBy(300);
    EXPECT_EQ(table->contentInset(), Bars);
    EXPECT_THAT(screen->calls, ElementsAre("refresh", "refresh"));
}

} // namespace
