/*
 * Draws a line of text itself and lays a QLineEdit over it while the user writes.
 * becomeFirstResponder() makes the editor and gives it to a TextEditing; resignFirstResponder()
 * destroys that and forgets the editor. The text that counts is text_: the editor's signals copy
 * into it, and setText() writes to both. Judge puts each edit to the delegate before it is let in,
 * and configure() carries the field's looks over to the editor.
 */
#include "platform/ui/controls/UITextField.h"

#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleTree.h"
#include "platform/ui/controls/TextEditing.h"
#include "platform/ui/input/UITouch.h"
#include "platform/ui/window/UIWindow.h"

#include <QLineEdit>
#include <QPainter>
#include <QToolButton>
#include <QValidator>
#include <algorithm>

namespace {

constexpr double EditorMargin = 2; // the editor's own, left and right of the text
constexpr double BorderMargin = 5; // more, where there is a border to keep off
constexpr double ClearWidth = 28;
constexpr QColor PlaceholderColor(170, 170, 175);

// What a screen reader calls a field without a hint.
QString questionAround(const UIView &field) {
    for (auto *view = field.superview(); view; view = view->superview())
        if (view->accessibleElement().role == QAccessible::AlertMessage)
            return AccessibleTree::elementOf(*view).name;
    // The field has to be in a window here, which becomeFirstResponder() has checked before it
    // asks.
    const AccessibleTree all(*field.window());
    const auto *node = all.nodeOf(field);
    return node ? node->element.name : QString();
}

} // namespace

// Qt passes the whole new text to validate(), while the delegate wants to know what was replaced
// and by what. The difference is worked out from both ends. Invalid makes the editor refuse the
// edit.
class UITextField::Judge : public QValidator {
public:
    Judge(UITextField &field, QObject *parent) : QValidator(parent), field_(weak(&field)) {}

    State validate(QString &input, int &) const override {
        const auto field = field_.lock();
        if (!field)
            return Acceptable;
        const auto &old = field->text_;
        const auto delegate = field->delegate_.lock();
        // setText() changes text_ before the editor, so text set by code ends here and the
        // delegate isn't asked.
        if (input == old || !delegate)
            return Acceptable;
        // From "cat" to "cart" the texts part at 2, and the common "t" at the end is taken off:
        // the delegate hears of position 2, length 0 and "r".
        const auto [before, after] = std::mismatch(old.begin(), old.end(), input.begin(), input.end());
        const auto start = before - old.begin();
        auto end = old.size();
        auto inputEnd = input.size();
        // Neither end may pass the start, or a repeated letter would count both before and after
        // the change. From "aa" to "aaa" this leaves an "a" put in at 2.
        while (end > start && inputEnd > start && old[end - 1] == input[inputEnd - 1]) {
            --end;
            --inputEnd;
        }
        return delegate->shouldChange(*field, static_cast<int>(start), static_cast<int>(end - start),
                                      input.mid(start, inputEnd - start))
                   ? Acceptable
                   : Invalid;
    }

private:
    std::weak_ptr<UITextField> field_; // the editor is deleted later, and may lose the focus until then
};

// Defined where TextEditing is a complete type, which deleting editing_ requires.
UITextField::UITextField() = default;
UITextField::~UITextField() = default;

void UITextField::init() {
    UIControl::init();
    TextEditing::beginOnPress(*this);
}

bool UITextField::becomeFirstResponder() {
    if (!window()) {
        // The wish is kept until didMoveToWindow() fulfills it or resignFirstResponder() withdraws
        // it.
        wantsFocus_ = true;
        return false;
    }
    if (editing_)
        return true;
    // Ending the other field's editing and beginning this one both call delegates, which may let
    // go of this field.
    const auto self = shared_from_this();
    TextEditing::endCurrent();
    if (editing_ || !window()) // the former field's delegate may have changed the first responder
        return isFirstResponder();
    // A screen reader would take what happens before the editor has the focus for typing.
    const auto formerHandler = QAccessible::installUpdateHandler([](QAccessibleEvent *) {});
    editor_ = new QLineEdit;
    editor_->setFrame(false);
    editor_->setText(text_);
    editor_->selectAll();
    if (placeholder_.isEmpty())
        editor_->setAccessibleName(questionAround(*this));
    editor_->setValidator(new Judge(*this, editor_));
    configure();
    QAccessible::installUpdateHandler(formerHandler);
    QObject::connect(editor_, &QLineEdit::textEdited, editor_, [this](const QString &text) {
        if (text == text_)
            return;
        // An action may let go of the field, which is still needed for the line after it. text_ is
        // set before the events, so that actions read the new text. ValueChanged goes out at once,
        // while EditingChanged is left to TextEditing, which may hold it back.
        const auto kept = shared_from_this();
        text_ = text;
        sendActions(ControlEvent::ValueChanged);
        TextEditing::tellOfChange({weak(this), [this] { sendActions(ControlEvent::EditingChanged); }});
    });
    // What a screen reader writes comes this way alone.
    QObject::connect(editor_, &QLineEdit::textChanged, editor_, [this](const QString &text) {
        // After typing, textEdited has come first and text_ matches already, as it does after
        // setText().
        if (text == text_)
            return;
        // Asks Judge, and so the delegate. Accepted text takes the same way as typing; refused
        // text is replaced by the old one, and the signal which that causes stops at the check
        // above.
        if (editor_->hasAcceptableInput())
            emit editor_->textEdited(text);
        else
            editor_->setText(text_);
    });
    QObject::connect(
        editor_, &QLineEdit::returnPressed, editor_,
        [this] {
            const auto kept = shared_from_this();
            if (const auto delegate = delegate_.lock())
                delegate->shouldReturn(*this);
        });
    editing_ = std::make_unique<TextEditing>(*this, editor_, [this] { configure(); });
    contentChanged();
    if (const auto delegate = delegate_.lock())
        delegate->didBeginEditing(*this);
    return true;
}

