/*
 * Breaks a lyric into rows that fit a given width and keeps, for each row, the line it came from.
 * A line that fits passes through as it is; a wider one is cut, and its time is shared out by
 * width or, in a TRC lyric, by words. formatLyric has to run before the lookups have anything to
 * find, and it drops the rows, line numbers and highlight of the last run together.
 */
#include "lyrics/LyricFormattedData.h"

#include "lyrics/RowBreak.h"
#include "platform/ui/drawing/Text.h"

namespace {

constexpr double NarrowestWidth = 10;
// Checked before each line, not within one, so the last line taken may carry the rows beyond it.
constexpr int MostRows = 20'000;

} // namespace

void LyricFormattedData::formatLyric(const LyricDataPtr &lyric, double width, const QFont &font) {
    lyric_ = lyric;
    rows_.clear();
    lines_.clear();
    highlightRow_ = -1;
    if (!lyric || width < NarrowestWidth)
        return;
    const auto lines = linesInTurn(*lyric);
    for (int line = 0, first = 0; line < lines.size() && count() < MostRows; ++line) {
        const auto &item = lines[line];
        if (textSize(item.text, font).width() <= width)
            rows_ += item;
        else if (lyric->trc())
            formatLineWithWords(item, width, font);
        else
            formatPlainLine(item, width, font);
        // linesInTurn has moved the lines of one time apart, so the lyric's own timestamps are
        // compared: LRC lines at 5000, 5000 and 8000 get the numbers 0, 0 and 2.
        if (lyric->trc() || lyric->items()[line].timestamp != lyric->items()[first].timestamp)
            first = line;
        lines_.resize(rows_.size(), first);
    }
}

void LyricFormattedData::formatPlainLine(const LyricItem &line, double width, const QFont &font) {
    int start = line.timestamp;
    int duration = line.duration;
    for (auto rest = line.text; !rest.isEmpty();) {
        const bool fits = textSize(rest, font).width() <= width;
        const auto text = fits ? rest : rest.left(firstRowLength(rest, font, width));
        rest = rest.mid(text.size()).trimmed();
        rows_.append({start, text});
        const double rowWidth = textSize(text, font).width();
        const double both = rowWidth + textSize(rest, font).width();
        // The row takes its part of the time left by width: with 4000 ms, a width of 300 here and
        // 100 in the rest, it takes 3000 and leaves 1000 for the next round.
        const double share = both > 0 ? duration * rowWidth / both : 0;
        start = static_cast<int>(start + share);
        duration = static_cast<int>(duration - share);
    }
}

void LyricFormattedData::formatLineWithWords(const LyricItem &line, double width, const QFont &font) {
    int start = line.timestamp;
    for (int first = 0; first < line.text.size();) {
        const auto rest = line.text.mid(first);
        const bool fits = textSize(rest, font).width() <= width;
        const int length = fits ? static_cast<int>(rest.size()) : firstRowLength(rest, font, width);
        auto row = line.part(first, length);
        row.timestamp = start;
        rows_ += row;
        start += row.duration;
        // Counts characters of the line, since the row's own text may have lost a leading space.
        first += length;
    }
}

std::optional<LyricRowInfo> LyricFormattedData::getInfoByRow(int row) const {
    // A negative row passes the first test even when there are no rows, hence the second.
    if (row >= count() || rows_.isEmpty())
        return std::nullopt;
    if (row < 0)
        return startOf(0) > 0 ? std::optional(LyricRowInfo{{}, 0, startOf(0)}) : std::nullopt;
    const int start = startOf(row);
    // The last row lasts to the song's end; one that starts at or after that end still gets a
    // second.
    const int end = row + 1 < count()                ? startOf(row + 1)
                    : start < lyric_->songDuration() ? lyric_->songDuration()
                                                     : start + 1000;
    return LyricRowInfo{rows_[row].text, start, end};
}

QString LyricFormattedData::description() const {
    auto all = QStringLiteral("Formatted LyricData : Count = %1\n").arg(count());
    for (int row = 0; row < count(); ++row)
        all += QString::asprintf("%2d %2d ", row, lines_[row]) + rows_[row].description() + u'\n';
    return all;
}
