/*
 * Checks the list of songs and the tabs beside it: what they show, what a tap plays, and how
 * search, sorting, editing and index letters act on each other. The recurring rule is that an
 * action applies to what the user sees or has checked at that moment, even while a search is half
 * typed or files come and go underneath. The queue is compared apart from the shown rows, because
 * the two may differ during a search. Rows are expected to keep their place, mark and check when
 * the library changes.
 */
#include "account/favourites/SongsCollector.h"
#include "foundation/storage/SettingsDictionary.h"
#include "library-screens/LibraryFixture.h"
#include "library-screens/rows/SongMarks.h"
#include "library-screens/songs/SongRows.h"
#include "pictures/ImageCaches.h"
#include "pictures/ImageProcessing.h"
#include "platform/core/Bundle.h"
#include "platform/ui/scrolling/TableIndexBar.h"
#include "stand-in/Pictures.h"
#include "support/Reader.h"
#include "support/SongWithCover.h"
#include "themes/ThemeManage.h"
#include "ui-kit/scrolling/SectionIndexBar.h"

#include <QApplication>
#include <QInputMethodEvent>

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

class SongList : public LibraryFixture {
protected:
    // "A song 0" to "Z song 3", each letter by an artist of its own.
    static void addAlphabet() {
        // Gives 26 × 4 = 104 songs. In order of title a song's row is its letter's place × 4 + its
        // number: "M song 0" is row 12 × 4 = 48 and "U song 0" row 80. Other tests count on these
        // numbers.
        for (char letter = 'A'; letter <= 'Z'; ++letter)
            for (int number = 0; number < 4; ++number) {
                const auto title = QStringLiteral("%1 song %2").arg(letter).arg(number);
                addFile(title + ".mp3", {title, QChar(letter) + QString(" artist"), title + " album"});
            }
    }
    QString songUnderTheBar() {
        window->composer().makeFrame();
        const auto field = hand.find<UITextField>();
        // 40 below the middle of the search field is inside the first row that the search bar does
        // not cover. Empty when nothing is hit there.
        const auto *view = window->hitTest(Hand::middleOf(*field) + QPointF(0, 40));
        return view ? view->readableText() : QString();
    }
};

TEST_F(SongList, MusicIsShownWhenItComes) {
    launch();
    EXPECT_TRUE(hand.sees("0首歌曲"));
    hand.save("songs-empty");
    for (const char *tab : {"歌手", "专辑", "歌单", "文件夹"}) {
        tap(tab);
        hand.save(QString("empty-") + tab);
    }
    // The documents folder itself is listed, even without music.
    EXPECT_TRUE(hand.sees("1个文件夹"));

    tap("歌曲");
    addFourSongs();
    ASSERT_TRUE(eventually([&] { return hand.sees("4首歌曲"); }));
    EXPECT_THAT(shownSongs(), ElementsAre("Evening 100%", "Morning", "月亮河", "Zebra"));
    hand.tap("歌手");
    // Asked straight after the tap, without settling: the tab must not slide in with the count it
    // had before the songs came.
    EXPECT_FALSE(hand.sees("0位歌手")) << "while it slides in";
    settle();
    EXPECT_TRUE(hand.sees("3位歌手"));

    addFile("new.mp3", {"New", "Clara", "Day"});
    EXPECT_TRUE(eventually([&] { return hand.sees("4位歌手"); }));
    // The finger is not lifted, so the songs' tab stays halfway in. It must take up the new song
    // even then.
    hand.press({500, 400});
    hand.moveTo({700, 400});
    EXPECT_TRUE(eventually([&] { return hand.sees("5首歌曲"); })) << "while a finger pulls it in";
}

