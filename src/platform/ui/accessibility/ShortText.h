/*
 * Answers a text interface from two things that a subclass supplies, the string and one rectangle,
 * with the caret fixed at 0 and nothing ever selected.
 */
#pragma once

#include "platform/ui/accessibility/LineText.h"

// One that can be read and nothing else.
class ShortText : public LineText {
public:
    virtual QString shortText() const = 0;
    virtual QRect shortTextRect() const = 0;

    // The end is exclusive: from 2 to 5 gives the three characters at 2, 3 and 4.
    QString text(int start, int end) const override { return shortText().mid(start, end - start); }
    int characterCount() const override { return static_cast<int>(shortText().size()); }
    QRect characterRect(int) const override { return shortTextRect(); }
    // Any point inside gives 0, since single characters have no places of their own.
    int offsetAtPoint(const QPoint &point) const override { return shortTextRect().contains(point) ? 0 : -1; }
    QString attributes(int, int *start, int *end) const override {
        *start = 0;
        *end = characterCount();
        return {};
    }
    int cursorPosition() const override { return 0; }
    void setCursorPosition(int) override {}
    int selectionCount() const override { return 0; }
    void selection(int, int *start, int *end) const override { *start = *end = 0; }
    void addSelection(int, int) override {}
    void removeSelection(int) override {}
    void setSelection(int, int, int) override {}
};
