/*
 * Checks what a screen reader is told about a window and what it can do there, through Qt's
 * accessibility interfaces as well as through keys and clicks. A list of songs serves most tests,
 * each row having a text and a heart button. The Reader finds, presses and notes what is heard,
 * while the Hand sends keys and lets time pass. Both work on the same window, so a test can mix
 * them, and most then compare the thing that has the reader's focus or the names heard since the
 * last clear.
 */
#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/controls/UIPageControl.h"
#include "platform/ui/controls/UISwitch.h"
#include "platform/ui/controls/UITextField.h"
#include "platform/ui/input/UIGestureRecognizer.h"
#include "platform/ui/scrolling/UICollectionView.h"
#include "platform/ui/scrolling/UITableView.h"
#include "platform/ui/views/UIAlertView.h"
#include "support/Reader.h"

#include <QMouseEvent>
#include <gmock/gmock.h>
#include <private/qguiapplication_p.h>
#include <qpa/qplatformaccessibility.h>
#include <qpa/qplatformintegration.h>

using testing::Contains;
using testing::ElementsAre;
using testing::Not;

namespace {

// The rows of a hundred songs, each with a heart.
struct Songs : UITableViewDelegate {
    int count = 100;
    QStringList played;
    QStringList loved;

    // The full stop keeps "Song 1." from being the beginning of "Song 10.".
    static QString title(int row) { return QString("Song %1.").arg(row); }
    int numberOfRows(UITableView &, int) override { return count; }
    CellPtr cellForRow(UITableView &table, IndexPath path) override {
        struct Row : UITableViewCell {
            std::shared_ptr<UIButton> heart;
        };
        const auto cell = table.dequeue<Row>();
        // Cells are used again for other rows, so the heart is made once for each cell. Its
        // picture is empty and has just a name to be read.
        if (!cell->heart) {
            cell->heart = cell->add<UIButton>({150, 0, 44, 44});
            cell->heart->setImage(UIImage::draw({20, 20}, [](QPainter &) {}).saying("Love"));
        }
        // A used cell still has the target of its former row. Without this, one press would love
        // that song too.
        cell->heart->removeTargets();
        cell->heart->addTarget(weak(cell.get()), [this, path](UIControl &) { loved << title(path.row); });
        cell->textLabel().setText(title(path.row));
        return cell;
    }
    void didSelect(UITableView &, IndexPath path) override { played << title(path.row); }
};

struct Title : UILabel {
    // Told apart from plain labels by its role, which the tests of changing screens rely on to see
    // where the reader goes.
    AccessibleElement accessibleElement() override { return {.role = QAccessible::Heading, .name = text()}; }
};

class ScreenReaders : public testing::Test {
protected:
    ScreenReaders() { window->makeKeyAndVisible(); }

    std::shared_ptr<UITableView> addSongs() {
        // Reaches from y 100 to 400. At 44 points a row, six rows are seen whole and the seventh
        // in part.
        const auto table = window->add<UITableView>({0, 100, 200, 300});
        table->setDelegate(songs);
        return table;
    }
    // What it is at then.
    QString press(int key, int times = 1) {
        // Waits after each key, so that every step is followed by itself. Keys in quick succession
        // are a case of their own, which uses the hand directly.
        for (; times > 0; --times) {
            hand.key(key);
            hand.wait(200);
        }
        auto *thing = reader.window()->focusChild();
        // An empty name can also mean that nothing in the window has the focus.
        return thing ? Reader::nameOf(*thing) : QString();
    }
    void click(QPointF place) {
        // Sends the mouse events straight to the window's surface, as a reader's own click would
        // arrive, and waits for nothing.
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
            QMouseEvent event(type, place, place, Qt::LeftButton, Qt::NoButton, {});
            QCoreApplication::sendEvent(&window->surface(), &event);
        }
    }

    std::shared_ptr<Songs> songs = std::make_shared<Songs>();
    std::shared_ptr<UIWindow> window = make<UIWindow>({0, 0, 200, 440});
    Hand hand{*window};
    Reader reader{*window, hand};
};

} // namespace

TEST_F(ScreenReaders, HearThingsInTheOrderOfReadingByWhatTheyShow) {
    // Added out of order on purpose: the names have to come from top to bottom, and from left to
    // right where two share a line. The hidden label at the end must not show up.
    window->add<UILabel>({0, 40, 200, 20}, systemFont(14), Qt::black, Alignment::Left, "Below");
    const auto play = window->add<UIButton>({100, 0, 100, 30});
    // The name is given before the tint, so it has to pass on to the tinted picture. The other
    // state has a name of its own, which is read once the button is selected.
    play->setImage(UIImage::draw({20, 20}, [](QPainter &) {}).saying("Play").tinted(Qt::red));
    play->setImage(UIImage::draw({20, 20}, [](QPainter &) {}).saying("Pause"), ControlState::Selected);
    play->addTarget(weak(play.get()), [](UIControl &self) {
        auto &button = static_cast<UIButton &>(self);
        button.setSelected(!button.selected());
    });
    window->add<UILabel>({0, 0, 90, 30}, systemFont(14), Qt::black, Alignment::Left, "Left");
    window->add<UIView>({0, 60, 200, 20})->add<UILabel>({0, 0, 90, 20})->setText("In another view");
    window->add<UILabel>({0, 80, 200, 20})->setHidden(true);
    EXPECT_THAT(reader.names(), ElementsAre("Left", "Play", "Below", "In another view"));
    reader.press("Play");
    EXPECT_THAT(reader.names(), Contains("Pause"));
}

TEST_F(ScreenReaders, ReadABarBeforeTheListUnderItAndATipBehindAnEmptyOne) {
    const auto table = addSongs();
    // With no background the label behind the table can be seen through it. Whether it is read
    // depends on whether the table has rows.
    table->setBackground({});
    window->add<UILabel>({0, 100, 200, 30})->setText("Bar");
    const auto tip = make<UILabel>({0, 200, 200, 20});
    tip->setText("No songs yet");
    window->insertSubview(tip, 0);
    // Lies far to the right of a window 200 wide, so its text isn't read at all.
    const auto pageBeside = window->add<UIScrollView>({5000, 0, 200, 440});
    pageBeside->add<UILabel>({0, 0, 200, 20})->setText("Another page");
    // The empty name is the list itself. The bar starts at the same height as the list but lies
    // over it, and is read first.
    EXPECT_THAT(reader.names().first(2), ElementsAre("Bar", ""));
    EXPECT_THAT(reader.names(), Not(Contains("No songs yet")));
    songs->count = 0;
    table->reloadData();
    EXPECT_THAT(reader.names(), ElementsAre("Bar", "No songs yet", ""));
}

