/*
 * Paints scrolling text itself and, while it is first responder, hands the work to an editor
 * widget. text_ holds the text in both states: the editor is filled from it, and edits are copied
 * back into it. The cursor's place and the scroll position go to the editor in
 * becomeFirstResponder and come back in resignFirstResponder. init has to run before setEditable,
 * which uses the press gesture made there.
 */
#include "platform/ui/controls/UITextView.h"

#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/controls/TextEditing.h"
#include "platform/ui/input/UITouch.h"
#include "platform/ui/window/UIWindow.h"

#include <QMimeData>
#include <QPainter>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QTextDocument>

namespace {

constexpr double Margin = 5;

class Editor : public QPlainTextEdit {
protected:
    // A long text without blanks keeps the editor busy for the square of its length.
    void insertFromMimeData(const QMimeData *source) override {
        // The selection is about to be replaced, so it doesn't count: 19,990 letters with 50
        // selected leave room for 60. The lower bound of 0 matters because left() with a negative
        // count returns the whole text.
        constexpr qsizetype MostLetters = 20'000;
        const auto others = toPlainText().size() - textCursor().selectedText().size();
        insertPlainText(source->text().left(std::max<qsizetype>(0, MostLetters - others)));
    }
};

} // namespace

UITextView::UITextView() = default;
UITextView::~UITextView() = default;

void UITextView::init() {
    UIScrollView::init();
    press_ = TextEditing::beginOnPress(*this);
}

bool UITextView::becomeFirstResponder() {
    if (!editable_)
        return false;
    if (!window()) {
        wantsFocus_ = true;
        return false;
    }
    if (editing_)
        return true;
    // Ending the other edit can run code that drops this view, takes it out of its window or makes
    // it first responder, hence the reference and the second check.
    const auto self = shared_from_this();
    TextEditing::endCurrent();
    if (editing_ || !window())
        return isFirstResponder();
    editor_ = new Editor;
    editor_->setFrameStyle(QFrame::NoFrame);
    editor_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    editor_->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    editor_->setPlainText(text_);
    auto cursor = editor_->textCursor();
    cursor.setPosition(place_);
    editor_->setTextCursor(cursor);
    configure();
    QObject::connect(
        editor_, &QPlainTextEdit::textChanged, editor_,
        [this] {
            // The signal also comes when only the format changes, and after setText, which sets
            // text_ first; neither is a change by the user.
            if (editor_->toPlainText() == text_)
                return;
            const auto kept = shared_from_this();
            text_ = editor_->toPlainText();
            setNeedsLayout();
            TextEditing::tellOfChange(changed_);
        });
    editing_ = std::make_unique<TextEditing>(*this, editor_, [this] { configure(); });
    // The editor counts lines; what is at the top stays there, now and when it goes.
    editor_->verticalScrollBar()->setValue(qRound(contentOffset().y() / lineHeight(font_)));
    contentChanged();
    return true;
}

bool UITextView::isComposing() const {
    return editing_ && editing_->isComposing();
}

bool UITextView::resignFirstResponder() {
    wantsFocus_ = false;
    if (!editing_)
        return true;
    const double top = editor_->verticalScrollBar()->value() * lineHeight(font_);
    place_ = editor_->textCursor().position();
    editing_.reset();
    editor_ = nullptr;
    // Edits have only marked the layout; this brings the content size up to date before the offset
    // is chosen.
    layoutIfNeeded();
    setContentOffset(nearestRest({0, top}));
    contentChanged();
    return true;
}

void UITextView::didMoveToWindow() {
    if (!window())
        resignFirstResponder();
    else if (std::exchange(wantsFocus_, false))
        becomeFirstResponder();
}

void UITextView::touchesEnded(const UITouch &touch) {
    // True means that editing_ exists, so it can be used without another check.
    if (becomeFirstResponder())
        editing_->putCursorAt(touch.position);
}

void UITextView::configure() {
    setNeedsLayout();
    contentChanged();
    if (!editor_)
        return;
    const double zoom = window() ? window()->zoom() : 1;
    TextEditing::dress(*editor_, font_, textColor_, zoom);
    editor_->document()->setDocumentMargin(Margin * zoom);
}

void UITextView::setText(const QString &text) {
    text_ = text;
    place_ = static_cast<int>(text.size());
    TextEditing::forgetChange(*this);
    if (editor_ && editor_->toPlainText() != text)
        editor_->setPlainText(text);
    configure();
}

void UITextView::setFont(const QFont &font) {
    font_ = font;
    configure();
}

void UITextView::setTextColor(const QColor &color) {
    textColor_ = color;
    configure();
}

void UITextView::setEditable(bool editable) {
    editable_ = editable;
    press_->setEnabled(editable);
    if (!editable)
        resignFirstResponder();
}

AccessibleElement UITextView::accessibleElement() {
    if (editing_ && editing_->isShown())
        return {};
    if (!editable_)
        return UIView::accessibleElement();
    return {.role = QAccessible::EditableText, .value = text_, .isPressable = true};
}

void UITextView::layoutSubviews() {
    UIScrollView::layoutSubviews();
    const double width = bounds().width();
    // Wraps at the same width as paintContent: a view 300 wide gives the text 290, and text 100
    // high makes content of 110.
    const double height = textSize(text_, font_, {width - 2 * Margin, 0}).height();
    setContentSize({width, height + 2 * Margin});
}

void UITextView::paintContent(QPainter &painter) {
    if (editing_ && editing_->isShown())
        return;
    const double width = bounds().width() - 2 * Margin;
    drawText(painter, text_, {Margin, Margin, width, contentSize().height()}, font_, textColor_,
             Alignment::Left, LineBreak::Word);
}