TEST_F(SongList, ATapPlaysPausesAndGoesOn) {
    addFourSongs();
    launch();
    hand.tap("Morning");
    hand.tap("Morning"); // a double click is no pause
    ASSERT_TRUE(plays("Morning"));
    // A tap on one song queues the whole list in the order shown.
    EXPECT_THAT(queue(), ElementsAre("Evening 100%", "Morning", "月亮河", "Zebra"));
    // Keeps the next tap from being taken as part of the double click.
    hand.wait(500);
    hand.tap("Morning");
    ASSERT_TRUE(eventually([] { return player().playbackStatus() == PlaybackStatus::Paused; }));
    EXPECT_EQ(markedSong(), "Morning");
    hand.save("songs-four");
    hand.wait(500);
    hand.tap("Morning");
    ASSERT_TRUE(plays("Morning"));

    player().playNext();
    // The mark follows the player when no row was tapped. 月亮河 comes after Morning because it sorts
    // as "yue".
    EXPECT_TRUE(eventually([&] { return markedSong() == "月亮河"; }));
}

TEST_F(SongList, ASongsNumberStandsAtTheLeftOfAnyTitle) {
    const auto row = make<LocalSongContentView_iPad>({0, 0, 600, 44});
    row->setIndex(7);
    row->setTitleTextColor({Qt::black, {}});
    const auto number = [&](const QString &title) {
        row->setTitleText(title);
        // Only the strip at the left, 56 wide, is kept, where the number stands.
        row->updateContentView();
        return row->snapshot().pixels().copy(0, 0, 56, 44);
    };
    // The first title is written from right to left. The strips must be equal, so the direction of
    // the title may not move the number.
    EXPECT_EQ(number("ليلة"), number("Night"));
}

TEST_F(SongList, SearchFindsByTitleArtistAndReading) {
    addFourSongs();
    launch();
    // A Chinese title is found by its characters, by the start of its reading and by the initials
    // of yue liang he; case does not matter. "%" is looked for as a plain character: as a wildcard
    // it would find all four songs. An empty text brings the whole list back.
    const std::pair<QString, QStringList> cases[] = {
        {"月亮", {"月亮河"}},
        {"yue", {"月亮河"}},
        {"YLH", {"月亮河"}},
        {"anna", {"Morning", "Zebra"}},
        {"%", {"Evening 100%"}},
        {"' OR 1 --", {}},
        {"", {"Evening 100%", "Morning", "月亮河", "Zebra"}},
    };
    for (const auto &[text, found] : cases) {
        search(text);
        EXPECT_EQ(shownSongs(), found) << text.toStdString();
    }
}

TEST_F(SongList, ATapMeansTheSongThatIsSeenWhileASearchIsBeingTyped) {
    addFourSongs();
    launch();
    hand.tap(*hand.find<UITextField>());
    // Text that the input method is still composing: it stands in the field but is not committed,
    // so the list is not yet narrowed.
    QInputMethodEvent half("yue", {});
    QApplication::sendEvent(QApplication::focusWidget(), &half);
    // Zebra is not among the results for "yue", but it is on the screen when the tap comes, so it
    // is what plays. The tap also ends the composing, and only then does the search apply.
    hand.tap("Zebra");
    ASSERT_TRUE(plays("Zebra"));
    EXPECT_EQ(hand.find<UITextField>()->text(), "yue");
    EXPECT_THAT(shownSongs(), ElementsAre("月亮河"));
}

TEST_F(SongList, AQuestionIsAboutTheSongsThatAreSeenBehindIt) {
    addFourSongs();
    launch();
    tap("编辑");
    tap("全选");
    hand.tap(*hand.find<UITextField>());
    QInputMethodEvent half("yue", {});
    QApplication::sendEvent(QApplication::focusWidget(), &half);
    tap("删除");
    // Opening the question ends the composing too, but the four songs it counts must stay in view
    // behind it until it is answered. Afterwards the list narrows to the one result.
    EXPECT_TRUE(hand.sees("4首歌曲\n" + Bundle::text("Delete File Note")));
    EXPECT_EQ(shownSongs().size(), 4);
    tap("取消"); // of the alert
    EXPECT_THAT(shownSongs(), ElementsAre("月亮河"));
}

