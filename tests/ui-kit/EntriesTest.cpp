/*
 * Drives text entries, a placeholder text view and a search bar with simulated taps and keys, and
 * compares what their delegates hear. Form is the shared listener: it turns entry and search
 * events into strings in one list, so a test can check contents and order together. Entries lays
 * out each entry by its tag and gives it an element that reports to that same Form. Typed text
 * goes to whatever holds the focus, so a tap or becomeFirstResponder has to come before typing.
 */
#include "platform/core/Bundle.h"
#include "platform/ui/controls/UISearchBar.h"
#include "ui-kit/ScreenBench.h"
#include "ui-kit/entries/RaAutoEntryView.h"
#include "ui-kit/entries/RaSearchBar.h"
#include "ui-kit/entries/RaTextView.h"

using testing::ElementsAre;

namespace {

struct Form : RaEntryElementDelegate, UISearchBarDelegate {
    void note(const char *what, const RaEntryElement &element) {
        // With an empty text the pattern leaves a space at the end, and trimmed() drops it: tag 1
        // gives "begin 1", not "begin 1 ". Blanks at the end of an entry's own text are lost here
        // too.
        heard << QString("%1 %2 %3").arg(what).arg(element.tag).arg(element.textValue).trimmed();
    }
    void RaEntryDidBeginEditingElement(RaEntryElement &element) override { note("begin", element); }
    void RaEntryEditingChangedForElement(RaEntryElement &element) override { note("changed", element); }
    void RaEntryAutoCompleted(RaEntryElement &element) override { note("completed", element); }
    void RaEntryDidEndEditingElement(RaEntryElement &element) override { note("end", element); }
    void RaEntryShouldReturnForElement(RaEntryElement &element) override { note("return", element); }
    // True means the form deals with the message itself, so the entry keeps errMsg in its element
    // but shows nothing. With false the entry shows the message.
    bool RaEntryShowErrorMessage(RaEntryElement &) override { return showsErrors; }
    void textDidBeginEditing(UISearchBar &bar) override { bar.setShowsCancelButton(true, true); }
    void searchButtonClicked(UISearchBar &bar) override { heard << "search " + bar.text(); }
    void cancelButtonClicked(UISearchBar &) override { heard << "cancel"; }

    QStringList heard;
    bool showsErrors = false;
};

class Entries : public ScreenBench {
protected:
    template <class Entry = RaEntryView>
    std::shared_ptr<Entry> add(EntryType type, int tag, const QString &placeholder = {}) {
        // The tag also sets the place: tag 1 covers y 64 to 126 and tag 2 starts at 128. Entries
        // with the same tag lie on top of each other, which matters once a test taps them.
        auto entry = page->add<Entry>({10, 64.0 * tag, 300, 62});
        entry->setTag(tag);
        entry->prepareForElement(
            make<RaEntryElement>(RaEntryElement{.placeholder = placeholder,
                                                .entryType = type,
                                                .secureTextEntry = type == EntryType::Password,
                                                .delegate = form}));
        return entry;
    }

    std::shared_ptr<Form> form = std::make_shared<Form>();
};

} // namespace

TEST_F(Entries, EachKindHasItsRule) {
    using enum EntryType;
    // The cases stand in pairs around the limits. A password passes with 4 and 20 characters and
    // fails with 3 and 21. A nickname is measured after trimming, so 30 characters between two
    // blanks pass, 31 fail, and blanks alone count as empty. A single & or | is allowed in it, a
    // doubled one is not. For an address, a line break at the end or text in front of it is enough
    // to fail.
    const std::tuple<EntryType, QString, bool> cases[] = {{Email, "a.b+c@mail.example.info", true},
                                                          {Email, "a@b.c", false},
                                                          {Email, "a@b.music", true},
                                                          {Email, "a@b.cn\n", false},
                                                          {Email, "名 a@b.cn", false},
                                                          {Password, "abc", false},
                                                          {Password, "abcd", true},
                                                          {Password, QString(20, u'x'), true},
                                                          {Password, QString(21, u'x'), false},
                                                          {Nickname, ' ' + QString(30, u'名') + ' ', true},
                                                          {Nickname, QString(31, u'名'), false},
                                                          {Nickname, "  ", false},
                                                          {Nickname, "a&b|c", true},
                                                          {Nickname, "a&&b", false},
                                                          {Nickname, "a||b", false},
                                                          {Nickname, "hi!", false},
                                                          {Nickname, "a@b", false},
                                                          {Plain, "!", true},
                                                          {Search, "!", true}};
    for (const auto &[type, text, valid] : cases) {
        const auto entry = add(type, 1);
        entry->element().textValue = text;
        entry->checkValid();
        EXPECT_EQ(entry->element().isValid, valid) << text.toStdString();
        EXPECT_EQ(entry->errorMsg().isNull(), valid) << text.toStdString();
        // The check writes the trimmed nickname back into the element. Other kinds keep their text
        // as it was, even the address with its line break.
        EXPECT_EQ(entry->element().textValue, type == Nickname ? text.trimmed() : text);
    }
}

