/*
 * Drives text fields, text views and alerts with simulated fingers, keys and input-method events,
 * and checks the text, the focus and the delegate calls that follow. The fixture puts two fields,
 * name above word, into one window. Both report to one shared Log and raise one shared counter, so
 * a test can check the order of calls across the two. Composed text is sent straight to the Qt
 * widget that has the focus at that moment, so a field or text view has to be editing before
 * compose() is called.
 */
#include "platform/ui/controls/TextEditing.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/controls/UITextField.h"
#include "platform/ui/controls/UITextView.h"
#include "platform/ui/views/UIAlertView.h"
#include "support/ActiveWindow.h"
#include "support/Hand.h"

#include <QApplication>
#include <QClipboard>
#include <QInputMethodEvent>
#include <QLineEdit>
#include <QMenu>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

// Writes the delegate's calls down as strings in the order they come, so that one comparison
// checks their order, their number and their arguments.
struct Log : UITextFieldDelegate {
    QStringList calls;
    // While this is empty, nothing is refused. A deletion has an empty replacement, so it still
    // passes when a letter is refused.
    QString refused;
    std::function<void(UITextField &)> onBegin;
    bool shouldChange(UITextField &, int start, int length, const QString &replacement) override {
        // Start, length and new text: "1+0 b" inserts b at 1, and "1+1 " with nothing after the
        // blank deletes the letter at 1.
        calls << QString("%1+%2 %3").arg(start).arg(length).arg(replacement);
        return refused.isEmpty() || replacement != refused;
    }
    bool shouldReturn(UITextField &) override {
        calls << "return";
        return true;
    }
    void didBeginEditing(UITextField &field) override {
        calls << "begin " + field.placeholder();
        // Calling an empty std::function throws, hence the check. The hook runs after the call is
        // logged and may change the text or give up the focus from inside the callback.
        if (onBegin)
            onBegin(field);
    }
    void didEndEditing(UITextField &field) override { calls << "end " + field.placeholder(); }
};

class TextFields : public testing::Test {
protected:
    TextFields() {
        for (const auto &field : {name, word}) {
            window->addSubview(field);
            field->setDelegate(log);
            // Both fields count into the same number, so a test that edits the two of them sees
            // the sum.
            field->addTarget(
                weak(window.get()), [this](UIControl &) { ++changes; }, ControlEvent::EditingChanged);
        }
        name->setPlaceholder("name");
        word->setPlaceholder("word");
        window->makeKeyAndVisible();
        // Without an active window no widget has the key focus, and compose() would have nothing
        // to send its event to.
        activate(window->surface());
    }
    // The first text is the one still being composed and replaces the previous one, so "yin"
    // followed by "yin yue" does not add up. The second is committed for good; with an empty first
    // text it also ends the composing.
    static void compose(const QString &unfinished, const QString &finished = {}) {
        QInputMethodEvent event(unfinished, {});
        event.setCommitString(finished);
        QApplication::sendEvent(QApplication::focusWidget(), &event);
    }

    int changes = 0;
    std::shared_ptr<Log> log = std::make_shared<Log>();
    std::shared_ptr<UIWindow> window = make<UIWindow>({0, 0, 400, 600});
    std::shared_ptr<UITextField> name = make<UITextField>({20, 40, 300, 30});
    std::shared_ptr<UITextField> word = make<UITextField>({20, 80, 300, 30});
    // Declared after the window because it is built from it, and members are initialised in the
    // order of their declaration.
    Hand hand{*window};
};

} // namespace

// Only the first field is tapped. That "secret" lands in the second one shows that the first
// Return moved the focus on, and the second Return then answers with button 1, which is OK.
TEST_F(TextFields, ReturnLeadsThroughAnAlertsFieldsAndConfirmsIt) {
    const auto alert = make<UIAlertView>({}, "Log in", QString(), "Cancel", QStringList{"OK"});
    alert->addTextField();
    alert->addTextField(true);
    QList<int> answers;
    alert->onButton(window, [&](int button) { answers.append(button); });
    alert->show();
    hand.wait(400);
    hand.tap(*alert->textField(0));
    for (const char *text : {"anna", "secret"}) {
        hand.type(text);
        hand.key(Qt::Key_Return);
        hand.wait(400);
    }
    EXPECT_EQ(alert->textField(1)->text(), "secret");
    EXPECT_THAT(answers, ElementsAre(1));
}

