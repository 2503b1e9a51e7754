/*
 * Matches a song record to its row in songinfo and writes it there, so that a file that was
 * retagged, corrected or moved can keep its id. The place of the song is worked out first, then a
 * row is sought by online id, address or place, and a new one is added where none fits. Old
 * choices are read before the row is overwritten; the shelf is asked afterwards, and may answer
 * with a former id that replaces the new one. Prepared statements, ids of names and the ids
 * already written are kept from song to song, so the outcome for one track can depend on those
 * before it.
 */
#include "library/database/SongWriter.h"

#include "foundation/text/SortKey.h"
#include "foundation/text/Text.h"
#include "library/lists/SongQuery.h"
#include "library/records/ConcreteMediaItem.h"
#include "platform/core/Home.h"
#include "platform/core/RunLoop.h"

namespace library {

namespace {

// Names come again and again: each is looked up once.
int remembered(QHash<QString, int> &rows, const QString &name, auto lookUp) {
    // An id, once remembered, is given without asking the database again, so rows of these names
    // must not be renumbered while the hash lives.
    const auto row = rows.constFind(name);
    return row != rows.cend() ? *row : *rows.insert(name, lookUp());
}

// find() and isOfAnotherFile() read these columns by number: 0 id, 1 type, 2 time_modified, 3
// folderid, 4 url. A change of their order has to be made there too.
QByteArray songWhere(const char *condition) {
    return QByteArrayLiteral("SELECT id, type, time_modified, folderid, url FROM songinfo WHERE ") +
           condition;
}

// Nothing when the record doesn't know it.
std::optional<qint64> knownTime(const QDateTime &time) {
    return time.isValid() ? std::optional(databaseTime(time)) : std::nullopt;
}

// Where the time isn't known, callers put the stored one in its place, so that the song counts as
// unchanged.
std::optional<qint64> modificationTime(const MediaItem &song) {
    const auto *file = dynamic_cast<const ConcreteMediaItem *>(&song);
    return file ? knownTime(file->timeModified()) : std::nullopt;
}

bool isUsersFile(const MediaItem &song) {
    return song.locationType() == LocationType::HomeRelative ||
           song.locationType() == LocationType::AbsolutePath;
}

bool isPartOfFile(const MediaItem &song) {
    const auto *file = dynamic_cast<const ConcreteMediaItem *>(&song);
    return file && file->isPartOfFile();
}

// In the table of sounds: a cue sheet's track is another song than its whole file.
int beginOf(const MediaItem &song) {
    // The first track of a sheet begins at 0 and a whole file at -1, which is Stretch::WholeFile.
    // With 0 for both, the two couldn't be told apart.
    return isPartOfFile(song) ? song.beginPos() : -1;
}

std::optional<QString> unlessEmpty(const QString &text) {
    return text.isEmpty() ? std::nullopt : std::optional(text);
}

} // namespace

// Values are bound by position, so placeholders and bind() calls change together. The order of
// onlineSong_ is one comparison: a row with the same folder, url and track gives 1 and comes
// first. In joinLists_, ?4 tells whether the new song is a track; if so, it takes the lists of the
// whole file. Otherwise it takes those of the tracks, if the last begins at or after its end: with
// tracks at 0, 200 and 400, a song of 180 seconds joins their lists, one of 600 doesn't.
SongWriter::SongWriter(ListDbOperator &database, int identity)
    : database_(database),
      identity_(identity),
      deviceSong_(database, songWhere("persistent_id = ? AND type = 0")),
      // The ids of the device's media library are other ones. Tracks inside a file all carry its online song.
      onlineSong_(database, songWhere("persistent_id = ? AND type <> 0 AND NOT EXISTS"
                                      " (SELECT 1 FROM song_sound WHERE id = songinfo.id AND begin >= 0)"
                                      " ORDER BY folderid = ? AND url = ? AND track = ? DESC")),
      streamedSong_(database, songWhere("url = ? AND type = 2")),
      songsOfFile_(database, "SELECT songinfo.id, time_modified, track, beginpos, duration, sound, begin"
                             " FROM songinfo LEFT JOIN song_sound ON song_sound.id = songinfo.id"
                             " WHERE folderid = ? AND url = ? AND type = ? ORDER BY songinfo.id"),
      markSeen_(database, "UPDATE songinfo SET songvalid = 1 WHERE id = ?"),
      insert_(database, "INSERT INTO songinfo(title, artist_id, album_id, url, duration, spelling, genre_id,"
                        " type, mimetype, identifier, channels, time_added, rating, realBitrate,"
                        " downloadURLList, MVURLList, auditionURLList)"
                        " VALUES('', 0, 0, '', 0, '', 0, ?, '', '', 0, ?, ?, ?, ?, ?, ?)"),
      // New tracks of a file that was one long song until now stand in its lists, and a song in those of the
      // tracks that it was taken for: some of them would begin after its end.
      joinLists_(database, "WITH former AS (SELECT songinfo.id, begin FROM songinfo"
                           " JOIN song_sound ON song_sound.id = songinfo.id WHERE folderid = ?2 AND url = ?3)"
                           " INSERT OR IGNORE INTO songinlist(songid, listid, insertedTime, orderNumber)"
                           " SELECT ?1, listid, insertedTime, orderNumber FROM songinlist WHERE songid IN"
                           " (SELECT id FROM former WHERE iif(?4, begin < 0,"
                           " begin >= 0 AND (SELECT max(begin) FROM former) >= ?5))"),
      // What a record doesn't know stays as it is.
      update_(database, "UPDATE songinfo SET songvalid = 1, type = ?, folderid = ?, url = ?, urlspell = ?,"
                        " persistent_id = ifnull(?, persistent_id), title = ?, spelling = ?, artist_id = ?,"
                        " album_id = ?, duration = ?, beginpos = ?, track = ?, bitrate = ?, size = ?,"
                        " embedpic = ?, identifier = ?, genre_id = ifnull(?, genre_id),"
                        " year = ifnull(?, year), channels = ifnull(?, channels),"
                        " sample_rate = ifnull(?, sample_rate), comment = ifnull(?, comment),"
                        " mimetype = ifnull(?, mimetype), time_added = ifnull(?, time_added),"
                        " time_modified = ifnull(?, time_modified) WHERE id = ?"),
      updateSound_(database, "REPLACE INTO song_sound(id, sound, begin, changed, node, length)"
                             " VALUES(?, ?, ?, ?, ?, ?)") {}

// Gives the id under which the song goes on, which may be neither a new row's nor that of the
// song's own file.
int SongWriter::replaceSongInfo(const MediaItem &song, bool forceUpdate) {
    const Place place = placeOf(song);
    const auto row = find(song, place);
    // Not even forceUpdate writes to a row that belongs to another file: this song's data would
    // replace that file's.
    if (row && (row->isOfAnotherFile || (row->isUpToDate && !forceUpdate))) {
        markSeen_.bind(row->id).run();
        return row->id;
    }
    // The copy has an artist, so the second call gets null here and goes on to write.
    if (const auto named = row ? withNamesOfService(row->id, song) : nullptr)
        return replaceSongInfo(*named, forceUpdate);
    int id = row ? row->id : add(song);
    // This must come before update(), which overwrites the names and the identifier that are
    // compared here. A new row has nothing to compare and counts as unknown.
    const bool isKnownAlready = row && keepChoices(id, song);
    update(id, song, place);
    if (isUsersFile(song) && !isKnownAlready) {
        if (!shelf_)
            shelf_.emplace(database_);
        // A row that was there keeps its id, though its content is new. Only a row just added may
        // give way to a former one, and only if it doesn't are lists taken over from other songs
        // of the same file.
        if (row)
            shelf_->lookAgain(id);
        else if (const int former = shelf_->welcome(id); former != id)
            id = former; // it is back with its own lists
        else
            joinLists_.bind(id, place.folder, place.url, isPartOfFile(song), song.duration()).run();
    }
    // Noted after the shelf has answered, so that it is the final id that findAtPlace() keeps from
    // other tracks.
    written_.insert(id);
    return id;
}

SongWriter::Place SongWriter::placeOf(const MediaItem &song) {
    const auto path = song.contentOfURL();
    // Folder 0 stands for no folder, and the whole address serves as url. update() then stores no
    // sort key for a file name.
    if (!song.isLocalFile())
        return {0, path};
    const StoredPath file(path);
    const int identity = song.isFullPathLocated() ? ListDbOperator::AbsoluteFolders : identity_;
    // The identity is part of the key, as the same path below the home and from the root are two
    // folders.
    const int id = remembered(folders_, QString::number(identity) + file.folder,
                              [&] { return database_.getFolderIdWithValue(file.folder, identity); });
    return {id, file.name};
}

std::optional<SongWriter::Row> SongWriter::find(const MediaItem &song, const Place &place) {
    const auto rowOf = [&](Statement &statement) -> std::optional<Row> {
        if (!statement.step())
            return std::nullopt;
        // Several rows may carry one online song. Those whose files still stand elsewhere are
        // passed over until one is found that this file may take.
        while (song.isLocalFile() && isOfAnotherFile(statement, place)) {
            // A pass may have read a copy that a download has replaced since.
            if (!database_.disk.exists((song.isFullPathLocated() ? QString() : Home::path()) +
                                       song.contentOfURL())) {
                // Columns can be read only while the statement stands on a row, so the id is taken
                // before the reset. The same holds for the values below.
                const int replacement = statement.integer(0);
                statement.reset();
                return Row{replacement, true, true};
            }
            if (!statement.step())
                return std::nullopt;
        }
        const int id = statement.integer(0);
        const auto storedType = static_cast<LocationType>(statement.integer(1));
        const bool isAtPlace = storedType == song.locationType() && statement.integer(3) == place.folder &&
                               statement.text(4) == place.url;
        const bool isUnchanged = statement.int64(2) == modificationTime(song).value_or(statement.int64(2));
        statement.reset();
        // A streamed song never takes the place of its own file.
        if (song.isMusicFromNetwork())
            return Row{id, storedType != LocationType::Online || isUnchanged};
        return Row{id, isAtPlace && isUnchanged};
    };

    // Such songs are known by their id alone: without a match they get a new row, and no place is
    // searched.
    if (song.locationType() == LocationType::MediaLibrary)
        return rowOf(deviceSong_.bind(song.persistentID().value_or(0)));
    // A song without a match here is still sought by its address or place below. Tracks inside a
    // file are left out, since they share one online id and would all end in one row.
    if (song.persistentID().value_or(0) > 0 && song.beginPos() == 0 && !isPartOfFile(song))
        if (const auto row =
                rowOf(onlineSong_.bind(*song.persistentID(), place.folder, place.url, song.track())))
            return row;
    // New rows start with an empty url, so an empty address could match a song that has nothing to
    // do with this one.
    if (song.isMusicFromNetwork())
        return place.url.isEmpty() ? std::nullopt : rowOf(streamedSong_.bind(place.url));
    return findAtPlace(song, place);
}

// A song whose file holds another sound by now may go on elsewhere: it leaves its place to a new row.
std::optional<SongWriter::Row> SongWriter::findAtPlace(const MediaItem &song, const Place &place) {
    const auto *file = dynamic_cast<const ConcreteMediaItem *>(&song);
    const qint64 sound = file ? file->soundMark() : 0;
    // Three grades of match: the same sound, the same track number where the sound can't be
    // compared, and a lone row whose number differs.
    std::optional<Row> same, likely, only;
    int count = 0;
    // Rows that are passed over count too, so a count of 1 means that the file has just one row.
    for (songsOfFile_.bind(place.folder, place.url, static_cast<int>(song.locationType()));
         songsOfFile_.step(); ++count) {
        const Statement &row = songsOfFile_;
        const bool isUnchanged = row.int64(1) == modificationTime(song).value_or(row.int64(1));
        const Row found{row.integer(0), isUnchanged};
        const bool hasItsTrack = row.integer(2) == song.track();
        // Without this, the second of two such tracks would overwrite the row just written for the
        // first. With the same track number the row is still open, so a song can be written twice.
        if (!hasItsTrack && written_.contains(found.id))
            continue; // two tracks of a sheet may begin together
        // When both sounds are known they decide: a row with another sound is no candidate, even
        // with the same track number. A corrected track still fits: stored at 100 for 200 seconds
        // and now at 110 for 190, it shares 190, and twice that is more than 200. Of several that
        // fit, the first stays unless a later one has the track number.
        if (sound != 0 && !row.isNull(5)) {
            if (row.int64(5) == sound && (!same || hasItsTrack) &&
                Stretch{row.int64(6), row.int64(4)}.isSameAs({beginOf(song), song.duration()}))
                same = found;
        } else if (sound == 0 ||
                   areEquallyLong(song.duration(), row.int64(4))) { // nobody has listened to it yet
            if (hasItsTrack && !likely)
                likely = found;
            else if (row.integer(3) == 0 && song.beginPos() == 0)
                only = found; // its track number was edited
        }
    }
    // With more than one row nobody could tell which number was edited, so the song gets a new
    // row.
    return same ? same : likely ? likely : count == 1 ? only : std::nullopt;
}

// Two files of the user never share a row, though both may carry the same online song.
bool SongWriter::isOfAnotherFile(const Statement &row, const Place &place) const {
    const auto type = static_cast<LocationType>(row.integer(1));
    // Songs without a file of the user can't be in the way, and a row at this very place is the
    // song's own.
    if ((type != LocationType::HomeRelative && type != LocationType::AbsolutePath) ||
        (row.integer(3) == place.folder && row.text(4) == place.url))
        return false;
    const auto folder = database_.text("SELECT folder FROM folder WHERE id = ?", row.integer(3));
    const QString root = type == LocationType::HomeRelative ? Home::path() : QString();
    // If the folder is unknown or the file is gone from there, the row is free: a download that
    // was moved keeps its id.
    return folder && database_.disk.exists(root + *folder + u'/' + row.text(4));
}

// A download whose file doesn't say by whom it is keeps the names that it came with. Null for other songs.
MediaItemPtr SongWriter::withNamesOfService(int row, const MediaItem &song) const {
    const auto *file = dynamic_cast<const ConcreteMediaItem *>(&song);
    if (!file || !song.isLocalFile() || !song.artist().isEmpty())
        return nullptr;
    const auto before = songsWhere(database_, "id = ?", row).value(0);
    if (!before || before->onlineSongId() <= 0 || before->artist().isEmpty())
        return nullptr;
    // The caller's record stays untouched. What was read from the file, such as its length and
    // sound, goes along in the copy.
    const auto named = std::make_shared<ConcreteMediaItem>(*file);
    named->setItemWithId(0, song.locationType(), before->title(), before->artist(), before->album());
    return named;
}

int SongWriter::add(const MediaItem &song) {
    const auto list = [](const QList<OnlineMusicUrlInfoModel> &urls) {
        return unlessEmpty(OnlineMusicUrlInfoModel::JSONStringWithUrlInfos(urls));
    };
    // Makes only the frame of a row, which update() fills. Rating, real bitrate and the lists of
    // addresses are written nowhere else here, so a row that is found again keeps its own. The
    // time is replaced if the record knows when the file was added.
    insert_
        .bind(static_cast<int>(song.locationType()), isUsersFile(song) ? databaseTime(RunLoop::date()) : 0,
              song.rating(), song.realBitrate(), list(song.downloadingURLLists()), list(song.MVURLLists()),
              list(song.auditionURLLists()))
        .run();
    return static_cast<int>(database_.lastInsertedId());
}

void SongWriter::update(int row, const MediaItem &song, const Place &place) {
    // The artist comes first, because a new album is looked up with the artist's id.
    const int artist = remembered(
        artists_, song.artist(), [&] { return database_.artistId(song.artist()); });
    const int album =
        remembered(albums_, song.album(), [&] { return database_.albumId(song.album(), artist); });

    // What stays empty is bound as null, and update_ then keeps the stored value. Records of other
    // kinds than ConcreteMediaItem know none of these.
    std::optional<int> genre, year, channels, sampleRate;
    std::optional<QString> comment, mimeType;
    std::optional<qint64> added;
    if (const auto *file = dynamic_cast<const ConcreteMediaItem *>(&song)) {
        genre = remembered(genres_, file->genre(), [&] { return database_.genreId(file->genre()); });
        year = file->year();
        channels = file->channels();
        sampleRate = file->sample_rate();
        comment = unlessEmpty(file->comment());
        mimeType = file->mimeType();
        added = knownTime(file->timeAdded());
    }
    // A download that is read again stays its online song, though its name alone would not prove that.
    const bool keepsId =
        song.isLocalFile() && song.onlineSongId() == 0 && onlineSongIdBeginOfFileName(place.url) > 0;
    // With keepsId the online id is bound as null too, so the stored one remains. The id of the
    // row goes last, for the WHERE.
    update_
        .bind(static_cast<int>(song.locationType()), place.folder, place.url,
              place.folder ? std::optional(fileNameSortKey(place.url)) : std::nullopt,
              keepsId ? std::nullopt : song.persistentID(), song.title(),
              transformToPinchedPinyin(song.title()), artist, album, song.duration(), song.beginPos(),
              song.track(), song.bitrate(), song.size(), static_cast<int>(song.embededPicExist()),
              song.identifier(), genre, year, channels, sampleRate, comment, mimeType, added,
              modificationTime(song), row)
        .run();
    // REPLACE writes the whole row anew, so a sound that isn't known now also clears the one
    // stored before. It is stored as null, not 0, by which findAtPlace() sees that lengths must
    // decide.
    if (const auto *file = dynamic_cast<const ConcreteMediaItem *>(&song); file && isUsersFile(song))
        updateSound_
            .bind(row, file->soundMark() ? std::optional(file->soundMark()) : std::nullopt, beginOf(*file),
                  file->fileChanged(), file->fileNode(), file->soundLength())
            .run();
}

// Lyrics and pictures go along with its names. Whether a file had the same ones before.
bool SongWriter::keepChoices(int row, const MediaItem &song) const {
    const auto before = songsWhere(database_, "id = ?", row).value(0);
    if (before && database_.disk.areEnough())
        MediaItem::keepChoices(*before, song);
    // A streamed song that has now become a file gives false, even with the same identifier, so
    // the shelf is asked to look again.
    return before && isUsersFile(*before) && before->identifier() == song.identifier();
}

} // namespace library