TEST_F(ScreenReaders, FindWhatLiesAtAPoint) {
    addSongs();
    // Nothing lies there, so the answer is the window itself and not a null pointer.
    EXPECT_EQ(reader.at({20, 20}), reader.window());
    EXPECT_EQ(Reader::nameOf(*reader.at({20, 120})), "Song 0.");
    EXPECT_EQ(Reader::nameOf(*reader.at({170, 120})), "Love");
    window->add<UITextField>({0, 0, 200, 30})->becomeFirstResponder();
    EXPECT_EQ(reader.at({20, 15}), reader.window()->focusChild());

    // A bar lies over the end of a small text.
    window->add<UILabel>({0, 410, 60, 20})->setText("8 songs");
    const auto bar = window->add<UIButton>({0, 415, 200, 25});
    bar->setTitle("Bar");
    bar->addTarget(weak(bar.get()), [](UIControl &) {});
    // The text reaches from 410 to 430 and the bar starts at 415. At 412 the text is still free,
    // while at 420 the bar covers it.
    EXPECT_EQ(Reader::nameOf(*reader.at({20, 412})), "8 songs");
    EXPECT_EQ(Reader::nameOf(*reader.at({20, 420})), "Bar");
}

TEST_F(ScreenReaders, CloseAMenuBesideItsRows) {
    struct Ground : UIView {
        bool isClosed = false;
        // True just when the touch fell on the ground itself and not on something in it.
        void touchesEnded(const UITouch &touch) override { isClosed = touch.view == this; }
        AccessibleElement accessibleElement() override {
            return {.role = QAccessible::PopupMenu, .marks = {{"Close", bounds()}}};
        }
    };
    const auto ground = window->add<Ground>(window->bounds());
    ground->addSubview(addSongs());
    // "Close" covers the whole window, and its middle at 100, 220 lies on the table. The press has
    // to find a free spot beside the rows, or a song would be played instead.
    reader.press("Close");
    EXPECT_TRUE(ground->isClosed);
    EXPECT_THAT(songs->played, ElementsAre());
}

TEST_F(ScreenReaders, PressTheUnseenButtonThatLiesOnAField) {
    window->add<UITextField>({30, 0, 160, 30})->setPlaceholder("Search");
    bool isPressed = false;
    // Has no title and covers the whole field, so it isn't found by itself. Pressing the field by
    // its name has to reach what lies on top.
    const auto button = window->add<UIButton>({0, 0, 200, 30});
    button->addTarget(weak(button.get()), [&](UIControl &) { isPressed = true; });
    reader.press("Search");
    EXPECT_TRUE(isPressed);
}

TEST_F(ScreenReaders, GoOnWithWhatHasTakenTheirPlace) {
    window->add<UILabel>({0, 0, 200, 20})->setText("Title");
    const auto edit = window->add<UIButton>({100, 30, 100, 30});
    edit->setTitle("Edit");
    const auto cancel = window->add<UIButton>({90, 30, 110, 30});
    cancel->setTitle("Cancel");
    cancel->addTarget(weak(cancel.get()), [](UIControl &) {});
    cancel->setHidden(true);
    // The pressed button vanishes and another appears in nearly the same place, x 90 instead of
    // 100. The reader is expected to go on there.
    edit->addTarget(weak(edit.get()), [&](UIControl &) {
        edit->setHidden(true);
        cancel->setHidden(false);
    });
    reader.press("Edit");
    EXPECT_EQ(reader.heard.value(reader.heard.size() - 1), "Cancel");
}

TEST_F(ScreenReaders, GoThroughAllRowsOfAListAndScrollToWhatTheyPress) {
    const auto table = addSongs();
    auto *list = reader.find("", QAccessible::List);
    // All hundred rows are counted, though the table shows about seven. Asking for a far one must
    // not scroll, which the offset of 0 checks.
    ASSERT_EQ(list->childCount(), 100);
    auto *far = list->child(80);
    EXPECT_EQ(Reader::nameOf(*far), "Song 80.");
    EXPECT_TRUE(far->state().offscreen);
    EXPECT_EQ(table->contentOffset().y(), 0);
    EXPECT_EQ(list->indexOfChild(far), 80);

    reader.press(*far);
    EXPECT_THAT(songs->played, ElementsAre("Song 80."));
    // Row 80 starts at 80 times 44, which is 3520. In a table 300 high it can't be seen with an
    // offset below 3264.
    EXPECT_GT(table->contentOffset().y(), 3000);
    EXPECT_FALSE(far->state().offscreen);
    EXPECT_TRUE(far->state().selected);
    // Child 0 of a row is its text and child 1 the heart.
    reader.press(*far->child(1));
    EXPECT_THAT(songs->loved, ElementsAre("Song 80."));
}

TEST_F(ScreenReaders, AreLedByKeysToAllThatThereIsAndPressAndTurnIt) {
    const auto pages = window->add<UIPageControl>({0, 0, 100, 20});
    pages->setPageCount(3);
    const auto table = addSongs();
    const auto field = window->add<UITextField>({0, 410, 200, 30});
    field->setPlaceholder("Search");
    hand.wait(200);
    press(Qt::Key_Up);
    // Up has led to the page control above the list. There Right turns pages instead of moving on:
    // two presses lead from page 0 to page 2.
    EXPECT_EQ(press(Qt::Key_Right, 2), "页");
    EXPECT_EQ(pages->currentPage(), 2);
    press(Qt::Key_Left);
    EXPECT_EQ(pages->currentPage(), 1);

    int wishesForMore = 0;
    table->onWishPastBottom({Unowned, [&] { ++wishesForMore; }});
    // Each Down goes one row further, over the edge of what is seen. The wish for more is counted
    // once for the whole way, not at each row near the end.
    for (int row = 0; row < songs->count; ++row)
        ASSERT_EQ(press(Qt::Key_Down), Songs::title(row));
    EXPECT_EQ(wishesForMore, 1);
    // More presses than there are things in the row: the way stops at the last of them, and with
    // Left at the row itself.
    EXPECT_EQ(press(Qt::Key_Right, 3), "Love");
    press(Qt::Key_Space);
    EXPECT_THAT(songs->loved, ElementsAre("Song 99."));
    EXPECT_EQ(press(Qt::Key_Left, 3), "Song 99.");
    press(Qt::Key_Return);
    EXPECT_THAT(songs->played, ElementsAre("Song 99."));
    QStringList opened;
    // Works out the row from where the press lies in the table's content. Row 99 starts at y 4356,
    // so the place has to include what has been scrolled.
    table->addGestureRecognizer(make<UIGestureRecognizer>(
        UIGestureRecognizer::LongPress, weak(table.get()), [&](UIGestureRecognizer &press) {
            if (press.state() == GestureState::Began)
                opened << Songs::title(static_cast<int>(press.locationIn(*table).y() / table->rowHeight()));
        }));
    // The menu key and Shift with F10 both have to arrive as a long press on the row where the
    // reader is.
    press(Qt::Key_Menu);
    hand.key(Qt::Key_F10, {}, Qt::ShiftModifier);
    hand.wait(200);
    EXPECT_THAT(opened, ElementsAre("Song 99.", "Song 99."));

    EXPECT_EQ(press(Qt::Key_Down, 3), "Search");
    EXPECT_FALSE(field->isFirstResponder()); // or whoever passes by would write there
    // The first Up leads from the field back into the list at its last row, the second one row
    // further up.
    EXPECT_EQ(press(Qt::Key_Up, 2), "Song 98.");
    hand.key(Qt::Key_Down, {}, Qt::KeypadModifier); // by which a reader is told what to read
    // A key with no meaning of its own, pressed to learn where the reader is.
    EXPECT_EQ(press(Qt::Key_unknown), "Song 98.");
}

