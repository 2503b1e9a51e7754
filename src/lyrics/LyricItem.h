#pragma once

#include <QList>
#include <QVariantMap>
#include <optional>

class QFont;

// Times are milliseconds, lengths UTF-16 units.

// A word of a TRC line: the next so many characters of its text, and how long they are sung.
struct TrcTimeItem {
    int duration = 0;
    int length = 0;
    bool operator==(const TrcTimeItem &) const = default;
};

// How far the singing has got in a line.
struct WordProgress {
    int elapsedLength = 0; // of the words that are over
    int currentLength = 0; // of the word being sung
    double rate = 0;       // how much of that is over
    bool operator==(const WordProgress &) const = default;
};

// A timed line of a lyric, or a row that a line has been broken into. Those of a TRC lyric have words.
struct LyricItem {
    enum class Type { Line = 0, Gap = 1 }; // a gap stands for a long silence in a TRC lyric

    int timestamp = 0; // from the song's start, without the lyric's offset; may be negative
    QString text = {};
    int duration = 0;
    QList<TrcTimeItem> words = {};
    Type type = Type::Line;

    // By the time since the line began. Nothing without words.
    [[nodiscard]] std::optional<WordProgress> getSeperateInfoWithElapsedTime(int elapsed) const;
    [[nodiscard]] double getSeperateWidthByElapseTime(int elapsed, const QFont &font) const; // what is sung

    // So many characters as a line of their own, from time 0. A word that is cut shares its time by
    // characters; a space that is all that there is of the first word is dropped.
    [[nodiscard]] LyricItem part(int start, int length) const;

    [[nodiscard]] QString originalText() const; // with its word marks
    [[nodiscard]] QString description() const;
    [[nodiscard]] QVariantMap archiveFields() const;
    [[nodiscard]] static LyricItem fromArchive(const QVariantMap &fields);

    bool operator==(const LyricItem &) const = default;
};

// A line or a row with its place in the song.
struct LyricRowInfo {
    QString text = {};
    int startTime = 0;
    int endTime = 0;

    [[nodiscard]] int duration() const { return endTime > startTime ? endTime - startTime : 1; }
    bool operator==(const LyricRowInfo &) const = default;
};
