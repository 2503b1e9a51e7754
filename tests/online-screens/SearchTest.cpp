/*
 * Drives the online search screens with taps, typing and a screen reader, and checks what they
 * show, remember and request. A SearchStage holds the window, the hand that acts as the user, and
 * the service that answers. Answers come in through the run loop, so a test sets the service's
 * behaviour, acts, and then waits for a text or for loading to end before it looks. The search
 * history lies in a file: a fresh SearchHistory object reads what a screen has stored, and entries
 * added before a screen opens turn up in its drop-down.
 */
#include "foundation/statistics/UsageAnalytics.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "foundation/storage/StorageRoots.h"
#include "online-screens/OnlineStage.h"
#include "online-screens/search/OnlineSearchController.h"
#include "online-screens/search/OnlineSearchHomeController.h"
#include "online-screens/search/OnlineSearchTabBarFrameController.h"
#include "online/OnlineMusicManager.h"
#include "online/OnlineNotices.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/ui/controls/UIButton.h"
#include "playback/player/AuMusicPlayer.h"
#include "screen-framework/RaWebViewController.h"
#include "stand-in/MusicPaths.h"
#include "support/Reader.h"
#include "ui-kit/entries/SearchField.h"

namespace {

class SearchStage : public OnlineStage {
public:
    using OnlineStage::OnlineStage;

    void openSearch(const QString &text = {}) { push(make<OnlineSearchTabBarFrameController>(text)); }
    // Needs the search frame on top of the stack and takes its first tab. With another screen on
    // top, the cast of the frame gives null and the next line would dereference it.
    std::shared_ptr<OnlineSearchController> results() {
        const auto frame = std::dynamic_pointer_cast<TabBarFrameController>(stack()->topViewController());
        return std::dynamic_pointer_cast<OnlineSearchController>(frame->viewControllers().front());
    }
    UITextField &field() { return hand.find<SearchField>()->textField(); }

