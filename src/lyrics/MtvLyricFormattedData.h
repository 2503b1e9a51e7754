#pragma once

#include "lyrics/LyricRows.h"

// A lyric for displays that show one line at a time: the lines that are sung, and an empty row for each
// silence of more than 7 seconds.
class MtvLyricFormattedData : public LyricRows {
public:
    void formatLyric(const LyricDataPtr &lyric); // null: no rows

    [[nodiscard]] std::optional<LyricRowInfo> getInfoByRow(int row) const;
    // Nothing for a row without words.
    [[nodiscard]] std::optional<WordProgress> getSeperateInfoOfRow(int row, int elapsed) const;

    [[nodiscard]] QString description() const;
};