// With x refused, b is asked for at position 1 again. The three changes are a, b and the
// Backspace; neither the refused letter nor Return counts.
TEST_F(TextFields, TypingGoesThroughTheDelegate) {
    hand.tap({100, 50});
    log->refused = "x";
    hand.type("axb");
    hand.key(Qt::Key_Backspace);
    hand.key(Qt::Key_Return);
    EXPECT_EQ(name->text(), "a");
    EXPECT_EQ(changes, 3);
    EXPECT_THAT(log->calls, ElementsAre("begin name", "0+0 a", "1+0 x", "1+0 b", "1+1 ", "return"));
    // Text set by the program is no edit by the user and must not raise the event.
    name->setText("by code");
    EXPECT_EQ(changes, 3);
}

// Text being composed appears neither in text() nor as an event. The commit then brings two
// characters at once, which count as a single change.
TEST_F(TextFields, ComposingIsSilentUntilItIsDone) {
    name->becomeFirstResponder();
    compose("yin");
    compose("yin yue");
    EXPECT_EQ(name->text(), "");
    EXPECT_EQ(changes, 0);
    compose("", QStringLiteral("音乐"));
    EXPECT_EQ(name->text(), QStringLiteral("音乐"));
    EXPECT_EQ(changes, 1);
}

TEST_F(TextFields, WhatIsStillComposedIsKeptByATouchAndByTheEndOfEditing) {
    const auto send = make<UIButton>({20, 300, 100, 40});
    window->addSubview(send);
    QStringList sent;
    send->addTarget(weak(window.get()), [&](UIControl &) { sent << name->text(); });
    name->becomeFirstResponder();
    // One committed character followed by an unfinished text makes sure that the composed part is
    // added to what is there and does not replace it.
    compose("", QStringLiteral("新"));
    compose("yin yue");
    hand.tap(*send);
    // The button's action must already read the composed text, so the touch has to take it over
    // before the action runs.
    EXPECT_THAT(sent, ElementsAre(QStringLiteral("新yin yue")));

    // The field goes on editing after the tap on the button, so this is composed behind the text
    // kept before. Tab then ends the editing and keeps it as well.
    compose("hao");
    hand.key(Qt::Key_Tab);
    EXPECT_EQ(name->text(), QStringLiteral("新yin yuehao"));

    // The same rule for the text view, which also has to report that composing is over.
    const auto letter = make<UITextView>({20, 120, 170, 60});
    window->addSubview(letter);
    letter->becomeFirstResponder();
    compose("ge");
    EXPECT_TRUE(letter->isComposing());
    hand.tap(*send);
    EXPECT_EQ(letter->text(), "ge");
    EXPECT_FALSE(letter->isComposing());
}

TEST_F(TextFields, EachTellsOnceOfWhatWasComposedBehindAQuestionOrOnAScreenThatCloses) {
    QStringList told;
    // Reads the text through the control itself, so one function serves both the field on the
    // window and the one in the alert.
    const auto tell = [&](UIControl &field) { told << field.readableText(); };
    name->addTarget(weak(window.get()), tell, ControlEvent::EditingChanged);
    const auto alert = make<UIAlertView>({}, "Name", QString(), "Cancel", QStringList{"OK"});
    alert->addTextField();
    alert->textField(0)->addTarget(weak(window.get()), tell, ControlEvent::EditingChanged);
    const auto ask = window->add<UIButton>({20, 300, 100, 40});
    ask->addTarget(weak(window.get()), [&](UIControl &) { alert->show(); });

    name->becomeFirstResponder();
    compose("yi");
    hand.tap(*ask);
    hand.wait(400);
    hand.tap(*alert->textField(0));
    compose("er");
    // Neither field has reported yet, although the first lost the focus when the alert's field was
    // tapped.
    EXPECT_THAT(told, IsEmpty());
    hand.tap("OK");
    hand.wait(600);
    // One entry for each field, so nothing is told twice. Which of them comes first is left open.
    EXPECT_THAT(told, UnorderedElementsAre("yi", "er"));

    // The first part left "yi" in the field. Clearing it by code raises no event, so the list
    // stays empty for the second part.
    told.clear();
    name->setText("");
    name->becomeFirstResponder();
    compose("san");
    // The finger rests on an empty place while the field is taken out of the window. The event is
    // held back until the finger lifts, and then still reaches its target.
    hand.press({200, 500});
    name->removeFromSuperview();
    hand.wait(400);
    EXPECT_THAT(told, IsEmpty());
    hand.lift();
    EXPECT_THAT(told, ElementsAre("san"));
}

