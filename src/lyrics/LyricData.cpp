/*
 * Keeps a lyric's lines and its shift in time, and writes a changed shift back to the file.
 * parse() reads the file and leaves the rest to parseText(), which fills the fields and then the
 * durations of the lines. The shift is held apart from the timestamps, once as it is now and once
 * as the file has it; finishChangeTimeOffset() compares the two and makes them equal after
 * writing.
 */
#include "lyrics/LyricData.h"

#include "lyrics/LyricParser.h"
#include "platform/core/AtomicFile.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/WholeFile.h"

#include <QFileInfo>
#include <algorithm>

namespace {

const bool Archived = KeyedArchive::addRecord<LyricData>("LyricData");

QString readText(const QString &path) { // null when there is none
    const QFileInfo file(path);
    // The size is checked before reading, so an oversized file isn't loaded.
    const bool isLyric = file.isFile() && file.size() <= LyricParser::LargestFile;
    const auto bytes = isLyric ? readWhole(path) : QByteArray();
    return bytes.isNull() ? QString() : LyricParser::decode(bytes);
}

} // namespace

bool LyricData::parse(const QString &path, int songDuration) {
    const auto text = readText(path);
    // Null text is parsed as well, so that a failed read doesn't leave the lines of an earlier
    // file behind.
    parseText(text, path.endsWith(u".trc"), songDuration);
    filePath_ = path;
    return !text.isNull();
}

void LyricData::parseText(const QString &text, bool trc, int songDuration) {
    const auto contents = LyricParser::parse(text, trc);
    items_ = contents.items;
    trc_ = trc;
    songDuration_ = std::clamp(songDuration, 0, LyricParser::LongestTime);
    // Both start equal, so a freshly parsed lyric has nothing to write.
    storedTimeOffset_ = timeOffset_ = contents.offset;
    ti = contents.info["ti"];
    ar = contents.info["ar"];
    al = contents.info["al"];
    by = contents.info["by"];
    // Comes last, because it needs the items, the kind and the song's length.
    doFillItemDuration();
}

// Durations are left out of the comparison, as they can depend on the song's length and not just
// on the file.
bool LyricData::hasLinesOf(const LyricData &other) const {
    const auto sameLine = [](const LyricItem &one, const LyricItem &another) {
        return one.timestamp == another.timestamp && one.text == another.text;
    };
    return std::ranges::equal(items_, other.items_, sameLine);
}

void LyricData::doFillItemDuration() {
    for (int row = 0; row < count(); ++row) {
        auto &item = items_[row];
        // TRC lines with text keep the duration that the parser gave them.
        if (trc_ && !item.text.isEmpty())
            continue;
        // Lines at 1000 and 4000 give the first a duration of 3000. In a song of 10000 the last
        // gets 6000; if the song's length is unknown or not beyond the line, it gets 1000.
        if (row + 1 < count())
            item.duration = items_[row + 1].timestamp - item.timestamp;
        else
            item.duration = item.timestamp < songDuration_ ? songDuration_ - item.timestamp : 1000;
    }
}

int LyricData::getRowByTimestamp(int time) const {
    // A line at 1000 lasting 3000 ends at 3500 when the offset is 500.
    const auto current = std::ranges::find_if(
        items_, [&](const auto &item) { return time < item.timestamp + item.duration - timeOffset_; });
    // Past the last line the search stops at count(), which is brought back to the last row.
    // Without lines this gives min(0, -1) = -1.
    return std::min(static_cast<int>(current - items_.begin()), count() - 1);
}

const LyricItem *LyricData::getItemByRow(int row) const {
    return row >= 0 && row < count() ? &items_[row] : nullptr;
}

std::optional<LyricRowInfo> LyricData::getInfoByRow(int row) const {
    const auto *item = getItemByRow(row);
    if (!item)
        return std::nullopt;
    return LyricRowInfo{item->text, item->timestamp, item->timestamp + item->duration};
}

void LyricData::setTimeOffset(int offset) {
    timeOffset_ = std::clamp(offset, -LyricParser::LongestTime, LyricParser::LongestTime);
}

void LyricData::changeTimeOffset(int delta) {
    setTimeOffset(delta == 0 ? storedTimeOffset_ : timeOffset_ + delta);
}

bool LyricData::finishChangeTimeOffset() {
    if (timeOffset_ == storedTimeOffset_ || items_.isEmpty())
        return true;
    // Read again: a download or the user's editor may have replaced the file.
    const auto text = readText(filePath_);
    // Parsed the same way as this lyric, so that the lines can be compared. A file that has gone
    // gives no lines, which can't equal the one or more here, and nothing is written.
    LyricData stored;
    stored.parseText(text, trc_, songDuration_);
    if (!hasLinesOf(stored) ||
        !writeAtomically(filePath_, LyricParser::withOffset(text, timeOffset_).toUtf8()))
        return false;
    // Set after the write has succeeded, so a failed change still counts as unsaved and can be
    // tried again.
    storedTimeOffset_ = timeOffset_;
    return true;
}

QString LyricData::description() const {
    auto all = QStringLiteral("LyricData : Count = %1\n").arg(count());
    for (int row = 0; row < count(); ++row)
        all += QString::number(row) + u' ' + items_[row].description() + u'\n';
    return all;
}

QVariantMap LyricData::archiveFields() const {
    QVariantList items;
    for (const auto &item : items_)
        items += item.archiveFields();
    return {{"KeyLyricDataDuration", songDuration_},
            {"KeyLyricDataTimeOffset", timeOffset_},
            {"KeyLyricDataDataArrar", items},
            {"KeyLyricDataIsTrc", trc_}};
}

// The tags, the path and the file's offset aren't in the archive and keep their defaults. The
// offset goes through setTimeOffset() to stay within its limits.
LyricDataPtr LyricData::fromArchive(const QVariantMap &fields) {
    const auto lyric = std::make_shared<LyricData>();
    lyric->songDuration_ = fields["KeyLyricDataDuration"].toInt();
    lyric->setTimeOffset(fields["KeyLyricDataTimeOffset"].toInt());
    lyric->trc_ = fields["KeyLyricDataIsTrc"].toBool();
    for (const auto &item : fields["KeyLyricDataDataArrar"].toList())
        lyric->items_ += LyricItem::fromArchive(item.toMap());
    return lyric;
}