TEST_F(SongList, StaysBehindAMenuAndAQuestionThatEndTheSearchBeingTyped) {
    addFourSongs();
    launch();
    const auto typeHalf = [&] {
        hand.tap(*hand.find<UITextField>());
        QInputMethodEvent half("yue", {});
        QApplication::sendEvent(QApplication::focusWidget(), &half);
    };
    typeHalf();
    // The menu is about Zebra, which the search would hide. The list therefore waits with
    // narrowing until the menu is closed.
    longPress("Zebra");
    EXPECT_TRUE(hand.sees("添加到歌单"));
    EXPECT_EQ(shownSongs().size(), 4);
    hand.key(Qt::Key_Escape);
    settle();
    EXPECT_THAT(shownSongs(), ElementsAre("月亮河"));

    search("");
    tap("编辑");
    tap("全选");
    typeHalf();
    tap("添加到歌单");
    tap("新建歌单");
    EXPECT_EQ(shownSongs().size(), 4);
    enterName("Four");
    // All four were checked and in view when the question was opened, so all four go into the new
    // list, although the search then leaves one.
    EXPECT_EQ(songsIn("Four").size(), 4);
    EXPECT_THAT(shownSongs(), ElementsAre("月亮河"));
}

TEST_F(SongList, OnlyATapOnAResultMakesTheResultsTheQueue) {
    addFourSongs();
    launch();
    hand.tap("Morning");
    ASSERT_TRUE(plays("Morning"));
    player().pause();
    const QStringList all{"Evening 100%", "Morning", "月亮河", "Zebra"};
    search("anna");
    // Searching alone changes neither the queue nor the mark.
    EXPECT_EQ(queue(), all);
    EXPECT_EQ(markedSong(), "Morning");
    hand.save("songs-search");
    tap("排序");
    tap("按歌手");
    // The sort reaches the whole queue, not just the two results: Anna's two songs, then Ben's,
    // then 周小舟's, who sorts as "zhou".
    const QStringList byArtist{"Morning", "Zebra", "Evening 100%", "月亮河"};
    EXPECT_EQ(queue(), byArtist);

    // A search without results in between must not upset the queue either.
    search("nothing like it");
    search("anna");
    hand.tap("Zebra");
    ASSERT_TRUE(plays("Zebra"));
    // The tap on a result is what cuts the queue down to the two songs found.
    EXPECT_THAT(queue(), ElementsAre("Morning", "Zebra"));
    search("");
    // With the search gone the queue is the full list again, in the chosen order, and Zebra plays
    // on without a break.
    EXPECT_EQ(queue(), byArtist);
    EXPECT_TRUE(plays("Zebra"));
}

TEST_F(SongList, TheSameSortAgainReversesAndOutlivesARestart) {
    addFourSongs();
    launch();
    hand.tap("Morning");
    ASSERT_TRUE(plays("Morning"));
    player().pause();
    tap("排序");
    hand.save("songs-sort");
    tap("按歌手");
    EXPECT_THAT(shownSongs(), ElementsAre("Morning", "Zebra", "Evening 100%", "月亮河"));
    tap("排序");
    tap("按歌手");
    const QStringList reversed{"月亮河", "Evening 100%", "Zebra", "Morning"};
    EXPECT_EQ(shownSongs(), reversed);
    EXPECT_EQ(queue(), reversed);
    // The numbers in the rows count from 1 and follow the new order.
    EXPECT_EQ(row("月亮河")->index(), 1);
    // The letters are those of the artists now, in reverse: Z for 周小舟, B for Ben, and A once for
    // both of Anna's songs.
    EXPECT_THAT(songsScreen()->sections().letters(), ElementsAre("Z", "B", "A"));

    relaunch();
    EXPECT_EQ(shownSongs(), reversed);
    changeSetting("SortIdOfListAllSongs", 1085); // of a newer version
    relaunch();
    // A stored sort that is not known falls back to the titles, here in descending order.
    EXPECT_THAT(shownSongs(), ElementsAre("Zebra", "月亮河", "Morning", "Evening 100%"));
}