TEST_F(Entries, ReturnChecksTheTextAndLeadsToTheNextEntry) {
    const auto name = add(EntryType::Nickname, 1, "昵称");
    const auto word = add(EntryType::Password, 2, "密码");
    hand.tap("昵称");
    hand.type("!");
    hand.key(Qt::Key_Return);
    // Return moves the focus before it is reported: entry 1 ends and entry 2 begins, and "return 1
    // !" comes last.
    EXPECT_THAT(form->heard, ElementsAre("begin 1", "changed 1 !", "end 1 !", "begin 2", "return 1 !"));
    EXPECT_TRUE(hand.sees(Bundle::text("username input rule")));
    form->showsErrors = true;
    // The focus is already in the password entry, so these three characters land there, one short
    // of the minimum.
    hand.type("abc");
    hand.key(Qt::Key_Return);
    // Both parts must be false: with no entry after this one Return gives up the focus, and the
    // text has failed the check.
    EXPECT_FALSE(word->textField().isFirstResponder() || word->element().isValid);
    EXPECT_TRUE(word->errorMsg().isNull());
    EXPECT_EQ(word->element().errMsg, Bundle::text("password input rule"));

    page->add<RaSearchBar>({0, 200, 320, 50});
    word->shake();
    hand.wait(600);
    hand.save("entries");
    // The shake must leave the field exactly at its resting place once it is over.
    EXPECT_EQ(word->textField().frame(), QRectF(32, 0, 258, 42));
}

TEST_F(Entries, AnAddressIsCompletedFromTheList) {
    const auto mail = add<RaAutoEntryView>(EntryType::Email, 1);
    const auto word = add(EntryType::Password, 2);
    // The text after the @ picks from six addresses; without any, all six are offered. It has to
    // match from the start and in the same case, so "mail" and "Q" find nothing, while "*mail"
    // finds two. * and ? act as wildcards, brackets do not, and ? needs a character to stand for:
    // after the complete "qq.com" none is left.
    const std::pair<QString, qsizetype> cases[] = {
        {"li", 6},   {"li@", 6},     {"li@1", 2},     {"li@q'q@x", 1},   {"li@*mail", 2}, {"li@1?6", 1},
        {"li@Q", 0}, {"li@mail", 0}, {"li@[a-z]", 0}, {"li@qq.com?", 0}, {"li@h*m*m", 1}};
    mail->becomeFirstResponder();
    for (const auto &[text, count] : cases) {
        mail->textField().setText({});
        hand.type(text);
        EXPECT_EQ(mail->autoCompleteSuggestions().size(), count) << text.toStdString();
        EXPECT_EQ(mail->autoCompleteTableView().superview() != nullptr, count > 0) << text.toStdString();
    }
    // The last case left one suggestion on screen, so this also shows that losing the focus takes
    // the list away. The unfinished address is checked and found invalid.
    word->becomeFirstResponder();
    EXPECT_FALSE(mail->autoCompleteTableView().superview());
    EXPECT_FALSE(mail->element().isValid);

    mail->becomeFirstResponder();
    mail->textField().setText({});
    hand.type("li");
    hand.save("auto-complete");
    // Forgets the typing, so that what follows is caused by the choice alone: completed and then
    // end, both already with the full address, and no "changed".
    form->heard.clear();
    hand.tap("li@qq.com");
    EXPECT_THAT(form->heard, ElementsAre("completed 1 li@qq.com", "end 1 li@qq.com"));
    EXPECT_TRUE(mail->element().isValid && mail->errorMsg().isNull());
}

TEST_F(Entries, AHintShowsWhileThereIsNoText) {
    wear("Night");
    const QString hint = "请写下你遇到的问题或者建议，我们会认真阅读每一条反馈";
    const auto view = page->add<UIPlaceHolderTextView>({10, 40, 300, 120});
    view->setPlaceholder(hint);
    add(EntryType::Email, 3, "邮箱")->showErrorMsg(Bundle::text("Mailbox is invalid"));
    hand.save("text-view");
    hand.tap(hint);
    hand.type("a");
    EXPECT_FALSE(hand.sees(hint));
    hand.key(Qt::Key_Backspace);
    EXPECT_TRUE(hand.sees(hint));
    // Text set by code has to hide the hint as well, with no key pressed.
    view->setText("by code");
    EXPECT_FALSE(hand.sees(hint));
}

TEST_F(Entries, ASearchBarSearchesForSomethingOrIsCancelled) {
    const auto bar = page->add<UISearchBar>({0, 40, 320, 40});
    bar->setDelegate(form);
    bar->setPlaceholder("搜索歌词");
    EXPECT_FALSE(hand.sees("取消"));
    hand.tap("搜索歌词");
    hand.wait(400);
    // Return in an empty bar must not search; the list at the end would otherwise start with
    // another "search" entry.
    hand.key(Qt::Key_Return);
    hand.type("rain");
    hand.key(Qt::Key_Return);
    hand.save("search-bar");
    hand.tap("取消");
    EXPECT_THAT(form->heard, ElementsAre("search rain", "cancel"));
}