TEST_F(ScreenReaders, AreLedByPagesToTheEndsOfAList) {
    const auto table = addSongs();
    window->add<UILabel>({0, 50, 200, 30})->setText("Above");
    // A control inside the table that isn't a row. Paging must go by the rows and not stop at it.
    const auto index = table->add<UIPageControl>({170, 20, 30, 200}); // it stays where it is
    index->setPageCount(20);
    hand.wait(200);
    press(Qt::Key_Up, 2);
    EXPECT_EQ(press(Qt::Key_PageDown), "Song 0.");
    // Whole numbers are divided here: 300 by 44 gives the 6 rows that are seen whole.
    const int seen = 300 / 44;
    QStringList passed;
    // Goes on until a page brings no new row, so the last row stands in the list twice.
    while (passed.size() < 2 || passed.last() != passed[passed.size() - 2])
        passed << press(Qt::Key_PageDown);
    EXPECT_EQ(passed.last(), "Song 99.");
    // A hundred rows at 6 a page are about 17 pages. The room of 3 allows for the ends and for the
    // repeated row.
    EXPECT_NEAR(static_cast<double>(passed.size()), 100.0 / seen, 3);
    EXPECT_EQ(press(Qt::Key_PageUp, static_cast<int>(passed.size())), "Song 0.");
}

TEST_F(ScreenReaders, AreLedByPagesThroughAListThatIsSeenWhole) {
    songs->count = 3;
    addSongs();
    // Also something that scrolls, and the reader stands in it at first. A page down must still
    // lead to the list of songs and not stay here.
    const auto tabs = window->add<UIScrollView>({0, 50, 200, 30});
    tabs->add<UILabel>({0, 0, 90, 30})->setText("Albums");
    window->add<UILabel>({0, 410, 200, 30})->setText("Player");
    hand.wait(200);
    EXPECT_EQ(press(Qt::Key_Up), "Albums");
    EXPECT_EQ(press(Qt::Key_PageDown), "Song 0.");
    // All three rows fit, so one page leads straight to the last. The second has nowhere to go and
    // stays there.
    EXPECT_EQ(press(Qt::Key_PageDown, 2), "Song 2.");
    press(Qt::Key_Down, 3);
    EXPECT_EQ(press(Qt::Key_Down), "Player");
    // Coming from below, a page up first stops at the last row and then goes to the first.
    EXPECT_EQ(press(Qt::Key_PageUp), "Song 2.");
    EXPECT_EQ(press(Qt::Key_PageUp), "Song 0.");
}

TEST_F(ScreenReaders, AreLedByPagesThroughAMenuAtTheEdgeOfTheWindow) {
    struct Ground : UIView {
        AccessibleElement accessibleElement() override {
            return {.role = QAccessible::Dialog, .marks = {{"Close", bounds()}}};
        }
    };
    songs->count = 3;
    addSongs();
    // Covers the window as a dialog, with the list of songs behind it. Paging is meant for the
    // menu that lies on it.
    const auto ground = window->add<Ground>(window->bounds());
    // Exactly as high as its three rows and 10 points below the window's edge, so there is nothing
    // to scroll.
    const auto menu = ground->add<UITableView>({0, 10, 150, 3 * 44});
    menu->setDelegate(songs);
    hand.wait(200);
    EXPECT_EQ(press(Qt::Key_PageDown), "Song 0.");
    EXPECT_EQ(press(Qt::Key_PageDown), "Song 2.");
    EXPECT_EQ(press(Qt::Key_PageDown), "Song 2.");
    EXPECT_EQ(press(Qt::Key_PageUp), "Song 0.");
}

TEST_F(ScreenReaders, HearWhereAHeldKeyHasLedThem) {
    addSongs();
    hand.wait(200);
    press(Qt::Key_Up);
    reader.heard.clear();
    // Fifty presses, 30 ms apart, as from a key held down. The first step is told at once and the
    // last once the key rests. The 48 rows between are passed in silence.
    for (int times = 0; times < 50; ++times) {
        hand.key(Qt::Key_Down);
        hand.wait(30);
    }
    hand.wait(200);
    EXPECT_THAT(reader.heard, ElementsAre("Song 1.", "Song 50."));
}

// Qt by itself would look for some of them for ever.
TEST_F(ScreenReaders, GetTheWordAtAnyPlaceOfAField) {
    const auto field = window->add<UITextField>({0, 50, 200, 30});
    field->becomeFirstResponder();
    // "play it" has seven characters, so place 7 is behind the last one and still gives the word
    // before it. A lone space and the empty text have to give an answer as well.
    for (const auto &[written, place, expected] : {std::tuple("play it", 0, "play"),
                                                   {"play it", 2, "play"},
                                                   {"play it", 6, "it"},
                                                   {"play it", 7, "it"},
                                                   {" it", 0, " "},
                                                   {"", 0, ""},
                                                   {"♥", 0, "♥"}}) {
        field->setText(written);
        int start = 0, end = 0;
        auto *text = reader.window()->focusChild()->textInterface();
        EXPECT_EQ(text->textAtOffset(place, QAccessible::WordBoundary, &start, &end), expected);
        // The places returned must fit the word returned, since a reader may ask again with them.
        EXPECT_EQ(text->text(start, end), expected);
    }
}

TEST_F(ScreenReaders, WriteInAFieldByKeysAndAreLedOnFromThere) {
    window->add<UILabel>({0, 0, 200, 30})->setText("Above");
    const auto field = window->add<UITextField>({0, 50, 200, 30});
    field->setPlaceholder("Search");
    window->add<UILabel>({0, 100, 200, 30})->setText("Below");
    hand.wait(200);
    press(Qt::Key_Up);
    press(Qt::Key_Down);
    // Reaching the field doesn't start writing. Return does.
    press(Qt::Key_Return);
    ASSERT_TRUE(field->isFirstResponder());
    hand.type("ab c");
    // While writing, Left moves the cursor and not the reader: from behind the c to before it,
    // which makes "ab dc".
    hand.key(Qt::Key_Left);
    hand.type("d");
    EXPECT_EQ(field->text(), "ab dc");
    // Down leaves the field and ends the writing, so later letters don't land there by chance.
    EXPECT_EQ(press(Qt::Key_Down), "Below");
    EXPECT_FALSE(field->isFirstResponder());
    press(Qt::Key_Up);
    field->setText("");
    // No Return comes first here. Letters typed while the reader is at the field go into it
    // directly.
    for (const auto letter : QString("Ef")) { // without asking for it
        hand.key(0, letter, letter.isUpper() ? Qt::ShiftModifier : Qt::NoModifier);
        hand.wait(10);
    }
    EXPECT_EQ(field->text(), "Ef");

    // Nobody hears where the cursor is in what stands there.
    const std::function<void()> ways[] = {[] {}, [&] { press(Qt::Key_Return); },
                                          [&] { reader.press("Search"); }, [&] { hand.tap(*field); }};
    // Whichever way the reader has come to the field, the first letter replaces all the text that
    // was there. The first way does nothing more, so the letter itself starts the writing.
    for (const auto &come : ways) {
        press(Qt::Key_Up);
        press(Qt::Key_Down);
        field->setText("MMMMMMMMMMMMMMMMMMMM");
        come();
        hand.key(0, "x");
        hand.wait(10);
        EXPECT_EQ(field->text(), "x");
    }
}

