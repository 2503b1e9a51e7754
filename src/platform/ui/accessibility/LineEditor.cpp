/*
 * Answers readers' questions about a QLineEdit and edits it for them. Whatever gives out text or
 * measures it goes through shown(), so that a hidden entry is read and measured as dots, while
 * edits go to the real text.
 */
#include "platform/ui/accessibility/LineEditor.h"

LineEditor::LineEditor(QLineEdit &editor)
    : QAccessibleWidget(&editor, QAccessible::EditableText), editor_(editor) {}

QString LineEditor::shown() const {
    return editor_.echoMode() == QLineEdit::Normal ? editor_.text() : dots(editor_.text());
}

QString LineEditor::text(QAccessible::Text kind) const {
    return kind == QAccessible::Value ? shown() : QAccessibleWidget::text(kind);
}

QAccessible::State LineEditor::state() const {
    auto state = QAccessibleWidget::state();
    state.editable = !editor_.isReadOnly();
    state.selectableText = true;
    // tellDesktop goes by this to decide whether typed text must be hidden.
    state.passwordEdit = editor_.echoMode() != QLineEdit::Normal;
    return state;
}

void *LineEditor::interface_cast(QAccessible::InterfaceType type) {
    return type == QAccessible::TextInterface ? static_cast<QAccessibleTextInterface *>(this)
           : type == QAccessible::EditableTextInterface
               ? static_cast<QAccessibleEditableTextInterface *>(this)
               : QAccessibleWidget::interface_cast(type);
}

// Magnifiers follow the cursor by it.
QRect LineEditor::characterRect(int offset) const {
    // Only the cursor's rectangle is known, so others are found by their distance from it: with
    // the cursor at 3, letter 5 lies further on by the width of letters 3 and 4. Before the cursor
    // the distance is negative, and at the end the width is 0.
    const auto cursor = editor_.inputMethodQuery(Qt::ImCursorRectangle).toRect();
    const auto widthUntil = [&](int end) { return editor_.fontMetrics().horizontalAdvance(text(0, end)); };
    const int way = widthUntil(offset) - widthUntil(cursorPosition());
    const int width = widthUntil(offset + 1) - widthUntil(offset);
    return {editor_.mapToGlobal(cursor.topLeft() + QPoint(way, 0)), QSize(width, cursor.height())};
}

int LineEditor::offsetAtPoint(const QPoint &point) const {
    return rect().contains(point) ? editor_.cursorPositionAt(editor_.mapFromGlobal(point)) : -1;
}

QString LineEditor::attributes(int, int *start, int *end) const {
    *start = 0;
    *end = characterCount();
    return {};
}

// Without a selection Qt gives -1, which becomes an empty range at 0.
void LineEditor::selection(int, int *start, int *end) const {
    *start = std::max(0, editor_.selectionStart());
    *end = std::max(0, editor_.selectionEnd());
}

void LineEditor::replaceText(int start, int end, const QString &text) {
    if (editor_.isReadOnly())
        return;
    // insert() replaces what is selected, so an empty text deletes, and an empty range only sets
    // the cursor.
    editor_.setSelection(start, end - start);
    editor_.insert(text);
}
