#include "library/database/SongTrace.h"

#include "foundation/files/AudioFileType.h"
#include "foundation/text/Text.h"

#include <QStringList>
#include <algorithm>

namespace library {

namespace {

QByteArray traces(const QByteArray &folder, const QByteArray &source, const QByteArray &condition) {
    return "SELECT songs.id, " + folder +
           " AS directory, url, songs.spelling, artist_id, album_id, track, size, time_modified,"
           " persistent_id, sound, node, begin, duration FROM " +
           source + " LEFT JOIN song_sound ON song_sound.id = songs.id WHERE " + condition;
}

bool isEqual(const QString &one, const QString &other) {
    return one.compare(other, Qt::CaseInsensitive) == 0;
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
                  " THEN ifnull((SELECT path FROM documents_target), '/Documents') || substr(folder, 11)"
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
      artist(row.int64(4)),
      album(row.int64(5)),
      track(row.int64(6)),
      size(row.int64(7)),
      modified(row.int64(8)),
      onlineId(row.int64(9)),
      sound(row.int64(10)),
      node(row.int64(11)),
      stretch{row.isNull(12) ? Stretch::WholeFile : row.int64(12), row.int64(13)} {}

bool SongTrace::isOtherOnlineSongThan(const SongTrace &other) const {
    return onlineId != 0 && other.onlineId != 0 && onlineId != other.onlineId;
}

bool SongTrace::soundsLike(const SongTrace &other) const {
    return sound != 0 && sound == other.sound && stretch.isSameAs(other.stretch) &&
           !isOtherOnlineSongThan(other);
}

int SongTrace::nearnessTo(const SongTrace &other) const {
    constexpr int VeryFile = 1000;
    const bool isSameAge = modified == other.modified;
    int nearness = (node != 0 && node == other.node && isSameAge ? VeryFile : 0) +
                   (isSameAge && size == other.size) + (title == other.title) + (album == other.album);
    // A whole tree of folders may have moved: its paths still end alike.
    const QStringList path = (folder + u'/' + name).split(u'/');
    const QStringList otherPath = (other.folder + u'/' + other.name).split(u'/');
    const auto end = std::mismatch(path.crbegin(), path.crend(), otherPath.crbegin(), otherPath.crend());
    return nearness + static_cast<int>(end.first - path.crbegin());
}

bool SongTrace::hasMovedTo(const SongTrace &other, int newestSong) const {
    return other.id > newestSong && soundsLike(other);
}

int SongTrace::likenessOf(const SongTrace &other, int newestSong) const {
    constexpr int Moved = 100;
    if (hasMovedTo(other, newestSong))
        return Moved + nearnessTo(other);
    const bool isHeardInBoth = sound != 0 && other.sound != 0;
    const bool isSameState =
        !isHeardInBoth && size == other.size && (modified == other.modified || name == other.name);
    const bool isSame = soundsLike(other) || isSameState;
    if (isOtherOnlineSongThan(other))
        return 0;
    const bool areNamed = artist != 0 && other.artist != 0;
    const bool hasItsNames = title == other.title && artist == other.artist;
    const bool isTrack = stretch.begin >= 0 || other.stretch.begin >= 0; // its number may be another one
    const bool hasItsTags = isTrack ? title == other.title && (!areNamed || hasItsNames)
                                    : areNamed && hasItsNames && album == other.album &&
                                          (track == other.track || track == 0 || other.track == 0);
    const bool isInItsPlace = !(areNamed && !hasItsNames) && other.isInPlaceOf(*this, newestSong);
    // Only what was cut shorter under its name may have another length.
    if (!isSame && !(hasItsTags && isInItsPlace) && !areEquallyLong(stretch.duration, other.stretch.duration))
        return 0;
    return isSame + 2 * hasItsTags + 2 * isInItsPlace;
}

// Encoded anew under the same name, or beside it as another kind of file.
bool SongTrace::isInPlaceOf(const SongTrace &other, int newestSong) const {
    return folder == other.folder &&
           isEqual(fileNameWithNoExtension(name), fileNameWithNoExtension(other.name)) &&
           (id > newestSong || !isEqual(pathExtension(name), pathExtension(other.name)));
}

} // namespace library