TEST_F(ScreenReaders, AreNotThereAndNoKeyDoesWhatTheyWouldNeed) {
    const auto table = addSongs();
    hand.wait(200);
    // Leads into the list first, so that the keys below would have a row to act on if anyone were
    // listening.
    press(Qt::Key_Down, 3);
    // Without a listener there is no reader to lead. The same keys must then neither scroll the
    // table nor play a song.
    ScreenReader::setListener({});
    for (const int key :
         {Qt::Key_Down, Qt::Key_PageDown, Qt::Key_Right, Qt::Key_Return, Qt::Key_Space, Qt::Key_Menu})
        hand.key(key);
    hand.wait(1000);
    EXPECT_EQ(table->contentOffset().y(), 0);
    EXPECT_TRUE(songs->played.isEmpty());
}

TEST_F(ScreenReaders, HearOfAPasswordHowLongItIs) {
    const auto field = window->add<UITextField>({0, 50, 200, 30});
    field->setPlaceholder("Password");
    field->setSecure(true);
    field->setText("old");
    QStringList texts;
    // Notes inserted text as it is, removed text as it is, and a replacement as "old>new".
    ScreenReader::setListener([&](QAccessibleEvent &event) {
        if (event.type() == QAccessible::TextInserted)
            texts << static_cast<QAccessibleTextInsertEvent &>(event).textInserted();
        if (event.type() == QAccessible::TextRemoved)
            texts << static_cast<QAccessibleTextRemoveEvent &>(event).textRemoved();
        if (event.type() == QAccessible::TextUpdated)
            texts << static_cast<QAccessibleTextUpdateEvent &>(event).textRemoved() + u'>' +
                         static_cast<QAccessibleTextUpdateEvent &>(event).textInserted();
    });
    auto *desktop = QGuiApplicationPrivate::platformIntegration()->accessibility();
    // Qt is told that a reader is there while the field is worked on. This is set back at the end,
    // because the platform integration is shared by the whole program.
    desktop->setActive(true);
    field->becomeFirstResponder();
    hand.type("ab");
    hand.key(Qt::Key_Backspace);
    field->setText("new one");
    field->setSecure(false);
    hand.type("c");
    desktop->setActive(false);
    // The three dots of "old" go away when writing begins, a and b add one each, and Backspace
    // takes one. Then one dot gives way to seven for "new one". The letter c is told openly, since
    // the field is no longer secure by then.
    EXPECT_EQ(texts.join(u' '), "●●●> >● >● ●> ●>●●●●●●● c");
}

// They ask for each child, which would take them minutes.
TEST_F(ScreenReaders, GetOfAVeryLongListWhatIsNearTheScreen) {
    songs->count = 50000;
    const auto table = addSongs();
    // With this many rows the list calls itself a group, with a part of the rows as its children.
    auto *list = reader.find("", QAccessible::Grouping); // readers count the rows of a list
    ASSERT_TRUE(list);
    auto *first = list->child(0);
    EXPECT_LT(list->childCount(), 200);
    table->scrollToRow({0, 30000}, ScrollPosition::Top, false);
    // Row 30050 lies some 44 rows below what is seen after the scroll, so the children reach
    // beyond the screen.
    EXPECT_TRUE(reader.find("Song 30050."));
    EXPECT_LT(list->childCount(), 300);
    // No longer among the children, but a reader may still hold it. Its name and its press have to
    // work all the same, and the press plays song 0.
    EXPECT_EQ(list->indexOfChild(first), -1);
    EXPECT_EQ(Reader::nameOf(*first), "Song 0.");
    reader.press(*first);
    EXPECT_THAT(songs->played, ElementsAre("Song 0."));
}

// Some only ask, and are never sent anywhere.
TEST_F(ScreenReaders, LetGoOfWhatIsGone) {
    ScreenReader::setListener({});
    // Takes the former page away and puts forty new labels in its place. The lambda keeps the page
    // itself from one call to the next.
    auto showTexts = [&, page = ViewPtr()]() mutable {
        if (page)
            page->removeFromSuperview();
        page = window->add<UIView>(window->bounds());
        for (int line = 0; line < 40; ++line)
            page->add<UILabel>({0, 10.0 * line, 200, 10})->setText(QString::number(line));
    };
    showTexts();
    // An id and not the pointer, since the thing behind it is meant to be deleted by the end.
    // Asking for the id then gives null.
    const auto first = QAccessible::uniqueId(reader.find("0"));
    // Asking for a text each time makes new things for the reader, though nobody listens to
    // events. The old ones have to go even so.
    for (int time = 0; time < 100; ++time) {
        showTexts();
        ASSERT_TRUE(reader.find("39"));
        hand.wait(20);
    }
    EXPECT_FALSE(QAccessible::accessibleInterface(first));
}

// Some readers pass over whatever has other things in it.
TEST_F(ScreenReaders, HearInEachRowWhatItSaysAndCountNothingButRows) {
    const auto table = addSongs();
    songs->count = 2;
    const auto header = make<UILabel>({0, 0, 200, 20});
    header->setText("2 songs");
    table->setHeaderView(header);
    // The count was changed after the table had been given its songs, so it has to ask again.
    table->reloadData();
    // Each row's name comes twice: once for the row and once for a text inside it, for readers
    // that skip the row. The header comes first and isn't part of the list.
    EXPECT_THAT(reader.names(),
                ElementsAre("2 songs", "", "Song 0.", "Song 0.", "Love", "Song 1.", "Song 1.", "Love"));
    auto *list = reader.find("", QAccessible::List);
    ASSERT_EQ(list->childCount(), 2);
    auto *said = list->child(1)->child(0);
    EXPECT_EQ(said->role(), QAccessible::StaticText);
    // The text has to leave out the heart's place, or a click on the one could land on the other.
    EXPECT_FALSE(said->rect().intersects(list->child(1)->child(1)->rect()));
    reader.press(*said);
    // Pressing the text leads the reader to the whole row, not to the text.
    EXPECT_EQ(reader.window()->focusChild(), list->child(1));
}

// They take for one line what has one middle.
TEST_F(ScreenReaders, FindWhatLiesInARowOnOneLineThoughABarCoversMostOfIt) {
    const auto table = addSongs();
    table->setRowHeight(60);
    // Rows of 60 from y 100 put row 2 at 220 to 280. The bar starts at 245 and leaves 25 of it,
    // less than half.
    const auto bar = window->add<UIButton>({0, 245, 200, 195});
    bar->setTitle("Bar");
    bar->addTarget(weak(bar.get()), [](UIControl &) {});
    for (const char *song : {"Song 0.", "Song 2."}) { // seen whole, and less than its half
        auto *row = reader.find(song);
        ASSERT_EQ(row->childCount(), 2);
        const auto text = row->child(0)->rect(), heart = row->child(1)->rect();
        EXPECT_EQ(text.top(), heart.top()) << song;
        EXPECT_EQ(text.bottom(), heart.bottom()) << song;
        // The middle of what is reported must lie above the bar, or a click there would press the
        // bar. Rectangles of accessible things are in screen coordinates, hence the mapping.
        EXPECT_LE(heart.center().y(), window->surface().mapToGlobal(QPoint(0, 245)).y());
    }
}