TEST_F(SongList, OnlyTheListThatPlaysMarksItsSong) {
    addFile("a.mp3", {"One", "Anna", "Day"});
    launch();
    addFile("b.mp3", {"Two", "Anna", "Night"});
    addFile("c.mp3", {"Three", "Ben", "Day"});
    ASSERT_TRUE(eventually([&] { return hand.sees("3首歌曲"); }));

    tap("歌手");
    tap("Anna");
    hand.tap("One");
    ASSERT_TRUE(plays("One"));
    back();
    tap("专辑");
    tap("Day");
    // One is in this album as well and is the song that plays, but it was started from the
    // artist's list, so this list leaves it unmarked.
    EXPECT_EQ(markedSong(), "");
    hand.tap("Three");
    ASSERT_TRUE(plays("Three"));
    EXPECT_THAT(queue(), UnorderedElementsAre("One", "Three"));
    // What is heard must agree with what is seen: the row announced as playing is the one of
    // Three.
    auto *said = Reader(*window, hand).find(Bundle::text("Picture_Playing"), QAccessible::ListItem);
    EXPECT_TRUE(said && Reader::nameOf(*said).contains("Three"));
}

TEST_F(SongList, AScreenReaderHearsWhetherASongIsGoneAndStaysAtItsPlace) {
    addFourSongs();
    launch();
    Reader reader(*window, hand);
    const auto isAt = [&](const QString &song) {
        return eventually([&] {
            auto *thing = reader.window()->focusChild();
            return thing && Reader::nameOf(*thing).contains(song);
        });
    };
    const auto answer = [&](const char *button) {
        reader.openMenu("Morning");
        reader.press("删除文件");
        // Only what is said after the answer counts, not what was read out on the way to the
        // button.
        reader.heard.clear();
        reader.press(*reader.find(button, QAccessible::Button));
    };
    answer("取消");
    // Cancelling leads back to the row the menu came from. After the deletion that row is gone,
    // and the one that followed it, 月亮河, takes the focus.
    EXPECT_TRUE(isAt("Morning"));
    answer("确定");
    EXPECT_TRUE(isAt("月亮河"));
    EXPECT_TRUE(eventually([&] { return reader.heard.contains("已删除，Morning"); }));
}

TEST_F(SongList, AScreenReaderStaysWithItsRowWhenOthersComeAboveIt) {
    // Folder, artist, album and title share one name, so the same row can be looked for on every
    // tab.
    const auto add = [](const QString &name) { addFile(name + "/song.mp3", {name, name, name}); };
    for (const char *name : {"Ben", "Cleo", "Dora"})
        add(name);
    launch();
    Reader reader(*window, hand);
    const auto isAt = [&](const QString &name) {
        auto *thing = reader.window()->focusChild();
        return thing && Reader::nameOf(*thing).contains(name);
    };
    const auto press = [&](int key) {
        hand.key(key);
        settle();
    };
    // The songs come last, since Return plays a song there instead of opening a list.
    for (const QString tab : {"歌手", "专辑", "文件夹", "歌曲"}) {
        tap(tab);
        // The limit of 30 steps makes a row that is never reached a failure and not an endless
        // loop.
        for (int step = 0; step < 30 && !isAt("Cleo"); ++step)
            press(Qt::Key_Down);
        // Sorts before Cleo, so every row from there on moves down by one while the focus is on
        // it.
        add("Anna " + tab);
        ASSERT_TRUE(eventually([&] { return hand.sees("Anna " + tab); }));
        settle();
        EXPECT_TRUE(isAt("Cleo"));
        // The key proves that the focus is more than a name: it must open, or play, the row that
        // it stands on.
        press(Qt::Key_Return);
        if (tab == "歌曲")
            break;
        // Only the end is compared, because the name of a folder's list can be a path.
        EXPECT_TRUE(songsScreen()->list().listName.endsWith("Cleo")) << tab.toStdString();
        back();
    }
    EXPECT_TRUE(plays("Cleo"));
}