// The fixture gives no field the focus, so the first Tab starts at the first one. Backtab from
// there wraps to the last, and Tab from the last wraps to the first.
TEST_F(TextFields, TabLeadsRoundAllFieldsFromNone) {
    hand.key(Qt::Key_Tab);
    EXPECT_TRUE(name->isFirstResponder());
    hand.key(Qt::Key_Backtab);
    EXPECT_TRUE(word->isFirstResponder());
    hand.key(Qt::Key_Tab);
    EXPECT_TRUE(name->isFirstResponder());
}

// Tab into a field selects its text: "right" replaces "wrong", while typing nothing leaves "word"
// alone. In a text view the cursor goes to the end instead, so " two" is appended.
TEST_F(TextFields, WhoComesToOneByKeyWritesItAnewAndGoesOnInSeveralLines) {
    const auto text = window->add<UITextView>({20, 120, 300, 60});
    name->setText("wrong");
    word->setText("word");
    text->setText("one");
    for (const char *written : {"right", "", " two"}) {
        hand.key(Qt::Key_Tab);
        hand.type(written);
    }
    EXPECT_EQ(name->text() + u'|' + word->text() + u'|' + text->text(), "right|word|one two");
    // Four steps back from the end of "one two" lead from 7 to 3, just behind "one". Leaving and
    // coming back must keep that place, so the comma lands there.
    for (int step = 0; step < 4; ++step)
        hand.key(Qt::Key_Left);
    hand.key(Qt::Key_Backtab);
    hand.key(Qt::Key_Tab);
    hand.type(",");
    EXPECT_EQ(text->text(), "one, two");
}

TEST_F(TextFields, ATapPutsTheCursorThereInAnEnlargedWindowToo) {
    const auto text = make<UITextView>({20, 120, 170, 60});
    window->addSubview(text);
    // Types a mark where the tap put the cursor and returns its index in the two texts joined. In
    // the text view that index is 10 higher, which cancels out as only results for the same place
    // are compared.
    const auto typedAt = [&](QPointF place) {
        name->setText("MMMMMMMMMM");
        text->setText("MMMMMMMMMM");
        hand.tap(place);
        hand.type("|");
        return (name->text() + text->text()).indexOf(u'|');
    };
    for (const QPointF place : {QPointF(130, 55), {130, 130}}) {
        window->setShorterSide(400);
        const auto before = typedAt(place);
        // Ends the editing so that the next tap has to open the editor anew, at the other scale.
        TextEditing::endCurrent();
        window->setShorterSide(200);
        EXPECT_NEAR(typedAt(place), before, 1);
        TextEditing::endCurrent();
    }
}

TEST_F(TextFields, ATapInALongTextPutsTheCursorIntoTheLineThatIsSeenThere) {
    const auto text = window->add<UITextView>({20, 120, 170, 60});
    for (const double scrolled : {0.0, 100.0}) {
        TextEditing::endCurrent();
        QStringList lines;
        for (int line = 0; line < 30; ++line)
            lines.append(QString::number(line));
        text->setText(lines.join(u'\n'));
        // The content size has to be up to date before the offset is set, and the expected line is
        // worked out from it.
        window->layoutIfNeeded();
        text->setContentOffset({0, scrolled});
        hand.tap({180, 150});
        hand.type("|");
        const auto place = text->text().section(u'|', 0, 0).count(u'\n');
        EXPECT_NEAR(place, (scrolled + 30) / text->contentSize().height() * 30, 1) << scrolled;
    }
}