TEST_F(ScreenReaders, ClickOnTheMiddleOrTheEdgeOfWhatTheyHaveFound) {
    // Broken numbers on purpose: a corner rounded down to 10, 50 would lie outside the view, and
    // the tap on it would be lost.
    const auto ground = window->add<UIView>({10.4, 50.4, 150.3, 100.3});
    int taps = 0;
    ground->addGestureRecognizer(make<UIGestureRecognizer>(UIGestureRecognizer::Tap, weak(ground.get()),
                                                           [&](UIGestureRecognizer &) { ++taps; }));
    ground->add<UILabel>({0, 0, 50, 20})->setText("Play");
    // Reaches over the middle of the ground, which is at about 75, 50 inside it. A tap there would
    // go to the button, so the reader is offered the text's own place to click on.
    const auto button = ground->add<UIButton>({40, 30, 70, 40});
    button->setTitle("Stop");
    button->addTarget(weak(button.get()), [](UIControl &) {});
    auto *group = reader.find("Play", QAccessible::Grouping);
    ASSERT_TRUE(group);
    EXPECT_EQ(group->child(0)->role(), QAccessible::Button); // else it would be said twice
    const auto inWindow = [&](QPoint place) { return QPointF(window->surface().mapFromGlobal(place)); };
    const auto text = group->child(0)->rect();
    hand.tap(inWindow(text.center()));
    EXPECT_EQ(taps, 1);
    hand.tap(inWindow(group->rect().topLeft()));
    EXPECT_EQ(taps, 2);
}

TEST_F(ScreenReaders, HearWhatAClickHasChanged) {
    const auto heart = window->add<UIButton>({0, 0, 100, 30});
    heart->setTitle("Love");
    heart->addTarget(weak(heart.get()), [](UIControl &self) {
        auto &button = static_cast<UIButton &>(self);
        button.setTitle(button.title() == u"Love" ? "Unlove" : "Love");
    });
    const auto clickAndListen = [&] {
        // Comes before the clearing, so that whatever this makes heard isn't taken for the effect
        // of the click.
        reader.window();
        reader.heard.clear();
        click({50, 15});
        hand.wait(1000);
        return reader.heard.value(reader.heard.size() - 1);
    };
    EXPECT_EQ(clickAndListen(), "Unlove");
    EXPECT_EQ(clickAndListen(), "Love");
    EXPECT_EQ(reader.window()->focusChild(), reader.find("Love"));
    // Not what changes by itself.
    hand.wait(5000);
    // The last click is over five seconds old, so the new title isn't taken for its result and the
    // reader stays on the same thing.
    const auto *loved = reader.window()->focusChild();
    heart->setTitle("Loved by 2");
    hand.wait(200);
    EXPECT_EQ(reader.window()->focusChild(), loved);
    // Or a key, at any time.
    hand.key(Qt::Key_Escape);
    heart->setTitle("Unlove");
    hand.wait(200);
    // After a key the changed button is a new thing for the reader, though it is the same view in
    // the same place.
    EXPECT_NE(reader.window()->focusChild(), loved);
    EXPECT_EQ(clickAndListen(), "Love");
    // It may take until a slide has ended.
    heart->removeTargets();
    Timer slide;
    heart->addTarget(weak(heart.get()), [&](UIControl &) {
        // The title changes 800 ms after the click, within the second that clickAndListen waits.
        // The timer is a local of the test, so it is still there when it fires.
        slide = RunLoop::after(Milliseconds(800), [&] { heart->setTitle("Back"); });
    });
    const auto *former = reader.window()->focusChild();
    // Taken before the click, because the former thing reports another place afterwards.
    const auto place = former->rect();
    EXPECT_EQ(clickAndListen(), "Back");
    // Some readers take two things with one name in one place for the same, and say nothing.
    EXPECT_NE(reader.window()->focusChild(), former);
    EXPECT_EQ(reader.window()->focusChild()->rect(), place);
    EXPECT_EQ(former->text(QAccessible::Name), "Love");
    EXPECT_NE(former->rect(), place);
}

// Readers ask a thing only once in what it lies.
TEST_F(ScreenReaders, FindWhatLiesInARowAnewWhenThatIsCalledOtherwise) {
    const auto table = addSongs();
    // Notes for each thing in the window the id of what it lies in.
    const auto parents = [&] {
        std::map<QAccessible::Id, QAccessible::Id> found;
        for (auto *thing : reader.all())
            found[QAccessible::uniqueId(thing)] = QAccessible::uniqueId(thing->parent());
        return found;
    };
    reader.press("Song 2.");
    const auto before = parents();
    table->cellAt({0, 2})->textLabel().setText("Song 2, playing");
    hand.wait(200);
    EXPECT_EQ(reader.heard.value(reader.heard.size() - 1), "Song 2, playing");
    // A thing that was known before must still lie in the same one. If its row has become a new
    // thing, the contents have to be new too.
    for (const auto &[thing, parent] : parents())
        EXPECT_TRUE(!before.contains(thing) || before.at(thing) == parent);
}

// One that isn't sure whether its click has arrived does the same again, and then by an action.
TEST_F(ScreenReaders, PressOnceWhateverBecomesOfTheirClicks) {
    int presses = 0;
    const auto heart = window->add<UIButton>({0, 0, 100, 30});
    heart->setTitle("Love");
    heart->addTarget(
        weak(heart.get()), [&](UIControl &) { ++presses; });
    const auto act = [&] {
        reader.find("Love")->actionInterface()->doAction(QAccessibleActionInterface::pressAction());
    };
    // The ways are a for the action, c for a click and C for a click one point beside it, 10 ms
    // apart. The second of waiting lets a late press still be counted.
    const auto pressesAfter = [&](const std::vector<char> &ways) {
        presses = 0;
        for (const char way : ways) {
            way == 'a' ? act() : way == 'c' ? click({50, 15}) : click({51, 15});
            hand.wait(10);
        }
        hand.wait(1000);
        return presses;
    };
    // A click, its repetition and the action are one wish and give one press, in either order.
    EXPECT_EQ(pressesAfter({'c', 'C', 'a'}), 1);
    EXPECT_EQ(pressesAfter({'a', 'c', 'C'}), 1);
    EXPECT_EQ(pressesAfter({'a', 'a'}), 2); // these are meant
    click({50, 15});
    hand.wait(200);
    // A click 200 ms after another is no longer a repetition, and has to press again.
    EXPECT_EQ(pressesAfter({'c'}), 1);
}

