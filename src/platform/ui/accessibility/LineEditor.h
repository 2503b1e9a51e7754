/*
 * Offers a QLineEdit to readers as a widget, a text and an editable text at once. Most calls go
 * straight to the editor, with ranges turned from start and end into start and length. Deleting
 * and inserting are both replacements, so that replaceText alone guards a read-only field.
 */
#pragma once

#include "platform/ui/accessibility/LineText.h"

#include <QAccessibleWidget>
#include <QLineEdit>

// The desktop's editor of one line, as readers have it. Of a password they get a dot for each letter in its
// place, as the eye does.
class LineEditor : public QAccessibleWidget, public LineText, public QAccessibleEditableTextInterface {
public:
    explicit LineEditor(QLineEdit &editor);

    // One for each UTF-16 unit, so offsets into the dots and into the real text are the same.
    static QString dots(const QString &text) { return QString(text.size(), QChar(0x25CF)); }

    QString text(QAccessible::Text kind) const override;
    QAccessible::State state() const override;
    void *interface_cast(QAccessible::InterfaceType type) override;

    QString text(int start, int end) const override { return shown().mid(start, end - start); }
    int characterCount() const override { return static_cast<int>(editor_.text().size()); }
    QRect characterRect(int offset) const override;
    int offsetAtPoint(const QPoint &point) const override;
    QString attributes(int, int *start, int *end) const override;
    int cursorPosition() const override { return editor_.cursorPosition(); }
    void setCursorPosition(int position) override { editor_.setCursorPosition(position); }
    int selectionCount() const override { return editor_.hasSelectedText() ? 1 : 0; }
    void selection(int, int *start, int *end) const override;
    // The editor has one selection at most, so adding one replaces it.
    void addSelection(int start, int end) override { setSelection(0, start, end); }
    void removeSelection(int) override { editor_.deselect(); }
    void setSelection(int, int start, int end) override { editor_.setSelection(start, end - start); }

    void deleteText(int start, int end) override { replaceText(start, end, {}); }
    // An empty range: at offset 2 nothing from 2 to 2 is replaced.
    void insertText(int offset, const QString &text) override { replaceText(offset, offset, text); }
    void replaceText(int start, int end, const QString &text) override;

private:
    QString shown() const;

    // Not owned, and used by nearly every call, so it must outlive this object.
    QLineEdit &editor_;
};
