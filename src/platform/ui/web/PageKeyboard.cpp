/*
 * Turns Qt's key, input method and menu events into orders, lists of words such as "press",
 * "compose" and "edit", and passes them to tell_. The cursor rectangle decides the way: while it
 * is null no field is edited, so keys go to offer_ first and input methods stay off, until
 * setCursor brings a field. A key that has no symbol is left unaccepted, so that Qt can hand it
 * on.
 */
#include "platform/ui/web/PageKeyboard.h"

#include "platform/ui/controls/EditorTouch.h"
#include "platform/ui/controls/TextEditing.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QInputMethod>
#include <QKeyEvent>
#include <QMenu>

namespace {

// As the X window system numbers them, and with it all desktops on Linux.
constexpr std::pair<int, unsigned> KeySymbols[] = {
    {Qt::Key_Backspace, 0xff08}, {Qt::Key_Tab, 0xff09},    {Qt::Key_Backtab, 0xff09},
    {Qt::Key_Return, 0xff0d},    {Qt::Key_Enter, 0xff0d},  {Qt::Key_Home, 0xff50},
    {Qt::Key_Left, 0xff51},      {Qt::Key_Up, 0xff52},     {Qt::Key_Right, 0xff53},
    {Qt::Key_Down, 0xff54},      {Qt::Key_PageUp, 0xff55}, {Qt::Key_PageDown, 0xff56},
    {Qt::Key_End, 0xff57},       {Qt::Key_Insert, 0xff63}, {Qt::Key_Delete, 0xffff},
};
constexpr std::pair<Qt::KeyboardModifier, unsigned> ModifierBits[] = {
    {Qt::ShiftModifier, 1}, {Qt::ControlModifier, 4}, {Qt::AltModifier, 8}};

// 0 for a key that means nothing to a page.
unsigned symbolOf(const QKeyEvent &press) {
    // The table comes first, as the text of such keys is empty or a control character, which would
    // end as 0 below.
    for (const auto &[key, symbol] : KeySymbols)
        if (press.key() == key)
            return symbol;
    const auto text = press.text().toUcs4();
    uint letter = text.isEmpty() ? 0 : text.first();
    // Ctrl+C has the key code 0x43 and gives c, 0x63. Shift isn't lost by this, since it travels
    // among the modifiers.
    if (press.modifiers() & (Qt::ControlModifier | Qt::AltModifier)) // then the text is none, or a sign
        letter = press.key() < 0x80 ? QChar::toLower(static_cast<uint>(press.key())) : 0;
    // Up to 0xff a symbol equals its character, so é is 0xe9; beyond, a high bit marks Unicode, so
    // € (0x20ac) becomes 0x10020ac.
    return letter < 0x20 || letter == 0x7f ? 0 : letter < 0x100 ? letter : 0x1000000 | letter;
}

} // namespace

PageKeyboard::PageKeyboard(Tell tell, Offer offer) : tell_(std::move(tell)), offer_(std::move(offer)) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setAttribute(Qt::WA_InputMethodEnabled, false);
    setFocusPolicy(Qt::StrongFocus);
}

void PageKeyboard::setCursor(const QRect &cursor, bool isSecret) {
    cursor_ = cursor;
    setAttribute(Qt::WA_InputMethodEnabled, !cursor.isNull() && !isSecret);
    QGuiApplication::inputMethod()->update(Qt::ImEnabled | Qt::ImCursorRectangle);
}

void PageKeyboard::showMenu(const QStringList &text, QPoint place) {
    const bool isEditable = text.contains(u"editable"), isSelected = text.contains(u"selected");
    const auto clipboard = QGuiApplication::clipboard()->text();
    const struct {
        const char *title; // as in the menus of the player's own fields
        bool isPossible;
        QStringList order;
    } entries[] = {{"Cu&t", isEditable && isSelected, {"edit", "Cut"}},
                   {"&Copy", isSelected, {"edit", "Copy"}},
                   {"&Paste", isEditable && !clipboard.isEmpty(), {"edit", "InsertText", clipboard}},
                   {"Select All", true, {"edit", "SelectAll"}}};
    auto *menu = new QMenu(this);
    // Each action keeps a copy of its order, because entries is gone when one is chosen. So what
    // is pasted is the text that the clipboard had when the menu opened.
    for (const auto &[title, isPossible, order] : entries) {
        auto *action = menu->addAction(QCoreApplication::translate("QWidgetTextControl", title),
                                       [this, words = order] { tell_(words); });
        action->setEnabled(isPossible);
    }
    EditorTouch::open(*menu, mapToGlobal(place));
}

// After watchKeys it filters its own events, and so gets Tab before QWidget::event can move the
// focus with it. True ends the handling here; while hidden it leaves every event alone.
bool PageKeyboard::eventFilter(QObject *, QEvent *event) {
    if (event->type() != QEvent::KeyPress || !isVisible())
        return false;
    keyPressEvent(static_cast<QKeyEvent *>(event));
    return event->isAccepted();
}

void PageKeyboard::keyPressEvent(QKeyEvent *event) {
    if (cursor_.isNull() && offer_(*event))
        return event->accept();
    if (event->matches(QKeySequence::Paste))
        return tell_({"edit", "InsertText", QGuiApplication::clipboard()->text()});
    if (event->key() == Qt::Key_Escape && cursor_.isNull())
        TextEditing::endCurrent(); // there is no field to leave first
    const auto symbol = symbolOf(*event);
    event->setAccepted(symbol != 0);
    if (!symbol)
        return;
    unsigned modifiers = 0;
    // Backtab shares the symbol of Tab, so only Shift tells them apart: it goes out as 65289 with
    // the modifiers 1.
    for (const auto &[modifier, bit] : ModifierBits)
        if (event->modifiers().testFlag(modifier) ||
            (modifier == Qt::ShiftModifier && event->key() == Qt::Key_Backtab))
            modifiers |= bit;
    tell_({"press", QString::number(symbol), QString::number(modifiers)});
}

void PageKeyboard::inputMethodEvent(QInputMethodEvent *event) {
    int cursor = static_cast<int>(event->preeditString().size());
    for (const auto &attribute : event->attributes())
        if (attribute.type == QInputMethodEvent::Cursor)
            cursor = attribute.start;
    // Qt counts UTF-16 units, but the order counts whole characters: a cursor at 2, behind one
    // emoji, is told as 1. Without a cursor attribute it stands at the end.
    const auto before = event->preeditString().left(cursor).toUcs4().size();
    tell_({"compose", event->commitString(), event->preeditString(), QString::number(before)});
    event->accept();
}

QVariant PageKeyboard::inputMethodQuery(Qt::InputMethodQuery query) const {
    if (query == Qt::ImCursorRectangle)
        return cursor_;
    return query == Qt::ImEnabled ? QVariant(testAttribute(Qt::WA_InputMethodEnabled))
                                  : QWidget::inputMethodQuery(query);
}