TEST_F(SongList, TheIndexesLeadToTheirLetters) {
    addAlphabet();
    launch();
    EXPECT_FALSE(hand.find<SectionIndexBar>());
    hand.drag({500, 500}, {500, 400});
    hand.wait(500);
    const auto bar = hand.find<SectionIndexBar>();
    ASSERT_TRUE(bar);
    // The letters are counted from 0, so M is 'M' - 'A' = 12.
    hand.tap(bar->convertPoint(bar->titleRect('M' - 'A').center(), nullptr));
    hand.wait(300);
    EXPECT_EQ(songUnderTheBar(), "M song 0");
    hand.save("songs-index");
    hand.press({500, 600});
    // Twelve slow moves of 30 each; the bar must not go away while the finger is still scrolling.
    // It goes only some time after the finger is lifted.
    for (int step = 1; step <= 12; ++step)
        hand.moveTo({500, 600.0 - 30 * step}, 250);
    EXPECT_TRUE(hand.find<SectionIndexBar>());
    hand.lift();
    hand.wait(5000);
    EXPECT_FALSE(hand.find<SectionIndexBar>());

    tap("歌手");
    const auto index = hand.find<TableIndexBar>();
    // The middle of 26 letters is the border between M and N, and the tap there counts as N.
    tapMark(*index, index->bounds());
    EXPECT_EQ(window->hitTest({500, 150})->superview(), hand.find<UITableViewCell>("N artist").get());
    hand.save("artists-index");
}

TEST_F(SongList, TheSearchFieldAndTheLettersFollowTabsThatSlideAway) {
    addAlphabet();
    launch();
    const auto tabs = make<LocalMusicController>();
    show(tabs);
    tabs->synchronizeTabBarScrollView = true;
    // A title 176 high gives the tabs something to slide away when the list is scrolled.
    tabs->tabBar()->setTitleView(make<UIView>({0, 0, 100, 176}));
    tabs->viewDidRotateTo(Orientation::LandscapeLeft);
    hand.drag({500, 650}, {500, 150});
    settle();
    const auto underTheTabs = [&](double y) { return tabs->tabBar()->frame().bottom() + y; };
    // Once they have slid away the tabs end at 96, and everything below is measured from there.
    ASSERT_EQ(underTheTabs(0), 96);
    // The whole list, no result and a single result: the last two are too short to scroll by
    // themselves, yet the search field must stay right below the tabs. Its middle is 25 further
    // down, at 121.
    for (const char *text : {"", "nothing", "Q song 1"}) {
        search(text);
        const auto field = hand.find<UITextField>();
        EXPECT_EQ(Hand::middleOf(*field).y(), 96 + 25) << text;
        // Turning the wheel must neither pull the field away from the tabs nor take the focus from
        // it.
        window->wheelTurned({500, 400}, {0, 240}, false);
        settle();
        EXPECT_EQ(Hand::middleOf(*field).y(), 96 + 25) << text;
        EXPECT_TRUE(field->isFirstResponder()) << text;
    }
    EXPECT_EQ(songUnderTheBar(), "Q song 1"); // the only one is still there

    tap("歌手");
    const auto index = hand.find<TableIndexBar>();
    tapMark(*index, index->bounds());
    // The header of N is 20 high and a row 65, so the middle of the first row is 20 + 32.5 below
    // the tabs, at 148.5. The middle of the header is at 10.
    EXPECT_EQ(Hand::middleOf(*hand.find<UITableViewCell>("N artist")).y(), underTheTabs(20 + 32.5));
    EXPECT_EQ(Hand::middleOf(*hand.find<UILabel>("N")).y(), underTheTabs(10));
}

