#pragma once

#include "lyrics/LyricData.h"

// What the two layouts of a lyric share: rows in the order of their times, under the lyric's offset.
class LyricRows {
public:
    [[nodiscard]] int count() const { return static_cast<int>(rows_.size()); }
    [[nodiscard]] const LyricItem *getItemByRow(int row) const;
    // The last row that has begun; -1 before the first.
    [[nodiscard]] int getRowByTimestamp(int time) const;
    // What is sung of a row with words, so long after its start.
    [[nodiscard]] double getSeperateWidthByRow(int row, int elapsed, const QFont &font) const;

protected:
    // The lyric's lines. Those of one time, as a text and its translation, take turns in it.
    [[nodiscard]] static QList<LyricItem> linesInTurn(const LyricData &lyric);
    [[nodiscard]] int startOf(int row) const { return rows_[row].timestamp - lyric_->timeOffset(); }

    LyricDataPtr lyric_;
    QList<LyricItem> rows_;
};