TEST_F(ScreenReaders, GoOnWithTheTitleOfAScreenThatSlidesIn) {
    const auto open = window->add<UIButton>({0, 200, 200, 40});
    open->setTitle("Settings");
    // Starts just right of the window and slides in over a second. Its left edge comes first, so
    // the setting at x 0 is seen before the title at x 150. The reader must wait for the title all
    // the same.
    const auto screen = make<UIView>({200, 0, 200, 440});
    screen->setBackground(QColor(Qt::white));
    const auto name = screen->add<Title>({150, 0, 50, 40});
    name->setText("All settings");
    screen->add<UILabel>({0, 200, 200, 40})->setText("A setting");
    open->addTarget(weak(open.get()), [&](UIControl &) {
        // The button on which the reader stands is gone at once, while its successor is still
        // outside the window.
        open->removeFromSuperview();
        window->addSubview(screen);
        UIView::animate(1, [&] { screen->setFrame(window->bounds()); });
    });
    reader.press("Settings");
    hand.wait(1500);
    EXPECT_THAT(reader.heard, Not(Contains("A setting")));
    const auto *title = reader.window()->focusChild();
    ASSERT_TRUE(title && title->role() == QAccessible::Heading);
    // textInterface() isn't const, while the pointer is.
    auto *text = const_cast<QAccessibleInterface *>(title)->textInterface();
    ASSERT_TRUE(text);
    EXPECT_EQ(text->text(0, text->characterCount()), "All settings");
    reader.heard.clear();
    // A heading on which the reader stands is read again when its text changes, and once only.
    name->setText("Sound");
    hand.wait(200);
    EXPECT_THAT(reader.heard, ElementsAre("Sound"));
}

// Whether they go back from the heading, which the bar has for every screen, or from what lies below it.
TEST_F(ScreenReaders, ComeBackToTheRowThatHasLedThemAwayThoughItHasBeenScrolledOff) {
    const auto heading = window->add<Title>({0, 0, 200, 40});
    heading->setText("All songs");
    const auto table = addSongs();
    const auto screen = make<UIView>({0, 40, 200, 400});
    screen->setBackground(QColor(Qt::white));
    screen->add<UIButton>({0, 0, 200, 40})->setTitle("Play all");
    // Lays the other screen over the list or takes it off, and changes the heading that both
    // share. The heading itself stays the same view.
    const auto open = [&](bool isOpen) {
        isOpen ? window->addSubview(screen) : screen->removeFromSuperview();
        heading->setText(isOpen ? "Works" : "All songs");
        hand.wait(500);
    };
    hand.wait(200);
    press(Qt::Key_Down);
    // With 0 the reader goes back from the heading, with 1 from the first thing below it.
    for (const int downs : {0, 1}) {
        for (const char *thing : {"Song 2.", "Love"}) {
            // Brings Song 2 into sight again, since the round before has left the list at row 60.
            table->scrollToRow({0, 0}, ScrollPosition::Top, false);
            reader.window();
            reader.press(thing == QString("Love") ? *reader.find("Song 2.")->child(1) : *reader.find(thing));
            open(true);
            EXPECT_EQ(Reader::nameOf(*reader.window()->focusChild()), "Works");
            press(Qt::Key_Down, downs);
            table->scrollToRow({0, 60}, ScrollPosition::Top, false); // to the next song, when one has ended
            open(false);
            // Row 2 is far out of sight now, and its view may serve another song. The reader still
            // comes back to it, to the row even where the heart was pressed.
            EXPECT_EQ(Reader::nameOf(*reader.window()->focusChild()), "Song 2.") << thing << downs;
        }
    }
}

TEST_F(ScreenReaders, AreNotSentBackOnceTheyAreThereByAnotherWay) {
    const auto column = window->add<UIButton>({0, 400, 200, 40});
    column->setTitle("My music");
    const auto artists = window->add<UIView>({0, 0, 200, 400});
    const auto artist = artists->add<UIButton>({0, 100, 200, 40});
    artist->setTitle("Anna");
    const auto edit = artists->add<UIButton>({0, 200, 200, 40});
    edit->setTitle("Edit");
    const auto works = window->add<UIView>(artists->frame());
    works->add<Title>({0, 0, 200, 40})->setText("Songs");
    works->setHidden(true);
    // Swaps the two views by hiding, so the pressed artist is still there when the reader returns.
    const auto show = [&](bool isWorks) {
        artists->setHidden(isWorks);
        works->setHidden(!isWorks);
    };
    artist->addTarget(
        weak(artist.get()), [&](UIControl &) { show(true); });
    column->addTarget(weak(column.get()), [&](UIControl &) { show(false); });
    edit->addTarget(weak(edit.get()), [&](UIControl &) {
        edit->removeFromSuperview();
        artists->add<UIButton>({0, 200, 200, 40})->setTitle("Done");
    });
    reader.press("Anna");
    EXPECT_EQ(reader.heard.value(reader.heard.size() - 1), "Songs");
    // Leads back by a button that is there on both screens, not by closing the songs. The memory
    // of having left from Anna has to end with it.
    reader.press("My music");
    reader.press("Edit");
    // Edit is replaced by Done in the same place. Had the way back to Anna still been kept, the
    // reader might be sent there instead.
    EXPECT_EQ(reader.heard.value(reader.heard.size() - 1), "Done");
}

// They read a copy of the screen, which they make when they are told where they are.
TEST_F(ScreenReaders, AreToldAnewWhereTheyAreWhenAScreenComesUpLateBesideThat) {
    const auto row = window->add<UIButton>({0, 200, 200, 40});
    row->setTitle("Search");
    Timer screen;
    row->addTarget(weak(row.get()), [&](UIControl &) {
        // The title comes 600 ms after the press and leaves the button where it is, so nothing
        // that the reader stands on has changed.
        screen = RunLoop::after(Milliseconds(600), [&] {
            window->add<Title>({0, 0, 200, 40})->setText("Hot words");
        });
    });
    reader.press("Search");
    const auto *before = reader.window()->focusChild();
    ASSERT_EQ(before, reader.find("Search"));
    hand.wait(1000);
    const auto *now = reader.window()->focusChild();
    // A new thing for the same button makes the reader look at the screen afresh, without moving
    // it elsewhere.
    EXPECT_NE(now, before);
    EXPECT_EQ(now, reader.find("Search"));

    const auto namesake = window->add<UIButton>({0, 300, 200, 40});
    namesake->setTitle("Films");
    namesake->addTarget(weak(namesake.get()), [&](UIControl &) {
        window->add<Title>({0, 40, 200, 40})->setText("Films");
    });
    reader.heard.clear();
    reader.press("Films");
    // The new title has the same name as the pressed button. It is to be heard once and not once
    // for each.
    EXPECT_THAT(reader.heard, ElementsAre("Films"));
}

TEST_F(ScreenReaders, StayInADialogWhoseLastThingIsAField) {
    struct Panel : UIView {
        AccessibleElement accessibleElement() override {
            return {.role = QAccessible::Dialog, .marks = {{"Close", bounds()}}};
        }
    };
    const auto panel = window->add<Panel>(window->bounds());
    panel->add<Title>({0, 0, 200, 40})->setText("Feedback");
    const auto field = panel->add<UITextField>({0, 50, 200, 30});
    field->setPlaceholder("Your words");
    reader.press("Your words");
    // The field is the last thing in the dialog. When writing ends, the reader goes to the
    // dialog's title and not out to something behind it.
    field->resignFirstResponder();
    hand.wait(500);
    ASSERT_TRUE(reader.window()->focusChild());
    EXPECT_EQ(Reader::nameOf(*reader.window()->focusChild()), "Feedback");
}

