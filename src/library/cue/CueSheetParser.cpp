/*
 * Reads a cue sheet line by line into a list of songs. The commands for file, title and names fill
 * next_, and an INDEX line appends a copy of it with its start time. As next_ isn't emptied in
 * between, a file or performer holds for all songs after it until another is given. A song's
 * duration is set when the next INDEX arrives.
 */
#include "library/cue/CueSheetParser.h"

#include "platform/core/TextEncoding.h"

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <algorithm>
#include <optional>

namespace {

QStringView trimmedStart(QStringView text) {
    while (!text.isEmpty() && text.front().isSpace())
        text = text.sliced(1);
    return text;
}

// Takes the first word off the text.
QStringView takeWord(QStringView &text) {
    text = trimmedStart(text);
    const auto end = std::find_if(text.begin(), text.end(), [](QChar c) { return c.isSpace(); });
    const auto word = text.first(end - text.begin());
    text = trimmedStart(text.sliced(word.size()));
    return word;
}

// The same for a value, which may stand in quotes. Nothing when they don't fit.
std::optional<QString> takeValue(QStringView &text) {
    text = trimmedStart(text);
    // Without quotes the value is a single word, and the rest stays in the text.
    if (!text.contains(u'"'))
        return takeWord(text).toString();
    // Searches behind the opening quote. From "Blue Rain" in quotes and then WAVE it takes Blue
    // Rain and leaves WAVE.
    const qsizetype end = text.indexOf(u'"', 1);
    if (text.front() != u'"' || end < 0)
        return std::nullopt;
    const auto value = text.sliced(1, end - 1).toString();
    text = trimmedStart(text.sliced(end + 1));
    return value;
}

// Minutes, seconds and frames; the frames are left out.
std::optional<int> secondsOf(QStringView time) {
    // The frames must be there, though they aren't used: "04:30:12" gives 4 * 60 + 30 = 270. Six
    // digits at most keep the sum within an int.
    static const QRegularExpression form(QStringLiteral("^(\\d{1,6}):(\\d{1,6}):\\d"));
    const auto parts = form.match(time.toString());
    constexpr int SecondsInMinute = 60;
    return parts.hasMatch()
               ? std::optional(parts.captured(1).toInt() * SecondsInMinute + parts.captured(2).toInt())
               : std::nullopt;
}

} // namespace

bool CueSheetParser::parse(const QString &path) {
    constexpr qint64 LongestSheet = 1024 * 1024;
    // Cleared before anything can fail, so that no songs of a former sheet remain.
    songs_.clear();
    next_ = {};
    isIndexDamaged_ = false;
    QFile file(path);
    // Opening a named pipe would wait for its writer.
    if (!QFileInfo(path).isFile() || !file.open(QIODevice::ReadOnly) || file.size() > LongestSheet)
        return false;
    const QString text = plainText(file.readAll());
    for (const QStringView line : QStringView(text).split(u'\n'))
        parseLine(line);
    return true;
}

void CueSheetParser::parseLine(QStringView line) {
    const auto command = takeWord(line).toString().toUpper();
    if (command == u"FILE") {
        const auto name = takeValue(line);
        // The name must be followed by a file type; otherwise the line is passed over and the
        // former file still holds.
        if (name && !name->isEmpty() && !line.isEmpty()) {
            next_.filePath = *name;
            next_.isRaw = line.startsWith(u"BINARY", Qt::CaseInsensitive);
        }
    } else if (command == u"TITLE") {
        // A value with unfit quotes empties the title, so the song doesn't get that of the one
        // before.
        next_.title = takeValue(line).value_or(QString());
    } else if (command == u"PERFORMER") {
        next_.performer = takeValue(line).value_or(QString());
    } else if (command == u"SONGWRITER") {
        next_.songWriter = takeValue(line).value_or(QString());
    } else if (command == u"TRACK") {
        // After a damaged INDEX the others of that track are ignored, until a new track starts
        // here.
        isIndexDamaged_ = false;
    } else if (command == u"INDEX" && !isIndexDamaged_) {
        bool isNumber = false;
        const int index = takeWord(line).toInt(&isNumber);
        const auto seconds = secondsOf(line);
        isIndexDamaged_ = !isNumber || !seconds;
        if (!isIndexDamaged_)
            beginSong(index, *seconds);
    }
}

void CueSheetParser::beginSong(int index, int seconds) {
    // A duration of 0 means that the end isn't known yet. This comes before the checks below, so
    // that a pause ends the song before it: with INDEX 00 at 200 and INDEX 01 at 202, a song from
    // 0 lasts 200 seconds, and the next starts at 202.
    if (!songs_.isEmpty() && songs_.last().duration == 0)
        songs_.last().duration = seconds - songs_.last().seconds;
    constexpr qsizetype MostSongs = 1000; // of a disc: 99
    const bool isSilenceBeforeIt = index < 1;
    if (isSilenceBeforeIt || songs_.size() >= MostSongs)
        return;
    next_.seconds = seconds;
    songs_.append(next_);
}