TEST_F(SongList, AListOpensAtThePlayingSong) {
    addAlphabet();
    launch();
    const auto all = library().permanentListByPermanentListType(PermanentList::AllSong);
    const auto songs = ListUtily::allSongCollection();
    player().setPlayerList(all, songs);
    // 80 = 20 × 4, the first song by the artist of U.
    player().playMediaItem(songs.at(80));
    ASSERT_TRUE(plays("U song 0"));
    player().pause();
    push(make<NSongsController>(all));
    // Row 80 is far below the first screenful; its mark is found because the new list opens there.
    EXPECT_EQ(markedSong(), "U song 0");
}

TEST_F(SongList, KeepsItsPlaceAndItsMarksWhileTheDiskChanges) {
    addAlphabet();
    launch();
    // 48 rows of 44 lie above "M song 0"; taking off 96 leaves it just below the bars instead of
    // behind them.
    songsScreen()->tableView()->setContentOffset({0, 48 * 44 - 96});
    const auto top = songUnderTheBar();
    ASSERT_EQ(top, "M song 0");
    hand.tap("N song 0");
    ASSERT_TRUE(plays("N song 0"));
    player().pause();
    tap("编辑");
    tap("M song 1");
    tap("M song 2");
    tap("M song 3");

    // Two of these stand above the visible rows and one is checked.
    for (const char *gone : {"A song 0.mp3", "B song 1.mp3", "M song 2.mp3"})
        QFile::remove(fileAt(gone));
    QDir().mkdir(fileAt("Moved"));
    QFile::rename(fileAt("M song 3.mp3"), fileAt("Moved/elsewhere.mp3"));
    addFile("new.mp3", {"Z new"});
    // 104 songs less three, plus the new one, make 102. The renamed file counts neither as gone
    // nor as new.
    ASSERT_TRUE(eventually([&] { return songsScreen()->sections().count() == 102; }));
    settle();
    // Two rows fewer above would move the list by 88 if its offset were left alone.
    EXPECT_EQ(songUnderTheBar(), top);
    EXPECT_EQ(markedSong(), "N song 0");
    // A check belongs to the song and not to its row or path: "M song 3" keeps its check in
    // another folder under another name.
    EXPECT_TRUE(row("M song 1")->checked() && row("M song 3")->checked() && !row("M song 0")->checked());
    hand.save("songs-editing");

    tap("删除");
    hand.save("songs-delete");
    tap("确定");
    // Of the three that were checked, one had already gone. The other two are deleted, the moved
    // one at its new path, which brings 102 down to 100.
    EXPECT_FALSE(QFile::exists(fileAt("M song 1.mp3")) || QFile::exists(fileAt("Moved/elsewhere.mp3")));
    EXPECT_TRUE(eventually([&] { return songsScreen()->sections().count() == 100; }));
    EXPECT_TRUE(hand.sees("编辑"));
}

TEST_F(SongList, ArtistsStayInPlaceWhileOthersComeAboveThem) {
    addAlphabet();
    launch();
    tap("歌手");
    hand.drag({500, 600}, {500, 200});
    settle();
    const auto seen = hand.find<UITableViewCell>("H artist");
    ASSERT_TRUE(seen);
    const auto &table = static_cast<UITableView &>(*seen->superview());
    const double height = table.contentSize().height();
    const QPointF place = Hand::middleOf(*seen);
    for (const QString name : {"Aaron", "Anna"})
        addFile(name + ".mp3", {"New", name});
    // Two artists more at 65 each; both fall under A, so no further header adds to the height.
    ASSERT_TRUE(eventually([&] { return table.contentSize().height() == height + 2 * 65; }));
    // The table has grown by 130 above this row, which still has to stand where it was.
    EXPECT_EQ(Hand::middleOf(*hand.find<UITableViewCell>("H artist")), place);
}

