/*
 * Finds the letter, word or whole line at an offset, and its neighbours by asking again just
 * outside the range found.
 */
#include "platform/ui/accessibility/LineText.h"

#include <QTextBoundaryFinder>

QString LineText::textBeforeOffset(int offset, Unit unit, int *start, int *end) const {
    // In "ab cd" the word at 4 starts at 3, so 2 is asked for next and gives the space.
    textAtOffset(offset, unit, start, end);
    return textAtOffset(*start - 1, unit, start, end);
}

QString LineText::textAfterOffset(int offset, Unit unit, int *start, int *end) const {
    textAtOffset(offset, unit, start, end);
    return textAtOffset(*end, unit, start, end);
}

// At its end there is no letter, but the last word.
QString LineText::textAtOffset(int offset, Unit unit, int *start, int *end) const {
    const auto all = text(0, characterCount());
    const auto size = static_cast<int>(all.size());
    const bool isLetter = unit == QAccessible::CharBoundary;
    *start = *end = std::clamp(offset, 0, size);
    // An offset outside the text, such as -1 from the call above, gives an empty range at the
    // nearer end.
    if (offset != *start || (isLetter && offset == size))
        return {};
    if (!isLetter && unit != QAccessible::WordBoundary) {
        *start = 0;
        *end = size;
        return all;
    }
    QTextBoundaryFinder finder(isLetter ? QTextBoundaryFinder::Grapheme : QTextBoundaryFinder::Word, all);
    finder.setPosition(offset);
    // At 5 in "ab cd" this steps back to 3. Without a boundary the finder gives -1, hence the
    // limits.
    if (offset == size || !finder.isAtBoundary())
        *start = std::max(0, static_cast<int>(finder.toPreviousBoundary()));
    finder.setPosition(*start);
    *end = std::max(*start, static_cast<int>(finder.toNextBoundary()));
    return all.mid(*start, *end - *start);
}