TEST_F(TextFields, AFingerThatRestsOpensTheMenuForCopyingAndPasting) {
    const auto text = window->add<UITextView>({20, 120, 170, 60});
    const auto choose = [&](QPointF place, const QString &entry) {
        hand.press(place);
        hand.wait(600);
        auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
        // A failed ASSERT leaves only this lambda, not the test, and it needs a function that
        // returns void.
        ASSERT_TRUE(menu);
        for (auto *action : menu->actions())
            if (action->text().remove(u'&').startsWith(entry))
                action->trigger();
        menu->close();
        hand.lift();
    };
    // The first place lies in the field, the second in the text view. Cut empties the one in use,
    // so the two texts joined are always that of the one being tried.
    for (const QPointF place : {QPointF(100, 55), {100, 130}}) {
        QApplication::clipboard()->setText("from afar");
        choose(place, "Paste");
        EXPECT_EQ(name->text() + text->text(), "from afar");
        // Makes the text differ from what was pasted; otherwise the clipboard would look right
        // even if Cut had not written to it.
        hand.type("!");
        choose(place, "Select All");
        choose(place, "Cut");
        EXPECT_EQ(QApplication::clipboard()->text(), "from afar!");
        EXPECT_EQ(name->text() + text->text(), "");
    }
}

TEST_F(TextFields, FingersSelectWordsAndParts) {
    name->setText("one two three");
    hand.tap({30, 55});
    const auto *editor = qobject_cast<QLineEdit *>(QApplication::focusWidget());
    // Long enough that the first tap does not count together with the next two, which are meant as
    // a double tap on "one".
    hand.wait(1000);
    for (int taps = 0; taps < 2; ++taps)
        hand.tap({30, 55});
    EXPECT_EQ(editor->selectedText(), "one");
    hand.wait(1000);
    hand.drag({22, 55}, {300, 55});
    EXPECT_EQ(editor->selectedText(), "one two three");
}

TEST_F(TextFields, AFingerThatTheDesktopTakesClearsNothing) {
    constexpr QPointF Sign(305, 55);
    name->setShowsClearButton(true);
    name->setText("one two three");
    hand.tap({30, 55});
    // The finger crosses the sign from 311 to 299 and is then taken away without lifting, which
    // must not count as a tap. The real tap afterwards proves that the sign was there.
    hand.press(Sign + QPointF(6, 0));
    hand.moveTo(Sign - QPointF(6, 0));
    hand.loseFingers();
    EXPECT_EQ(name->text(), "one two three");
    hand.wait(1000);
    hand.tap(Sign);
    EXPECT_EQ(name->text(), "");
}

TEST_F(TextFields, AFingerOnASignThatHasGoneClearsNothing) {
    name->setShowsClearButton(true);
    name->setText("one two three");
    hand.tap({30, 55});
    hand.press({305, 55});
    // The sign goes when the other field takes the focus, so lifting the finger where it was must
    // do nothing.
    word->becomeFirstResponder();
    hand.lift();
    EXPECT_EQ(name->text(), "one two three");
}

// The old field ends before the new one begins, and a tap on an empty place leaves the focus where
// it is. A field that resigns inside its own begin call leaves neither with the focus.
TEST_F(TextFields, OneFieldAtATime) {
    name->becomeFirstResponder();
    hand.key(Qt::Key_Tab);
    EXPECT_TRUE(word->isFirstResponder());
    EXPECT_THAT(log->calls, ElementsAre("begin name", "end name", "begin word"));
    hand.tap({100, 400});
    EXPECT_TRUE(word->isFirstResponder());
    log->onBegin = [](UITextField &field) { field.resignFirstResponder(); };
    hand.tap({100, 50});
    EXPECT_FALSE(name->isFirstResponder());
    EXPECT_FALSE(word->isFirstResponder());
}

// The call returns false without a window, but adding the field later fulfils it. Taking the field
// out again gives the focus up.
TEST_F(TextFields, TheWishForAFieldOutsideTheWindowIsRemembered) {
    const auto later = make<UITextField>({20, 120, 300, 30});
    EXPECT_FALSE(later->becomeFirstResponder());
    window->addSubview(later);
    EXPECT_TRUE(later->isFirstResponder());
    later->removeFromSuperview();
    EXPECT_FALSE(later->isFirstResponder());
}

TEST_F(TextFields, TheEditorHidesUnderWhatCoversTheField) {
    name->becomeFirstResponder();
    hand.type("ab");
    compose("c");
    auto *editor = QApplication::focusWidget();
    // Covers the upper 300 of the window and so the whole field. The unfinished "c" is kept when
    // the editor hides, and typing goes on behind it once the panel is gone.
    const auto panel = make<UIView>({0, 0, 400, 300});
    window->addSubview(panel);
    hand.wait(50);
    EXPECT_FALSE(editor->isVisible());
    compose("", "secret"); // is meant for something else
    EXPECT_EQ(name->text(), "abc");
    panel->removeFromSuperview();
    hand.wait(50);
    EXPECT_TRUE(editor->isVisible());
    hand.type("d");
    EXPECT_EQ(name->text(), "abcd");
}

