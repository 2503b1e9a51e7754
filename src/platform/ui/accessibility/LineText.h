#pragma once

#include <QAccessible>

// A text of one line, of which readers get a letter, a word or all. Qt by itself goes on looking for ever for
// a word at the end of a text, or at the start of one that begins with none, as Chinese ones do.
class LineText : public QAccessibleTextInterface {
public:
    using Unit = QAccessible::TextBoundaryType;

    QString textBeforeOffset(int offset, Unit unit, int *start, int *end) const override;
    QString textAtOffset(int offset, Unit unit, int *start, int *end) const override;
    QString textAfterOffset(int offset, Unit unit, int *start, int *end) const override;
    void scrollToSubstring(int, int) override {}
};