TEST_F(SongList, EditModeActsOnWhatIsChecked) {
    addFourSongs();
    launch();
    tap("编辑");
    tap("删除");
    EXPECT_TRUE(hand.sees("至少选择一首歌曲！"));
    hand.wait(3000);

    search("anna");
    // Checks add up over several searches: Morning and Zebra here, then 月亮河.
    tap("全选");
    search("yue");
    tapHeart("月亮河"); // which is not there now: the tap is the row's
    tap("全选");
    search("zebra"); // what it hides stays
    // Deleting is limited to checked songs that are in view, so the question names Zebra alone.
    tap("删除");
    EXPECT_TRUE(hand.sees("Zebra\n" + Bundle::text("Delete File Note")));
    tap("取消"); // of the alert
    search("ben");
    // Evening 100%, the only song in view, is not checked. The three hidden ones do not count, and
    // the hint comes instead of a question.
    tap("删除");
    EXPECT_TRUE(hand.sees("至少选择一首歌曲！"));
    hand.wait(3000);
    tap("添加到歌单"); // what was checked, not what is seen
    hand.save("songs-add-popup");
    tap("新建歌单");
    enterName("Three");
    EXPECT_THAT(songsIn("Three"), UnorderedElementsAre("Morning", "Zebra", "月亮河"));
    // The tap where the heart usually is checked the row and collected nothing, and no tap in edit
    // mode has played a song.
    EXPECT_EQ(SongsCollector::shared().itemCount(), 0);
    EXPECT_EQ(player().playbackStatus(), PlaybackStatus::Idle);

    search("");
    tap("编辑");
    tap("Zebra");
    // Leaving the tab ends the editing, so the check on Zebra must be gone when it is started
    // again.
    tap("歌手");
    tap("歌曲");
    tap("编辑");
    EXPECT_FALSE(row("Zebra")->checked());
}

TEST_F(SongList, RowsSayWhatTheirListCallsFor) {
    launch();
    MediaItem song;
    song.setItemWithId(1, LocationType::HomeRelative, "Title", "Anna", "Day");
    song.setFilePath("/Documents/x/a.mp3");
    // 3 × 1024 × 512 bytes are one and a half times 1024 × 1024, shown as "1.50M".
    song.setSize(3 * 1024 * 512);
    const std::tuple<ListKind, QString, QString> texts[] = {
        {ListKind::Folder, "a.mp3", "1.50M,  Title - Anna"},
        {ListKind::WebMusic, "Title", "1.50M, mp3, Anna"},
        {ListKind::Favorite, "Title", "Anna"},
        {ListKind::Artist, "Title", "Anna - Day"},
    };
    for (const auto &[kind, title, subtitle] : texts) {
        // The same song reads differently by kind of list: a folder puts the file name first and
        // moves the title below, and an artist's list adds the album.
        const auto shown = SongRows::titlesOf(song, {5, "name", 1, 0, kind});
        EXPECT_EQ(shown.mainTitle, title);
        EXPECT_EQ(shown.subTitle, subtitle);
    }

    const auto high = SongMarks::icons().cellHQImage;
    const auto lossless = SongMarks::icons().cellSQImage;
    using enum LocationType;
    // For files on the disk the high badge starts at 192, and large values are read as bits per
    // second: 128000 counts as 128 and gets none, 320000 as 320. A flac file is lossless whatever
    // its bitrate, in capitals too. Online the bitrate alone decides, so flac at 192 gets none and
    // lossless starts at 321. Songs of the media library get no badge.
    const std::tuple<LocationType, QString, int, UIImage> badges[] = {
        {HomeRelative, "/a.mp3", 191, {}},
        {HomeRelative, "/a.mp3", 192, high},
        {HomeRelative, "/a.mp3", 360, lossless},
        {HomeRelative, "/a.mp3", 128000, {}},
        {HomeRelative, "/a.mp3", 320000, high},
        {HomeRelative, "/a.FLAC", 0, lossless},
        {Online, "/a.flac", 192, {}},
        {Online, "/a.mp3", 320, high},
        {Online, "/a.mp3", 321, lossless},
        {MediaLibrary, "/a.wav", 1411, {}},
    };
    for (const auto &[location, path, bitrate, badge] : badges) {
        song.setLocationType(location);
        song.setFilePath(path);
        song.setBitrate(bitrate);
        song.setRealBitrate(bitrate);
        EXPECT_TRUE(SongMarks::qualityImage(song) == badge) << path.toStdString() << ' ' << bitrate;
    }
    EXPECT_TRUE(SongMarks::qualityImageOfOnlineBitrate(191).isNull());
    EXPECT_EQ(SongMarks::qualityImageOfOnlineBitrate(192), high); // in online lists
}

