#include "lyrics/LyricRows.h"

const LyricItem *LyricRows::getItemByRow(int row) const {
    return row >= 0 && row < count() ? &rows_[row] : nullptr;
}

int LyricRows::getRowByTimestamp(int time) const {
    // No bisection: the words of a line may run on beyond the start of the next.
    int row = count() - 1;
    while (row >= 0 && startOf(row) > time)
        --row;
    return row;
}

double LyricRows::getSeperateWidthByRow(int row, int elapsed, const QFont &font) const {
    const auto *item = getItemByRow(row);
    return item ? item->getSeperateWidthByElapseTime(elapsed, font) : 0;
}
