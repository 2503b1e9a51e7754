/*
 * Looks up rows by number and by time, and spreads LRC lines that share a timestamp over the time
 * they have together.
 */
#include "lyrics/LyricRows.h"

// The pointer goes into rows_, so it holds only until the rows change.
const LyricItem *LyricRows::getItemByRow(int row) const {
    return row >= 0 && row < count() ? &rows_[row] : nullptr;
}

QList<LyricItem> LyricRows::linesInTurn(const LyricData &lyric) {
    auto lines = lyric.items();
    if (lyric.trc()) // their words have the time
        return lines;
    for (int first = 0, end = 0; first < lines.size(); first = end) {
        while (end < lines.size() && lines[end].timestamp == lines[first].timestamp)
            ++end;
        // The last line of a group carries the time that is divided: two lines at 5000, the last
        // with 4000 ms, become 5000 and 7000 with 2000 each.
        const int share = lines[end - 1].duration / (end - first);
        for (int line = first, start = lines[first].timestamp; line < end; ++line, start += share) {
            lines[line].timestamp = start;
            lines[line].duration = share;
        }
    }
    return lines;
}

// Gives the last row that has started, or -1 before the first.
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