bool UITextField::resignFirstResponder() {
    wantsFocus_ = false;
    if (!editing_)
        return true;
    const auto self = shared_from_this();
    // editor_ is cleared only afterwards, because the signal handlers use it if the text still
    // changes while the editing ends. The delegate is told last and finds a field that may begin
    // anew.
    editing_.reset();
    editor_ = nullptr;
    contentChanged();
    if (const auto delegate = delegate_.lock())
        delegate->didEndEditing(*this);
    return true;
}

// Leaving the window ends the editing. The wish is cleared before it is acted on, so it is
// fulfilled once.
void UITextField::didMoveToWindow() {
    if (!window())
        resignFirstResponder();
    else if (std::exchange(wantsFocus_, false))
        becomeFirstResponder();
}

void UITextField::touchesEnded(const UITouch &touch) {
    // Both are read before the base class clears the highlight and runs the actions, which may
    // change the text. editing_ is checked further down because the delegate may have ended the
    // editing as soon as it began.
    const bool pressed = highlighted();
    const QString touched = text_;
    UIControl::touchesEnded(touch);
    if (pressed && becomeFirstResponder() && editing_ && text_ == touched) // else filled as the writing began
        editing_->putCursorAt(touch.position);
}

// Serves the setters as well as TextEditing. Without an editor it only has the field drawn anew.
void UITextField::configure() {
    contentChanged();
    if (!editor_)
        return;
    const double zoom = window() ? window()->zoom() : 1;
    TextEditing::dress(*editor_, font_, textColor_, zoom);
    editor_->setPlaceholderText(placeholder_);
    // An empty hint leaves the name that questionAround() has given.
    if (!placeholder_.isEmpty())
        editor_->setAccessibleName(placeholder_);
    editor_->setEchoMode(secure_ ? QLineEdit::Password : QLineEdit::Normal);
    editor_->setClearButtonEnabled(showsClearButton_);
    for (auto *const button : editor_->findChildren<QToolButton *>())
        button->setAccessibleName(Bundle::text("清空"));
    const auto margins = textMargins();
    const double clear = showsClearButton_ ? ClearWidth : 0; // the editor makes room for it by itself
    // The margins are scaled to the editor's size, and what the editor adds by itself is taken
    // off. With a border, a zoom of 2 and no clear button that is 7 * 2 - 2 = 12 on each side.
    editor_->setTextMargins(
        (margins * zoom - QMarginsF(EditorMargin, 0, EditorMargin + clear, 0)).toMargins());
}

// Used for the field's own drawing and for the editor, so that the text keeps its place when one
// takes over from the other. Room for the clear button is therefore kept even while there is no
// editor to show it.
QMarginsF UITextField::textMargins() const {
    const double margin = EditorMargin + (borderWidth() > 0 ? BorderMargin : 0);
    const double clear = showsClearButton_ ? ClearWidth : 0;
    return {margin, 0, margin + clear, 0};
}

AccessibleElement UITextField::accessibleElement() {
    if (editing_ && editing_->isShown())
        return {}; // the editor is there in its place
    return {.role = QAccessible::EditableText,
            .name = placeholder_,
            .value = shownText(),
            .isPressable = true,
            .isEnabled = enabled(),
            .isSecret = secure_};
}

// The drawing and the screen reader both take the text from here, a secret one as a row of as many
// circles.
QString UITextField::shownText() const {
    return secure_ ? QString(text_.size(), QChar(0x25CF)) : text_;
}

// text_ goes first, so that the editor's signal finds nothing new and sends no events. The
// comparison spares the editor a setText() with the same text, which would move the cursor to the
// end.
void UITextField::setText(const QString &text) {
    text_ = text;
    TextEditing::forgetChange(*this);
    if (editor_ && editor_->text() != text)
        editor_->setText(text);
    contentChanged();
}

void UITextField::setPlaceholder(const QString &placeholder) {
    placeholder_ = placeholder;
    configure();
}

void UITextField::setFont(const QFont &font) {
    font_ = font;
    configure();
}

void UITextField::setTextColor(const QColor &color) {
    textColor_ = color;
    configure();
}

void UITextField::setSecure(bool secure) {
    secure_ = secure;
    configure();
}

void UITextField::setShowsClearButton(bool shows) {
    showsClearButton_ = shows;
    configure();
}

void UITextField::paintContent(QPainter &painter) {
    // The field draws again whenever the editor is hidden, even though the editing goes on.
    if (editing_ && editing_->isShown())
        return;
    const bool empty = text_.isEmpty();
    const auto shown = empty ? placeholder_ : shownText();
    const auto area = bounds().marginsRemoved(textMargins());
    const double height = lineHeight(font_);
    drawText(painter, shown, {area.x(), area.center().y() - height / 2, area.width(), height}, font_,
             empty ? PlaceholderColor : textColor_, Alignment::Left,
             secure_ && !empty ? LineBreak::Clip : LineBreak::Tail);
}