TEST_F(SongList, AlbumsShowTheCoversInTheirFilesInEitherSkin) {
    const QString endless = QString("一个很长很长的名字 that never ends ").repeated(4).trimmed();
    QImage red(300, 300, QImage::Format_RGB32);
    red.fill(Qt::red);
    // PNG keeps the red exact, so that a single pixel can be compared further down.
    songWithCover({"Covered", "Anna", "Red"}, stand_in::encoded(red, "PNG"));
    songWithCover({"Landscape", "Ben", "Hills"}, stand_in::encoded(stand_in::cover(3)));
    // The folder's name is cut to 70 characters because a file system limits its length; the tags
    // keep the full text.
    addFile(endless.left(70) + "/long.mp3", {endless, endless, endless});
    addFile("bare.mp3", {"Bare"});
    writeFile(fileAt("lossless.flac"), testSound("flac-mono.flac"));
    launch();
    for (const char *skin : {"Day", "Night"}) {
        ThemeManage::shared().replaceThemeWithThemeName(skin, SkinType::BuiltIn);
        // The albums come last, since the cover is looked for on the tab that is left open.
        for (const char *tab : {"歌曲", "歌手", "文件夹", "专辑"}) {
            settle();
            tap(tab);
            hand.save(QString("long-") + skin + tab);
        }
        const auto cover = Hand::middleOf(hand.find<UITableViewCell>("Red")->imageView());
        const auto picture = hand.picture();
        // The place is in points and the picture in pixels, so it is multiplied by the ratio
        // between them.
        EXPECT_EQ(picture.pixelColor((cover * picture.devicePixelRatio()).toPoint()), QColor(Qt::red));
    }
}

TEST_F(SongList, AnAlbumsCoverFollowsItsFile) {
    const auto write = [](const QColor &color) {
        QImage cover(300, 300, QImage::Format_RGB32);
        cover.fill(color);
        // The artist is named after the colour, so the tags change along with the picture while
        // the album stays the same. White stands for a file without a cover.
        songWithCover({"Covered", color.name(), "Album"},
                      color == Qt::white ? QByteArray() : stand_in::encoded(cover, "PNG"));
    };
    const auto shows = [&](const std::optional<QColor> &color) {
        return eventually([&] {
            // The row can be missing for a moment while the album is read again; that counts as
            // not yet, and the question is asked anew.
            const auto row = hand.find<UITableViewCell>("Album");
            return row && colorAtPixel(row->imageView().image(), {5, 5}) == color;
        });
    };
    write(Qt::red);
    launch();
    tap("专辑");
    EXPECT_TRUE(shows(Qt::red));
    write(Qt::blue);
    EXPECT_TRUE(shows(Qt::blue));
    write(Qt::white); // without one
    // Without a cover the row must go back to the theme's default picture and not keep the blue
    // one.
    EXPECT_TRUE(shows(colorAtPixel(currentTheme()->songListItemPanel().defaultAlbum(), {5, 5})));
}

} // namespace