TEST_F(TextFields, NothingIsLostThatIsTypedWhileTheFieldSlidesIn) {
    name->becomeFirstResponder();
    // Sends the key to the window's surface and not to the focus widget, so the window has to pass
    // it on to the field. The key code is 0; only the letter counts.
    const auto typeIntoTheWindow = [&](QChar letter) {
        QKeyEvent press(QEvent::KeyPress, 0, Qt::NoModifier, letter);
        QApplication::sendEvent(&window->surface(), &press);
    };
    UIView::animate(0.3, [&] { name->setCenter({200, 300}); });
    // A third of the slide is over, so both letters arrive on the way. The later wait of 300 goes
    // past its end.
    hand.wait(100);
    typeIntoTheWindow('a');
    compose("", "b");
    EXPECT_EQ(name->text(), "ab");
    hand.wait(300);
    hand.type("c");
    EXPECT_EQ(name->text(), "abc");
}

TEST_F(TextFields, AFieldThatSlidInWithItsScreenShowsItsTextOnce) {
    const auto screen = make<UIView>({400, 0, 400, 600});
    screen->setBackground(QColor(Qt::white));
    screen->addSubview(name);
    name->setText("MMM");
    window->addSubview(screen);
    name->becomeFirstResponder();
    UIView::animate(0.3, [&] { screen->setCenter({200, 300}); });
    QImage shown;
    // 30 frames of 16 ms make 480 ms, well past the 300 ms slide, so the last picture shows the
    // field at rest.
    for (int frame = 0; frame < 30; ++frame) {
        hand.wait(16);
        shown = hand.shown();
    }
    const QRect text(20, 40, 20, 30); // without the cursor
    // QImage takes pictures of different formats as unequal, hence the conversion before
    // comparing.
    EXPECT_EQ(shown.copy(text), hand.picture().convertToFormat(shown.format()).copy(text));
}

TEST_F(TextFields, TheCursorEndsWhatTheTapHasFilledIn) {
    // The text is replaced in the middle of the tap, so the tapped place no longer means anything
    // and the cursor goes to the end.
    log->onBegin = [](UITextField &field) { field.setText("Anna Morning"); };
    hand.tap({60, 55});
    hand.type("!");
    EXPECT_EQ(name->text(), "Anna Morning!");
}

TEST_F(TextFields, SeveralLines) {
    const auto text = make<UITextView>({20, 120, 300, 60});
    window->addSubview(text);
    text->onChange({weak(window.get()), [this] { ++changes; }});
    hand.tap({100, 150});
    hand.type("one");
    hand.key(Qt::Key_Return, "\n");
    hand.type("two");
    EXPECT_EQ(text->text(), "one\ntwo");
    // Three letters, the line break and three more letters make 7.
    EXPECT_EQ(changes, 7);
    text->setEditable(false);
    EXPECT_FALSE(text->isFirstResponder());
    text->setText(QString("line\n").repeated(30));
    hand.drag({100, 170}, {100, 130});
    // The finger moves up by 40; the lower bound leaves room for the way it needs before scrolling
    // starts.
    EXPECT_GT(text->contentOffset().y(), 20);
}

TEST_F(TextFields, AnEndlessWordIsNotPastedWhole) {
    const auto text = window->add<UITextView>({20, 120, 300, 60});
    text->becomeFirstResponder();
    hand.type("一二");
    QApplication::clipboard()->setText(QString(3'000'000, u'a'));
    // Pasting twice shows that the limit holds for the whole text and not just for one paste. What
    // was typed before stays in front.
    for (int turn = 0; turn < 2; ++turn) {
        QKeyEvent paste(QEvent::KeyPress, Qt::Key_V, Qt::ControlModifier);
        QApplication::sendEvent(QApplication::focusWidget(), &paste);
    }
    EXPECT_EQ(text->text().left(3), "一二a");
    EXPECT_LE(text->text().size(), 20'000);
}
