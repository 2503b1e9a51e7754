#pragma once

#include "lyrics/LyricItem.h"

#include <memory>

class LyricData;
using LyricDataPtr = std::shared_ptr<LyricData>;

// The lyric of one song, as lines sorted by time. It is parsed on any thread and then shared by the screens,
// which may shift it in time.
class LyricData {
public:
    // TRC when the extension is "trc", else LRC. False when the file can't be read as text; one without time
    // tags is a lyric of no lines. The file is left as it is.
    bool parse(const QString &path, int songDuration);
    void parseText(const QString &text, bool trc, int songDuration); // without a file
    [[nodiscard]] const QString &filePath() const { return filePath_; }
    [[nodiscard]] bool hasLinesOf(const LyricData &other) const;

    [[nodiscard]] const QList<LyricItem> &items() const { return items_; }
    [[nodiscard]] int count() const { return static_cast<int>(items_.size()); }
    [[nodiscard]] bool trc() const { return trc_; }
    [[nodiscard]] int songDuration() const { return songDuration_; }
    void setSongDuration(int duration) { songDuration_ = duration; }

    // Title, artist, album and author of the file's tags; null when it has none.
    QString ti, ar, al, by;

    // The first line that isn't over yet, else the last; -1 without lines.
    [[nodiscard]] int getRowByTimestamp(int time) const;
    [[nodiscard]] const LyricItem *getItemByRow(int row) const;
    [[nodiscard]] std::optional<LyricRowInfo> getInfoByRow(int row) const; // without the offset

    // A positive offset brings every line that much earlier.
    [[nodiscard]] int timeOffset() const { return timeOffset_; }
    void setTimeOffset(int offset);
    void changeTimeOffset(int delta); // 0: back to the file's
    // Writes a changed offset into the file's tag, in one step and as UTF-8. False when that fails, or the
    // file holds another lyric by now.
    bool finishChangeTimeOffset();

    [[nodiscard]] QString description() const;
    [[nodiscard]] QVariantMap archiveFields() const;
    [[nodiscard]] static LyricDataPtr fromArchive(const QVariantMap &fields);

private:
    void doFillItemDuration();

    QList<LyricItem> items_;
    QString filePath_;
    int songDuration_ = 0;
    int storedTimeOffset_ = 0;
    int timeOffset_ = 0;
    bool trc_ = false;
};
