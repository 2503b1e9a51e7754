#include "library/database/SongTrace.h"

#include "foundation/files/AudioFileType.h"
#include "foundation/text/Text.h"
#include "library/database/ShelfTables.h"

#include <QRegularExpression>
#include <QSet>
#include <QStringList>
#include <algorithm>
#include <limits>

namespace library {

namespace {

QByteArray traces(const QByteArray &folder, const QByteArray &source, const QByteArray &condition) {
    return "SELECT songs.id, " + folder +
           " AS directory, url, songs.title, (SELECT artist FROM artist WHERE artist.id = artist_id),"
           " (SELECT album FROM album WHERE album.id = album_id), track, size, abs(time_modified),"
           " persistent_id, sound, node, length, begin, duration, newestsong FROM " +
           source + " LEFT JOIN song_sound ON song_sound.id = songs.id WHERE " + condition;
}

bool isEqual(const QString &one, const QString &other) {
    return one.compare(other, Qt::CaseInsensitive) == 0;
}

// Guests and new editions don't make it another song, as "(Live)" and "(Instrumental Edition)" do.
bool areSameNames(QString one, QString other) {
    static const QRegularExpression additions(
        R"(\s+(?!.[^([]*\b(live(?!r)|instrumental|acoustic|karaoke)))"
        R"(([-([][^-([/;]*(remaster|edition|deluxe|bonus|album version|explicit)|[([]with\b|)"
        R"([([]?(feat|ft)\b)[^([]*(?=\s[([]|$))",
        QRegularExpression::CaseInsensitiveOption);
    return isEqual(one, other) || isEqual(one.remove(additions), other.remove(additions));
}

// Each format and each tagger puts something else between several of them, names them in another order or
// only some of them, and articles where it likes.
bool areSameSingers(const QString &some, const QString &others) {
    const auto wordsOf = [](const QString &names) {
        static const QRegularExpression between(R"([^\p{L}\p{M}\p{N}]+)");
        const QStringList words = names.toCaseFolded().split(between, Qt::SkipEmptyParts);
        return QSet<QString>(words.begin(), words.end());
    };
    const auto one = wordsOf(some), other = wordsOf(others);
    return one.contains(other) || other.contains(one);
}

} // namespace

bool areEquallyLong(qint64 seconds, qint64 otherSeconds) {
    return std::abs(seconds - otherSeconds) <= std::min<qint64>(2, seconds / 20);
}

bool Stretch::isSameAs(const Stretch &other) const {
    if (begin == WholeFile || other.begin == WholeFile)
        return begin == other.begin || areEquallyLong(duration, other.duration);
    const qint64 shared =
        std::min(begin + duration, other.begin + other.duration) - std::max(begin, other.begin);
    return 2 * shared > std::max(duration, other.duration) ||
           (begin == other.begin && duration == other.duration);
}

QByteArray SongTrace::inLibrary(const QByteArray &condition) {
    return traces("CASE WHEN appid = 1 AND (folder = '/Documents' OR folder LIKE '/Documents/%')"
                  " THEN " +
                      shelf::MusicFolder +
                      " || substr(folder, 11)"
                      " ELSE folder END",
                  "songinfo AS songs JOIN folder ON folder.id = folderid", condition);
}

QByteArray SongTrace::onShelf(const QByteArray &condition) {
    return traces("directory", "shelved_songinfo AS songs JOIN shelved_file ON shelved_file.id = songs.id",
                  condition);
}

SongTrace::SongTrace(const Statement &row)
    : id(row.integer(0)),
      folder(row.text(1)),
      name(row.text(2)),
      title(row.text(3)),
      artist(row.text(4)),
      album(row.text(5)),
      track(row.int64(6)),
      size(row.int64(7)),
      modified(row.int64(8)),
      onlineId(row.int64(9)),
      sound(row.int64(10)),
      node(row.int64(11)),
      length(row.int64(12)),
      stretch{row.isNull(13) ? Stretch::WholeFile : row.int64(13), row.int64(14)},
      newestSong(row.isNull(15) ? std::numeric_limits<qint64>::max() : row.int64(15)) {}

bool SongTrace::isOtherOnlineSongThan(const SongTrace &other) const {
    return onlineId != 0 && other.onlineId != 0 && onlineId != other.onlineId;
}

bool SongTrace::soundsLike(const SongTrace &other) const {
    return sound != 0 && sound == other.sound && stretch.isSameAs(other.stretch) &&
           !isOtherOnlineSongThan(other);
}

int SongTrace::nearnessTo(const SongTrace &other) const {
    constexpr int VeryFile = 1000;
    constexpr int Download = 100; // named after the online song
    // A whole tree of folders may have moved: its paths still end alike.
    const QStringList path = (folder + u'/' + fileNameWithNoExtension(name)).split(u'/');
    const QStringList otherPath = (other.folder + u'/' + fileNameWithNoExtension(other.name)).split(u'/');
    const auto end = std::mismatch(path.crbegin(), path.crend(), otherPath.crbegin(), otherPath.crend());
    return (node != 0 && node == other.node && modified == other.modified ? VeryFile : 0) +
           (onlineId > 0 && onlineId == onlineSongIdBeginOfFileName(other.name) ? Download : 0) +
           isEqual(title, other.title) + isSameKindAs(other) + isEqual(album, other.album) +
           static_cast<int>(end.first - path.crbegin());
}

SongTrace::Evidence SongTrace::evidenceFor(const SongTrace &file) const {
    if (isOtherOnlineSongThan(file))
        return None;
    if (soundsLike(file) && file.id > newestSong)
        return Moved; // it was met before the song was missed
    const bool isAsLong = isExactlyAsLongAs(file);
    if (isReplacedBy(file) && (isAsLong || (hasTitleOf(file) && !isOnlyCounted())))
        return isSameKindAs(file) ? Place : Sound; // another kind of file may stand beside it
    if (soundsLike(file) || isStateOf(file))
        return Sound;
    // What isn't known speaks against nobody. Where it was bought again, it may be cut a little otherwise.
    const bool mayBeCalledSo =
        hasTitleOf(file) && (album.isEmpty() || file.album.isEmpty() || isCalledLike(file));
    const bool isCutAnew = hasNamesOf(file) && isAboutAsLongAs(file);
    return (mayBeCalledSo && isAsLong) || isCutAnew ? Names : None;
}

// The very file at its new place: an older version has never listened to it.
bool SongTrace::isStateOf(const SongTrace &file) const {
    return sound == 0 && file.id > newestSong && size == file.size &&
           (modified == file.modified || name == file.name);
}

// But for what encoders add. The tracks of a cue sheet begin and end at whole seconds, and older versions
// knew no better of any song.
bool SongTrace::isExactlyAsLongAs(const SongTrace &other) const {
    constexpr int SomeFrames = 200;
    return length != 0 && other.length != 0 ? std::abs(length - other.length) <= SomeFrames
                                            : isAboutAsLongAs(other);
}

bool SongTrace::isAboutAsLongAs(const SongTrace &other) const {
    return areEquallyLong(stretch.duration, other.stretch.duration);
}

bool SongTrace::hasTitleOf(const SongTrace &other) const {
    return areSameNames(title, other.title) && areSameSingers(artist, other.artist);
}

bool SongTrace::isCalledLike(const SongTrace &other) const {
    return hasTitleOf(other) && areSameNames(album, other.album);
}

bool SongTrace::hasNamesOf(const SongTrace &other) const {
    return !artist.isEmpty() && !other.artist.isEmpty() && !album.isEmpty() && track == other.track &&
           isCalledLike(other);
}

// Where there is none, their files have it in their names.
bool SongTrace::hasNumberOf(const SongTrace &other) const {
    return track != 0 ? track == other.track : hasFileNameOf(other);
}

bool SongTrace::hasFileNameOf(const SongTrace &other) const {
    return isEqual(fileNameWithNoExtension(name), fileNameWithNoExtension(other.name));
}

// As "Track 04" is on any album, and a "Recording 3" without a singer on any telephone.
bool SongTrace::isOnlyCounted() const {
    qsizetype number = title.size();
    while (number > 0 && title[number - 1].isDigit())
        --number;
    return number < title.size() &&
           (track == 0 ? artist.isEmpty() : title.sliced(number).toLongLong() == track);
}

// By a file that was written over its own, or beside it as another kind of file.
bool SongTrace::isReplacedBy(const SongTrace &file) const {
    return folder == file.folder && hasFileNameOf(file) && stretch.isSameAs(file.stretch) &&
           (file.id > newestSong || !isSameKindAs(file));
}

bool SongTrace::isSameKindAs(const SongTrace &other) const {
    return isEqual(pathExtension(name), pathExtension(other.name));
}

} // namespace library
