#pragma once

#include "library/database/Database.h"

namespace library {

// Whether these may be the lengths of one song: encoders add some silence.
[[nodiscard]] bool areEquallyLong(qint64 seconds, qint64 otherSeconds);

// Which part of a file's sound a song is, in seconds: all of it, or a cue sheet's track.
struct Stretch {
    static constexpr qint64 WholeFile = -1;
    qint64 begin = WholeFile;
    qint64 duration = 0;

    // A sheet may be corrected: its track stays the one that shares more than half of the sound with it.
    [[nodiscard]] bool isSameAs(const Stretch &other) const;
};

// What is left of a song to know it by, whether it is in the library or on the shelf.
struct SongTrace {
    // The songs with files, in the library or on the shelf, for which the condition on "songs" holds.
    [[nodiscard]] static QByteArray inLibrary(const QByteArray &condition);
    [[nodiscard]] static QByteArray onShelf(const QByteArray &condition);
    explicit SongTrace(const Statement &row);

    // The very same sound, whatever the tags say.
    [[nodiscard]] bool soundsLike(const SongTrace &other) const;
    // How much else speaks for one file, when several sound the same.
    [[nodiscard]] int nearnessTo(const SongTrace &other) const;

    // By what a file may be this song, whose own is missing. The latter tell more.
    enum Evidence { None, Names, Sound, Place, Moved };
    [[nodiscard]] Evidence evidenceFor(const SongTrace &file) const;
    // As the parts of a book and the discs of a set may be.
    [[nodiscard]] bool isCalledLike(const SongTrace &other) const;
    [[nodiscard]] bool hasNumberOf(const SongTrace &other) const;
    [[nodiscard]] bool isOnlyCounted() const;
    [[nodiscard]] bool isExactlyAsLongAs(const SongTrace &other) const;
    [[nodiscard]] bool isAboutAsLongAs(const SongTrace &other) const;

    int id;
    QString folder; // where it really stands, also when Documents leads elsewhere now
    QString name;
    QString title;
    QString artist;
    QString album;
    qint64 track;
    qint64 size;
    qint64 modified;
    qint64 onlineId;
    qint64 sound;  // 0 when it isn't known
    qint64 node;   // the file's own number on its disk; 0 when it isn't known
    qint64 length; // of the file's sound, in milliseconds; 0 when it isn't known
    Stretch stretch;
    qint64 newestSong; // when it went: files with higher ids have come since

private:
    [[nodiscard]] bool isOtherOnlineSongThan(const SongTrace &other) const;
    [[nodiscard]] bool isStateOf(const SongTrace &file) const;
    [[nodiscard]] bool hasTitleOf(const SongTrace &other) const;
    [[nodiscard]] bool hasNamesOf(const SongTrace &other) const;
    [[nodiscard]] bool hasFileNameOf(const SongTrace &other) const;
    [[nodiscard]] bool isReplacedBy(const SongTrace &file) const;
    [[nodiscard]] bool isSameKindAs(const SongTrace &other) const;
};

} // namespace library