TEST_F(ScreenReaders, AreToldEachTimeThatTheyAreBackOnWhatHasAskedForWords) {
    const auto field = window->add<UITextField>({0, 50, 200, 30});
    const auto add = window->add<UIButton>({0, 0, 200, 40});
    add->setTitle("New list");
    add->addTarget(weak(add.get()), [&](UIControl &) { field->becomeFirstResponder(); });
    // The second round has the same start and the same end as the first. Coming back must be told
    // again, though the reader was last told of the same button.
    for (int time = 0; time < 2; ++time) {
        reader.press("New list");
        reader.heard.clear();
        field->resignFirstResponder();
        hand.wait(500);
        EXPECT_THAT(reader.heard, ElementsAre("New list"));
    }
}

TEST_F(ScreenReaders, GoOnWithTheFirstResultOfASearch) {
    const auto results = window->add<UIView>({0, 100, 200, 300});
    const auto table = results->add<UITableView>(results->bounds());
    songs->count = 0;
    table->setDelegate(songs);
    const auto search = window->add<UIButton>({0, 0, 200, 40});
    search->setTitle("Search");
    // Asks for the reader to be led into the results, which may still be empty at that moment.
    search->addTarget(weak(search.get()), [&](UIControl &) { ScreenReader::goOnIn(*results); });
    reader.press("Search");
    hand.wait(2000);
    EXPECT_THAT(reader.heard, Not(Contains("Song 0.")));
    songs->count = 3;
    // The rows come more than two seconds after the press, and the wish to go on there has to have
    // lasted that long.
    table->reloadData();
    hand.wait(200);
    EXPECT_EQ(reader.heard.value(reader.heard.size() - 1), "Song 0.");

    table->removeFromSuperview();
    const auto tip = results->add<UILabel>({0, 0, 200, 20});
    tip->setText("No connection, tap to try again");
    // Makes the text something that can be pressed. Here it is in place before the search, so it
    // is heard without a reload.
    tip->addGestureRecognizer(
        make<UIGestureRecognizer>(UIGestureRecognizer::Tap, weak(tip.get()), [](UIGestureRecognizer &) {}));
    reader.press("Search");
    EXPECT_EQ(reader.heard.value(reader.heard.size() - 1), "No connection, tap to try again");
}

TEST_F(ScreenReaders, HearTheWordsOfAValue) {
    const auto pages = window->add<UIPageControl>({0, 0, 100, 20});
    pages->setPageCount(2);
    pages->setCurrentPage(1);
    auto *found = reader.find("页", QAccessible::SpinBox);
    ASSERT_TRUE(found && found->textInterface() && found->valueInterface());
    // Pages count from 0 in the control but from 1 for the reader, so page 1 of two is "2/2".
    // Setting the value 1 leads to the first page.
    EXPECT_EQ(found->textInterface()->text(0, found->textInterface()->characterCount()), "2/2");
    EXPECT_EQ(Reader::nameOf(*found->child(0)), "页");
    found->valueInterface()->setCurrentValue(1);
    hand.wait(50);
    EXPECT_EQ(found->text(QAccessible::Value), "1/2");
}

TEST_F(ScreenReaders, KeepNoHoldOfARowsViewsWhenTheyServeAnother) {
    const auto table = addSongs();
    auto *heart = reader.find("Song 1.")->child(1);
    ASSERT_EQ(Reader::nameOf(*heart), "Love");
    table->scrollToRow({0, 60}, ScrollPosition::Top, false);
    // Makes the next frame at once, so the rows have taken up their new songs before the check.
    window->composer().makeFrame();
    EXPECT_FALSE(heart->isValid());
    // The view behind this heart now belongs to another row. A late press has to do nothing rather
    // than love the wrong song.
    heart->actionInterface()->doAction(QAccessibleActionInterface::pressAction());
    hand.wait(50);
    EXPECT_THAT(songs->loved, ElementsAre());

    const auto *row = reader.find("Song 60.");
    table->removeFromSuperview();
    window->composer().makeFrame();
    EXPECT_FALSE(row->isValid());
    // The row's table is gone, but a reader may go on asking. It gets no children and no parent,
    // not those of a former time.
    EXPECT_EQ(row->childCount(), 0);
    EXPECT_EQ(row->parent(), nullptr);
}

TEST_F(ScreenReaders, HearOfARowOffTheScreenNothingOfTheOneThatItsViewHasServed) {
    const auto table = addSongs();
    reader.press("Song 6.");
    // Leaves room for about two rows, so row 6 loses its view. That it is selected must come from
    // the table and not from a view.
    table->setFrame({0, 100, 200, 100});
    reader.window();
    auto *list = reader.find("", QAccessible::List);
    // Row 50 has no view of its own either, and must not take over the mark of a cell that once
    // showed row 6.
    EXPECT_FALSE(list->child(50)->state().selected);
    EXPECT_TRUE(list->child(6)->state().selected);
}

TEST_F(ScreenReaders, KnowTheHeadingsOfAGridApartThoughOneViewServesThemAll) {
    struct Charts : UICollectionViewDelegate {
        int numberOfSections(UICollectionView &) override { return 3; }
        int numberOfItems(UICollectionView &, int) override { return 20; }
        ItemPtr cellForItem(UICollectionView &grid, IndexPath path) override {
            return grid.dequeue(ElementKind::Cell, "song", path);
        }
        ItemPtr supplementary(UICollectionView &grid, ElementKind kind, IndexPath path) override {
            struct Heading : UICollectionReusableView {
                std::shared_ptr<UILabel> name;
                void init() override {
                    UICollectionReusableView::init();
                    name = add<UILabel>({0, 0, 200, 20});
                }
            };
            // Registered under one name for all sections, so the grid may use the same heading
            // view again for the next chart.
            grid.registerView(kind, "chart", [] { return make<Heading>({}); });
            const auto heading = grid.dequeue(kind, "chart", path);
            static_cast<Heading &>(*heading).name->setText(QString("Chart %1").arg(path.section));
            return heading;
        }
    };
    const auto charts = std::make_shared<Charts>();
    const auto layout = std::make_shared<UICollectionViewFlowLayout>();
    layout->setItemSize({200, 100});
    layout->setHeaderSize({200, 20});
    const auto grid = window->add<UICollectionView>({0, 0, 200, 300}, layout);
    grid->setDelegate(charts);
    auto *first = reader.find("Chart 0");
    ASSERT_TRUE(first);
    // Twenty items of 100 lie between the two headings, so the first is far out of the 300 seen
    // when the second appears.
    grid->scrollToItem({1, 0}, ScrollPosition::Middle, false);
    auto *second = reader.find("Chart 1");
    ASSERT_TRUE(second);
    // The view may be the same, but the reader has to get a new thing, and the old one has to say
    // that it no longer holds.
    EXPECT_NE(second, first);
    EXPECT_FALSE(first->isValid());
}

