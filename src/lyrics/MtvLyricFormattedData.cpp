/*
 * Turns the lines of a lyric into rows for one-line displays, dropping empty lines and putting one
 * empty row where a silence is long enough. formatLyric() has to run first; the other methods read
 * the rows it leaves. Start times are worked out at each call, so a changed offset shows without
 * formatting again.
 */
#include "lyrics/MtvLyricFormattedData.h"

namespace {

constexpr int LongSilence = 7000;

} // namespace

void MtvLyricFormattedData::formatLyric(const LyricDataPtr &lyric) {
    lyric_ = lyric;
    rows_.clear();
    if (!lyric || lyric->count() == 0)
        return;
    const auto lines = linesInTurn(*lyric);
    LyricItem gap{.text = "", .type = lyric->trc() ? LyricItem::Type::Gap : LyricItem::Type::Line};
    for (qsizetype index = 0; index + 1 < lines.size(); ++index) {
        const auto &line = lines[index];
        const auto &next = lines[index + 1];
        if (!line.text.isEmpty())
            rows_ += line;
        // An LRC line with text lasts until the next, so it leaves none.
        const int silence = next.timestamp - line.timestamp - (line.text.isEmpty() ? 0 : line.duration);
        // Silences are added up across empty lines. A line at 1000 lasting 2000, an empty one at
        // 5000 and text at 12000 give 2000 + 7000 = 9000, so a gap row starts at 3000 and lasts
        // 9000. A total of exactly 7000 gives no row.
        if (silence > 0) {
            if (gap.duration == 0)
                gap.timestamp = next.timestamp - silence;
            gap.duration += silence;
        }
        if (!next.text.isEmpty()) {
            if (gap.duration > LongSilence)
                rows_ += gap;
            gap.duration = 0;
        }
    }
    // The loop adds only lines that have a successor, so the last one is added here, even if it is
    // empty.
    rows_ += lines.last();
}

std::optional<LyricRowInfo> MtvLyricFormattedData::getInfoByRow(int row) const {
    const auto *item = getItemByRow(row);
    if (!item)
        return std::nullopt;
    return LyricRowInfo{item->text, startOf(row), startOf(row) + item->duration};
}

std::optional<WordProgress> MtvLyricFormattedData::getSeperateInfoOfRow(int row, int elapsed) const {
    const auto *item = getItemByRow(row);
    return item ? item->getSeperateInfoWithElapsedTime(elapsed) : std::nullopt;
}

QString MtvLyricFormattedData::description() const {
    auto all = QStringLiteral("Mtv Formatted LyricData : Count = %1\n").arg(count());
    for (int row = 0; row < count(); ++row)
        all += QString::asprintf("%2d ", row) + rows_[row].description() + u'\n';
    return all;
}
