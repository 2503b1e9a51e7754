#pragma once

#include "lyrics/LyricRows.h"

// A lyric broken into rows for one font and one width. The rows of an LRC line share its time by their
// widths; those of a TRC line take theirs from their words.
class LyricFormattedData : public LyricRows {
public:
    // No rows without a lyric, or below 10 points of width.
    void formatLyric(const LyricDataPtr &lyric, double width, const QFont &font);

    int setHighlightByTime(int time) { return highlightRow_ = getRowByTimestamp(time); }
    [[nodiscard]] int highlightRow() const { return highlightRow_; }

    // The line that a row comes from; of several at one time, the first.
    [[nodiscard]] int getUnformattedRowByFormattedRow(int row) const { return lines_.value(row, -1); }
    // A row lasts until the next one. A negative row is the lead-in before the first, if there is one.
    [[nodiscard]] std::optional<LyricRowInfo> getInfoByRow(int row) const;

    [[nodiscard]] QString description() const;

private:
    void formatPlainLine(const LyricItem &line, double width, const QFont &font);
    void formatLineWithWords(const LyricItem &line, double width, const QFont &font);

    QList<int> lines_; // for each row the line that it comes from
    int highlightRow_ = -1;
};