TEST_F(ScreenReaders, ReachOnlyAnAlertWhileItAsksAndAreSentThereAndBack) {
    addSongs();
    reader.press("Song 2.");
    reader.heard.clear();
    const auto isThere = [](QAccessible::Id thing) {
        return QAccessible::accessibleInterface(thing) != nullptr;
    };
    auto *row = reader.window()->focusChild();
    // Ids, so that the check below doesn't touch things that might be gone.
    const auto before = {QAccessible::uniqueId(row), QAccessible::uniqueId(row->parent())};
    // Neither button has this number, so it shows that no answer has come yet.
    int answer = -1;
    const auto alert =
        make<UIAlertView>({}, "Delete?", "It can't be undone.", "Cancel", QStringList("Delete"));
    alert->onButton(weak(alert.get()), [&](int button) { answer = button; });
    alert->show();
    hand.wait(500);
    EXPECT_TRUE(std::ranges::all_of(before, isThere)); // readers look back
    // The title and the message are joined into one name. It stands for the alert itself and again
    // for its text, and the songs behind aren't listed.
    EXPECT_THAT(reader.names(), ElementsAre("Delete?，It can't be undone.", "Delete?，It can't be undone.",
                                            "Cancel", "Delete"));
    EXPECT_THAT(reader.heard, ElementsAre("Delete?，It can't be undone."));
    hand.key(Qt::Key_Enter, {}, Qt::KeypadModifier); // by which some are asked where they are
    EXPECT_EQ(answer, -1);
    reader.press(*reader.find("Delete", QAccessible::Button));
    EXPECT_EQ(answer, 1);
    hand.wait(500);
    // The second thing heard since the row was pressed: first the alert, then the row to which the
    // reader is sent back.
    EXPECT_EQ(reader.heard.value(1), "Song 2.");
}

TEST_F(ScreenReaders, StayOnARowThatIsScrolledAway) {
    const auto table = addSongs();
    reader.press("Song 2.");
    const auto *row = reader.window()->focusChild();
    table->scrollToRow({0, 60}, ScrollPosition::Top, false);
    hand.wait(500);
    // The same thing as before, not a new one of the same name: scrolling alone doesn't move the
    // reader.
    EXPECT_EQ(reader.window()->focusChild(), row);
}

TEST_F(ScreenReaders, StayWithTheirRowUndisturbedWhileOthersComeAboveIt) {
    const auto table = addSongs();
    ASSERT_EQ(press(Qt::Key_Down, 3), "Song 2.");
    auto *const row = reader.window()->focusChild();
    hand.wait(4000);
    reader.heard.clear();
    for (int time = 0; time < 3; ++time) {
        table->reloadData();
        // Tells the table that each row now stands one further down, since the cells don't say so.
        // Three rounds take the reader's row from 2 to 5.
        table->followRows([](int before, int now) { return now == before + 1; }, 0);
        hand.wait(2000);
    }
    EXPECT_THAT(reader.heard, ElementsAre()) << "it may be reading elsewhere";
    // The thing stays the same while its number and name change, so nothing needs to be said.
    EXPECT_EQ(reader.window()->focusChild(), row);
    EXPECT_EQ(Reader::nameOf(*row), "Song 5.");
    EXPECT_EQ(press(Qt::Key_Down), "Song 6.");
}

TEST_F(ScreenReaders, HearWhichRowIsTicked) {
    const auto table = addSongs();
    songs->count = 2;
    reader.window();
    table->cellAt({0, 1})->setAccessoryType(UITableViewCell::Checkmark);
    // The tick is part of the row's name, put behind the text in the words of the app's own
    // bundle.
    EXPECT_THAT(reader.names(), Contains("Song 1.，" + Bundle::text("Picture_Chosen")));
}

TEST_F(ScreenReaders, FindASwitchByItsRowAndAFieldByTheTextBesideIt) {
    struct Settings : UITableViewDelegate {
        // Made once and kept here, so the test can look at the switch after the row has been built
        // around it.
        std::shared_ptr<UISwitch> toggle = make<UISwitch>({});
        int numberOfRows(UITableView &, int) override { return 1; }
        CellPtr cellForRow(UITableView &, IndexPath) override {
            auto cell = make<UITableViewCell>({});
            cell->textLabel().setText("Only Wi-Fi");
            cell->setAccessoryView(toggle);
            return cell;
        }
        // The row itself can't be selected, so a press on it has to go to its switch.
        bool shouldSelect(UITableView &, IndexPath) override { return false; }
    };
    const auto settings = std::make_shared<Settings>();
    window->add<UITableView>({0, 100, 200, 300})->setDelegate(settings);
    window->add<UILabel>({0, 0, 60, 30})->setText("Name");
    const auto field = window->add<UITextField>({70, 0, 100, 30});
    field->setShowsClearButton(true);
    // The field has neither text nor placeholder. Its name comes from the label that ends at x 60,
    // just left of it.
    EXPECT_EQ(reader.find("Name")->role(), QAccessible::EditableText);

    auto *row = reader.find("Only Wi-Fi");
    EXPECT_EQ(row->role(), QAccessible::CheckBox);
    EXPECT_FALSE(reader.find("", QAccessible::List)); // whose rows they would count, and not this one
    EXPECT_FALSE(row->state().checked);
    reader.press(*row);
    EXPECT_TRUE(settings->toggle->on());
    EXPECT_TRUE(row->state().checked);

    // What a reader writes counts as typed.
    QStringList typed;
    field->addTarget(
        weak(field.get()), [&](UIControl &) { typed << field->text(); }, ControlEvent::EditingChanged);
    reader.press("Name");
    auto *editor = reader.window()->focusChild();
    ASSERT_TRUE(editor && editor->editableTextInterface());
    // Goes through Qt's interface for editing and not through keys. Handlers of EditingChanged
    // still have to run, once for this and once when the clear button empties the field.
    editor->editableTextInterface()->insertText(0, "Anna");
    EXPECT_THAT(typed, ElementsAre("Anna"));
    reader.press("清空");
    EXPECT_THAT(typed, ElementsAre("Anna", ""));
}

TEST_F(ScreenReaders, AreToldWhatChangesAndWhatIsAnnounced) {
    const auto label = window->add<UILabel>({0, 0, 200, 20});
    label->setText("Before");
    ASSERT_TRUE(reader.find("Before"));
    reader.heard.clear();
    label->setText("After");
    hand.wait(200);
    EXPECT_EQ(reader.heard.value(0), "After");

    struct Clock : UIView {
        QString time = "0:01";
        AccessibleElement accessibleElement() override {
            return {.role = QAccessible::Button, .name = "Clock", .value = time, .isPressable = true};
        }
    };
    const auto clock = window->add<Clock>({0, 30, 200, 20});
    const auto runsOn = [&] {
        clock->time += '1';
        // The view reports its change by asking for layout. The name stays the same and just the
        // value grows by a digit.
        clock->setNeedsLayout();
        reader.heard.clear();
        hand.wait(200);
        return reader.heard.contains("Clock");
    };
    ASSERT_TRUE(reader.find("Clock"));
    EXPECT_TRUE(runsOn());
    reader.press("Clock");
    // Once the reader stands on the clock, its running on must not be told as if it were reached
    // anew.
    EXPECT_FALSE(runsOn());

    ScreenReader::announce("A new song");
    EXPECT_THAT(reader.heard, Contains("A new song"));
}