    void type(const QString &text) { // in place of what the field holds
        if (!field().isFirstResponder())
            hand.tap(field());
        hand.typeAnew(text);
    }
    void search(const QString &text) {
        type(text);
        hand.key(Qt::Key_Return);
    }
    bool answered() {
        // Fetched once, before the wait: an answer may put a web page on top, and results() would
        // no longer find the frame.
        const auto screen = results();
        return RunLoop::runUntil([&] { return !screen->isLoading(); });
    }
    QStringList dropDownRows() { // top to bottom
        const auto table = hand.find<UITableView>();
        QStringList rows;
        for (const auto path : table->visibleRows())
            rows.append(table->cellAt(path)->textLabel().text());
        return rows;
    }
    std::shared_ptr<OnlineSearchHomeController> showHotwords(int count) {
        QVariantList words;
        for (int index = 0; index < count; ++index)
            words.append(QVariantMap{{"word", QString::number(index)}});
        // The words are their own indices, "0" to count - 1, so a test can read from the shown
        // words which page it sees. They must be served before the screen is made.
        service.serve("/search_words", stand_in::success(words));
        const auto screen = make<OnlineSearchHomeController>();
        show(screen);
        EXPECT_TRUE(RunLoop::runUntil([&] { return !screen->shownWords().isEmpty(); }));
        return screen;
    }
};

// The file is the only link between the SearchHistory objects here: one writes, and a new one has
// to read the same entries back.
TEST(SearchHistory, KeepsTheLastFiftyOnceEachAndSurvivesADamagedFile) {
    const TemporaryHome home;
    SearchHistory history;
    // This adds 51 entries, one more than is kept, so "0" drops out and "1" becomes the oldest.
    for (int number = 0; number <= 50; ++number)
        history.add(QString::number(number));
    // A repeated entry moves to the end instead of standing there twice, and an empty one is not
    // taken. The order is then 1 to 6, 8 to 50, 7, which is still 50 entries.
    history.add("7");
    history.add("");
    const auto kept = SearchHistory().entries();
    ASSERT_EQ(kept.size(), 50);
    EXPECT_EQ(kept.first(), "1");
    EXPECT_EQ(kept.last(), "7");
    EXPECT_EQ(kept.count("7"), 1);

    QFile file(dataFolderPath() + "/Online/searchhistory");
    // Half a file can't be read as a history. It has to count as an empty one, not as a shorter
    // one.
    ASSERT_TRUE(file.exists() && file.resize(file.size() / 2));
    EXPECT_TRUE(SearchHistory().entries().isEmpty());
}

TEST(OnlineSearch, AHotWordLeadsToSingersSongsAndAlbumsAndASongPlays) {
    for (const auto idiom : {Stage::Idiom::Pad, Stage::Idiom::Phone}) {
        const QString name = idiom == Stage::Idiom::Pad ? "pad" : "phone";
        SearchStage on(idiom);
        const auto singer = stand_in::singers().at(2).name; // on every first page
        on.show(make<OnlineSearchHomeController>());
        ASSERT_TRUE(on.comesToSee(singer));
        on.save("hot-words-" + name);
        on.hand.tap(singer);
        on.settle();
        ASSERT_TRUE(on.comesToSee(Bundle::text("searched singers")));
        on.save("results-" + name);
        EXPECT_FALSE(on.field().isFirstResponder());
        EXPECT_EQ(on.results()->statOrigin, "hotword_search");
        // Exactly one entry is expected in both rounds, so the second stage must not find the
        // history of the first.
        EXPECT_EQ(SearchHistory().entries(), QStringList{singer});

        const auto song = on.results()->songs().at(1);
        on.hand.tap(song.song_name);
        ASSERT_TRUE(AuMusicPlayer::sharedMusicPlayer().currentMediaItem());
        EXPECT_EQ(AuMusicPlayer::sharedMusicPlayer().currentMediaItem()->onlineSongId(), song.song_id);

        on.choose(Bundle::text("Search Album"));
        EXPECT_TRUE(on.comesToSee(stand_in::songWithId(song.song_id)->album));
        on.changeSkin("Night");
        on.save("albums-dark-" + name);
        // One letter is enough for suggestions. They come from the service, hence the wait for
        // more than one row.
        on.type(singer.left(1));
        EXPECT_TRUE(RunLoop::runUntil([&] { return on.dropDownRows().size() > 1; }));
        on.save("suggestions-dark-" + name);
    }
}

TEST(OnlineSearch, AScreenReaderGoesOnWithTheFirstResultOfAHotWord) {
    SearchStage on;
    Reader reader(*on.window, on.hand);
    const auto singer = stand_in::singers().at(2).name;
    on.show(make<OnlineSearchHomeController>());
    ASSERT_TRUE(on.comesToSee(singer));
    // The slow answer keeps the search loading past the wait below, long enough to see that the
    // reader stays silent about it.
    on.service.setTrouble(Trouble::Slow, "/v2/songs/search");
    reader.press(*reader.find(singer, QAccessible::Button));
    on.hand.wait(1000);
    EXPECT_TRUE(on.results()->isLoading());
    EXPECT_FALSE(reader.heard.contains(Bundle::text("content loading")));
    on.service.setTrouble(Trouble::None, "/v2/songs/search");
    ASSERT_TRUE(on.answered());
    on.hand.wait(1000);
    EXPECT_EQ(Reader::nameOf(*reader.window()->focusChild()), singer); // the singers found come first
    on.back();
    on.hand.wait(1000);
    // Going back returns the reader to the button it had pressed, not to the start of the screen.
    EXPECT_EQ(reader.window()->focusChild(), reader.find(singer, QAccessible::Button));
}

TEST(OnlineSearch, AScreenReaderIsOnlyInAFieldWhileItWritesThere) {
    SearchStage on(Stage::Idiom::Phone);
    SearchHistory().add("salsa"); // lies where the home screen has the field
    Reader reader(*on.window, on.hand);
    on.show(make<OnlineSearchHomeController>());
    auto *way = reader.find("", QAccessible::EditableText);
    ASSERT_TRUE(way);
    reader.press(*way);
    on.hand.wait(1000);
    ASSERT_TRUE(on.field().isFirstResponder());
    // Pressing the field opens the drop-down with the history in the same place. The reader must
    // go to the editor and not read the entry that now lies under it.
    EXPECT_FALSE(reader.heard.contains("salsa"));
    const auto *editor = reader.window()->focusChild();
    EXPECT_EQ(reader.heard.value(reader.heard.size() - 1), editor->text(QAccessible::Name));

    on.search(stand_in::singers().at(2).name);
    ASSERT_TRUE(on.answered());
    on.hand.wait(1000);
    on.back();
    on.hand.wait(1000);
    const auto *now = reader.window()->focusChild();
    // Back on the home screen the focus has to be somewhere, but not in a text field, since
    // nothing is being written.
    EXPECT_TRUE(now && now->role() != QAccessible::EditableText);
}

TEST(OnlineSearch, TheDropDownFiltersTheHistoryAndForgetsOnRequest) {
    SearchStage on(Stage::Idiom::Phone);
    // Suggestions are held back, so the rows compared below come from the history alone.
    on.service.setTrouble(Trouble::Slow, "/suggest.do");
    for (const auto *text : {"banana", "ABBA", "salsa"})
        SearchHistory().add(text);
    on.openSearch();
    ASSERT_TRUE(on.field().isFirstResponder());
    EXPECT_EQ(on.dropDownRows(), QStringList({"salsa", "ABBA", "banana"}));
    on.save("history-phone");
    // Blanks don't filter, so the three entries stay.
    on.type("  ");
    EXPECT_EQ(on.dropDownRows().size(), 3);
    on.type("a");
    // The filter looks for the text anywhere in an entry and minds the case: "a" is in "salsa" and
    // "banana" but not in "ABBA". The rows run from newest to oldest, while entries() runs the
    // other way.
    EXPECT_EQ(on.dropDownRows(), QStringList({"salsa", "banana"}));

    // The mark at the end of a row removes that entry without searching for it. "ABBA" is hidden
    // by the filter but stays in the history.
    on.hand.tap(*on.hand.find<UITableViewCell>("banana")->accessoryView());
    EXPECT_EQ(on.dropDownRows(), QStringList{"salsa"});
    EXPECT_EQ(SearchHistory().entries(), QStringList({"ABBA", "salsa"}));
    on.hand.tap(Bundle::text("online search clear all history"));
    EXPECT_TRUE(SearchHistory().entries().isEmpty());
    EXPECT_FALSE(on.hand.sees(Bundle::text("online search clear all history")));
    EXPECT_TRUE(on.service.calls("/v2/songs/search").isEmpty());
}

TEST(OnlineSearch, ASuggestionIsSearchedWithWhatWasTypedAndTheNextEditSuggestsAgain) {
    SearchStage on;
    on.openSearch();
    on.type("Mara");
    ASSERT_TRUE(on.comesToSee("Mara Quillon"));
    on.hand.tap("Mara Quillon");
    ASSERT_TRUE(on.answered());
    EXPECT_EQ(on.field().text(), "Mara Quillon");
    EXPECT_FALSE(on.field().isFirstResponder());
    // The request names what was typed, "Mara", beside the suggestion that was chosen.
    EXPECT_EQ(on.service.calls("/v2/songs/search").last().query["sugg"], "Mara");
    EXPECT_EQ(on.results()->statOrigin, "manu_search");

    on.search("Mara Quillon");
    // Read without waiting: the words whose results are already there must not be loading again.
    EXPECT_FALSE(on.results()->isLoading());
    on.type("Neon");
    EXPECT_TRUE(on.comesToSee("Neon Almanac"));
}

TEST(OnlineSearch, ANewSearchReplacesOneUnderWayAndAFailedOneCanBeRepeated) {
    SearchStage on;
    on.service.setTrouble(Trouble::Slow, "/v2/songs/search");
    on.openSearch("Mara");
    // The search for "Mara" is still waiting for its slow answer here. Its songs must not appear
    // under the newer words.
    on.search("Neon");
    on.service.setTrouble(Trouble::None, "/v2/songs/search");
    ASSERT_TRUE(on.answered());
    ASSERT_FALSE(on.results()->songs().isEmpty());
    EXPECT_EQ(on.results()->songs().first().singer_name, "Neon Almanac");

    on.service.setTrouble(Trouble::Failing, "/v2/songs/search");
    on.search("Mara");
    ASSERT_TRUE(on.comesToSee(Bundle::text("oh load failed")));
    on.service.setTrouble(Trouble::None, "/v2/songs/search");
    // The same words once more. After a failure they do have to be sent again, unlike after a
    // search that succeeded.
    on.search("Mara");
    EXPECT_TRUE(on.comesToSee("Mara Quillon"));
}

TEST(OnlineSearch, TheWebSearchTakesOverOnlyWhereOneIsSetUp) {
    SearchStage on;
    ServiceConfiguration::setValue("page.web-search", "");
    on.openSearch("nothing of the kind");
    ASSERT_TRUE(on.comesToSee("未找到歌曲"));

    on.service.serve("/web/", stand_in::bytes("<p>found</p>", "text/html"));
    // Set while the screen stands open, so the next search has to take notice of it without
    // reopening.
    ServiceConfiguration::setValue("page.web-search", on.service.url("/web/"));
    on.search("Mara");
    ASSERT_TRUE(on.comesToSee(Bundle::text("online search more note")));
    on.save("search-more");
    on.search("a&b #c");
    ASSERT_TRUE(on.answered());
    const auto page = std::dynamic_pointer_cast<RaWebViewController>(on.stack()->topViewController());
    ASSERT_TRUE(page);
    // The words travel percent-encoded: "&" becomes %26, the blank %20 and "#" %23. Left as they
    // are, "&" would end the value of q.
    EXPECT_EQ(page->requestURLString, on.service.url("/web/appsearch/#a=ss&q=a%26b%20%23c"));
    EXPECT_EQ(page->headerTitle(), "网页搜索");
    EXPECT_EQ(on.stack()->viewControllers().size(), 2);
    on.settle();
}

TEST(HotWords, ThePagesTurnWhileTheyAreSeenAndTheLastIsFilledUp) {
    SearchStage on(Stage::Idiom::Phone);
    const auto home = on.showHotwords(20);
    const auto page = [&] { return home->shownWords().join(' '); };
    // Twenty words make three pages of eight places, so two turns at most lead to the first one.
    // The limit ends the loop if the pages don't turn.
    for (int turn = 0; turn < 3 && home->shownWords().first() != "0"; ++turn) // it begins anywhere
        on.hand.wait(10'000);
    EXPECT_EQ(page(), "0 1 2 3 4 5 6 7");

    // The ninth cell of the three by three grid is the tile that turns the page. Its middle is
    // kept as a point and tapped twice.
    const auto refresh = on.hand.middleOf(*on.hand.find<GridView>()->gridCellAt({0, 2, 2}));
    on.hand.tap(refresh);
    // The second tap, 600 ms after the first, starts the delay anew: 900 ms after it the page
    // still stands, and 200 ms later it has turned, once and not twice.
    on.hand.wait(600);
    on.hand.tap(refresh);
    on.hand.wait(900);
    EXPECT_EQ(page(), "0 1 2 3 4 5 6 7");
    on.hand.wait(200);
    EXPECT_EQ(page(), "8 9 10 11 12 13 14 15");
    on.hand.wait(10'000);
    // The last page has four words of its own, 16 to 19. Its other places keep the words that
    // stood there on the page before, 12 to 15.
    const QString last = "16 17 18 19 12 13 14 15";
    EXPECT_EQ(page(), last);
    {
        const Reader reader(*on.window, on.hand); // who goes by ear presses what was read out
        on.hand.wait(10'000);
        EXPECT_EQ(page(), last);
    }

    Notices::DidEnterBackground.post();
    on.hand.wait(10'000);
    Notices::WillEnterForeground.post();
    on.choose(Bundle::text("online search note"));
    EXPECT_TRUE(on.field().isFirstResponder());
    on.hand.wait(10'000);
    // Covers both waits: the page must have turned neither in the background nor while the field
    // was being written in.
    EXPECT_EQ(page(), last);
}

TEST(HotWords, OnePageHasNoTileToTurnIt) {
    // Five words leave places empty and eight fill the page. In both cases the cells are the words
    // alone, without a ninth for turning.
    for (const int count : {5, 8}) {
        SearchStage on(Stage::Idiom::Phone);
        on.showHotwords(count);
        on.hand.wait(10'000);
        EXPECT_EQ(std::ssize(on.hand.findAll<GridViewCell>()), count);
    }
}

TEST(HotWords, AFailureLeavesTheFieldAndCanBeTriedAgain) {
    SearchStage on(Stage::Idiom::Phone);
    on.service.setTrouble(Trouble::Failing, "/search_words");
    on.show(make<OnlineSearchHomeController>());
    ASSERT_TRUE(on.comesToSee(Bundle::text("oh load failed")));
    EXPECT_TRUE(on.hand.sees(Bundle::text("online search note")));
    on.service.setTrouble(Trouble::None, "/search_words");
    on.hand.tap(Bundle::text("oh load failed"));
    EXPECT_TRUE(on.comesToSee(stand_in::singers().at(2).name));
}

TEST(HotWords, SayThatTheServiceHasRefusedTheAddressBeforeTheyWereOpened) {
    SearchStage on(Stage::Idiom::Pad);
    on.service.serve("/global", stand_in::enciphered(stand_in::refusal(2)));
    bool isRefused = false;
    // The observer has to be kept in a variable for as long as the notice is awaited.
    const auto refusal = Notices::OMMessage_InvalidIP.observe([&] { isRefused = true; });
    OnlineMusicManager::getInstance();
    // The refusal is over before the screen is made. It can't hear the notice any more and has to
    // ask for the state when it opens.
    ASSERT_TRUE(RunLoop::runUntil([&] { return isRefused; }));
    on.show(make<OnlineSearchHomeController>());
    EXPECT_TRUE(on.hand.sees(Bundle::text("Invalid IP")));
}

TEST(HotWords, TheAdvertNeedsItsAddressAndTheAnalyticsConsent) {
    // Declared first, so it runs last. The function set below refers to a row of the table and
    // must not be left in the shared analytics when the table is gone.
    const auto forget = qScopeGuard([] { usageAnalytics() = {}; });
    // With a web address the advert shows for an empty parameter and for "V1.2.7-On", but not for
    // "V1.2.6-On". A file address or none hides it, whatever the parameter.
    const struct {
        const char *store;
        QString support;
        bool isShown;
    } cases[] = {{"https://store.invalid/app", {}, true},
                 {"https://store.invalid/app", "V1.2.7-On", true},
                 {"https://store.invalid/app", "V1.2.6-On", false},
                 {"file:///etc/passwd", {}, false},
                 {"", {}, false}};
    SearchStage on;
    for (const auto &one : cases) {
        ServiceConfiguration::setValue("page.partner-store", one.store);
        usageAnalytics().onlineParameter = [&](const QString &) { return one.support; };
        on.show(make<OnlineSearchHomeController>());
        // The advert is recognised by its background colour. isShown compares as a number: exactly
        // one such button, or none.
        EXPECT_EQ(
            std::ranges::count(on.hand.findAll<UIButton>(), QBrush(QColor(176, 1, 1)), &UIView::background),
            one.isShown)
            << one.store << qPrintable(one.support);
    }
}

} // namespace
