/*
 * Moves the records of songs whose files are missing from the library's tables to the shelf's, and
 * back under the same id. take() and remove() empty the library by a condition, welcome() knows a
 * new file by its sound, and giveBack() takes songs whose files lie in their old places. Songs on
 * the shelf are queued in shelved_lately, from which findStandIns() seeks others to stand for
 * them. Loans are hidden before rows are moved and shown afterwards, so that lent lists and plays
 * aren't stored as a song's own.
 */
#include "library/database/Shelf.h"

#include "foundation/text/Text.h"
#include "library/records/MediaItem.h"
#include "platform/core/Home.h"

#include <QFileInfo>

namespace library {

namespace {

const QString Documents = QStringLiteral("/Documents");

// The shelf's tables have the same columns, but maybe in another order.
QByteArray copying(const Database &database, const QByteArray &from, const QByteArray &to,
                   const QByteArray &insert = "INSERT") {
    // The shelf's name is the library's with a prefix, so the shorter of the two is the library's.
    // Its columns are named on both sides of the copy, which makes their order irrelevant. The
    // text ends with the source table, for the caller to add an alias or a WHERE.
    const QByteArray &table = from.size() < to.size() ? from : to; // the library's own
    const QByteArray columns =
        database.text("SELECT group_concat(name) FROM pragma_table_info(?)", QString::fromLatin1(table))
            .value_or(QString())
            .toLatin1();
    return insert + " INTO " + to + '(' + columns + ") SELECT " + columns + " FROM " + from;
}

// The others with the sound ?2 that begin between ?3 and ?4, for the song ?1. Silence has many.
QByteArray soundingLike(const char *table) {
    return QByteArray("songs.id IN (SELECT other.id FROM song_sound AS other JOIN ") + table +
           " AS present ON present.id = other.id WHERE sound = ?2 AND begin BETWEEN ?3 AND ?4"
           " AND other.id <> ?1 LIMIT 50) ORDER BY songs.id";
}

Statement &bindSound(Statement &songs, const SongTrace &song) {
    // The window is half the duration, and 1 more, to either side of the beginning. A stretch that
    // begins at 100 and lasts 60 finds those that begin between 69 and 131. This is a first
    // choice; callers still ask soundsLike() where it matters.
    const auto [begin, duration] = song.stretch;
    return songs.bind(song.id, song.sound, begin - duration / 2 - 1, begin + duration / 2 + 1);
}

// Those that are the online song ?1, and don't only stand for it.
const QByteArray OnlineSongInLibrary =
    "SELECT id FROM songinfo LEFT JOIN stand_in AS own USING(id)"
    " WHERE songinfo.persistent_id = ?1 AND type <> 0 AND ifnull(own.persistent_id, ?1) = ?1";

// Songs deleted in the music folder that follows. Others may have taken their places, and look like them from
// outside: those files are read. One whose sound isn't known could never be told again.
const QByteArray DeletedIn = "(SELECT id FROM deleted_song JOIN song_sound USING(id)"
                             " WHERE sound IS NOT NULL AND root = ";

// The folder to which Documents leads.
QString rootOf(const Database &database) {
    // Without a target, the folder is its own root, and deletions are compared with the name
    // "/Documents".
    const QString target = shelf::target(database);
    return target.isEmpty() ? Documents : target;
}

const QByteArray HasTitle =
    shelf::beginningOf("songs.title") + " = " + shelf::beginningOf("?1") + " COLLATE NOCASE";
// Puts songs into the queue of findStandIns(). The caller completes the condition on id. As the
// rows come from shelved_file, an id that isn't on the shelf is passed over, and one that already
// waits stays as it is.
const QByteArray FindStandInFor = QByteArray("INSERT OR IGNORE INTO shelved_lately SELECT id, ") +
                                  ListDbOperator::NewestSong + " FROM shelved_file WHERE id ";

std::optional<SongTrace> traceOf(Statement &songs, int song) {
    // Empty when the song isn't where the statement looks, so this also serves to ask whether it
    // is in the library or on the shelf. The statement is shared, and reset once the trace has
    // been made, lest it stay open on its row.
    const auto trace = songs.bind(song).step() ? std::optional<SongTrace>(songs) : std::nullopt;
    songs.reset();
    return trace;
}

bool isAny(Statement &songs, const std::function<bool(const SongTrace &)> &isMeant) {
    bool isThere = false;
    // Stops at the first hit, which leaves the statement in the middle of its rows; hence the
    // reset. The test runs while the statement is open and so mustn't use the same one.
    while (!isThere && songs.step())
        isThere = isMeant(SongTrace(songs));
    songs.reset();
    return isThere;
}

} // namespace

// The statements are prepared once and shared by the methods, which must leave them reset.
// copying() reads the column names here, so the schema has to be complete before a Shelf is made;
// a column added later would be missing from the copies. Where several steps form a list, their
// order counts: put_ and putBack_ copy rows before they delete the source.
Shelf::Shelf(ListDbOperator &database)
    : database_(database),
      loans_(database),
      editions_(database),
      put_(statements(database,
                      {// What comes after this one has come since.
                       QByteArray("UPDATE songinfo SET newestsong = ") + ListDbOperator::NewestSong +
                           " WHERE id = ? AND (songvalid > 0 OR newestsong IS NULL)",
                       "INSERT OR REPLACE INTO shelved_file(id, directory, schema)"
                       " SELECT id, directory, (SELECT user_version FROM pragma_user_version) FROM (" +
                           SongTrace::inLibrary("songs.id = ?") + ')',
                       copying(database, "songinfo", "shelved_songinfo") + " WHERE id = ?",
                       copying(database, "songinlist", "shelved_songinlist") + " WHERE songid = ?",
                       copying(database, "songpic", "shelved_songpic") + " WHERE id = ?",
                       FindStandInFor + "= ?",
                       // It was here until now, whatever had been deleted before.
                       "DELETE FROM deleted_song WHERE id = ?"
                       " AND (node IS NULL OR root = " +
                           shelf::MusicFolder + ')',
                       "DELETE FROM songinfo WHERE id = ?"})),
      markDeleted_(database, WithKin + "INSERT OR IGNORE INTO deleted_song(id, root, node) SELECT id, " +
                                 shelf::MusicFolder +
                                 ", iif(distance = 0, ifnull(node, 0), NULL)"
                                 " FROM kin LEFT JOIN song_sound USING(id)"),
      rename_(statements(
          database,
          {"DELETE FROM song_sound WHERE id = ? AND id <> ?", "UPDATE songinfo SET id = ? WHERE id = ?",
           "UPDATE songinlist SET songid = ? WHERE songid = ?", "UPDATE songpic SET id = ? WHERE id = ?",
           "UPDATE song_sound SET id = ? WHERE id = ?",
           "DELETE FROM heir WHERE id = ? AND ? IN (SELECT song FROM heir)", // nobody stands for himself
           "UPDATE heir SET song = ? WHERE song = ?",
           "DELETE FROM song_eq WHERE song_id = ?"
           " AND EXISTS (SELECT 1 FROM song_eq WHERE song_id = ?)",
           "UPDATE song_eq SET song_id = ? WHERE song_id = ?"})),
      putBack_(statements(
          database, {copying(database, "shelved_songinlist", "songinlist", "INSERT OR REPLACE") +
                         " WHERE songid = ? AND listid IN (SELECT id FROM listname)",
                     copying(database, "shelved_songpic", "songpic", "INSERT OR IGNORE") + " WHERE id = ?",
                     "DELETE FROM shelved_songinlist WHERE songid = ?",
                     "DELETE FROM shelved_songpic WHERE id = ?", "DELETE FROM shelved_songinfo WHERE id = ?",
                     "DELETE FROM shelved_file WHERE id = ?", "DELETE FROM shelved_lately WHERE id = ?"})),
      addWhatTheFormerHad_(
          database, "UPDATE songinfo SET playcount = songinfo.playcount + former.playcount,"
                    " time_lastplay = max(songinfo.time_lastplay, former.time_lastplay),"
                    " time_added = ifnull(min(nullif(songinfo.time_added, 0), nullif(former.time_added, 0)),"
                    " max(songinfo.time_added, former.time_added)),"
                    " persistent_id = ifnull(nullif(songinfo.persistent_id, 0), former.persistent_id),"
                    " rating = max(songinfo.rating, former.rating), vip = max(songinfo.vip, former.vip),"
                    " realBitrate = max(songinfo.realBitrate, former.realBitrate),"
                    " downloadURLList = ifnull(songinfo.downloadURLList, former.downloadURLList),"
                    " MVURLList = ifnull(songinfo.MVURLList, former.MVURLList),"
                    " auditionURLList = ifnull(songinfo.auditionURLList, former.auditionURLList)"
                    " FROM shelved_songinfo AS former WHERE former.id = ?1 AND songinfo.id = ?1"),
      anyOnShelf_(database, "SELECT 1 FROM shelved_file"),
      lookAgain_(
          database,
          FindStandInFor +
              "IN (SELECT missing.id FROM songinfo AS present JOIN shelved_songinfo AS missing ON " +
              shelf::beginningOf("missing.title") + " = " + shelf::beginningOf("present.title") +
              " COLLATE NOCASE AND missing.duration BETWEEN present.duration - 2 AND present.duration + 2"
              " WHERE present.id = ?1"
              " UNION SELECT missing.id FROM (SELECT folderid, rtrim(url, replace(url, '.', '')) AS name"
              " FROM songinfo WHERE id = ?1) AS present JOIN shelved_songinfo AS missing"
              " ON url BETWEEN name AND name || '~' AND missing.folderid = present.folderid"
              " UNION SELECT * FROM (SELECT id FROM song_sound"
              " WHERE sound = (SELECT sound FROM song_sound WHERE id = ?1) LIMIT 100)"
              " UNION SELECT id FROM " +
              familyOf("?1") + ')'),
      deletion_(database, "SELECT 1 + max(root = " + shelf::MusicFolder +
                              ") FROM deleted_song JOIN shelved_file USING(id) WHERE id = ? AND (root = " +
                              shelf::MusicFolder +
                              " OR node IS NULL"
                              " OR substr(directory || '/', 1, length(root) + 1) = root || '/')"),
      names_(database, "SELECT title, artist, (SELECT album FROM album WHERE album.id = album_id), duration"
                       " FROM (SELECT 0 AS place, title, artist_id, album_id, duration"
                       " FROM shelved_songinfo WHERE id = ?"
                       " UNION ALL SELECT 1, title, artist_id, album_id, duration FROM songinfo WHERE id = ?)"
                       " JOIN artist ON artist.id = artist_id ORDER BY place"),
      place_(database, "SELECT iif(type = 1, ?1, '') || folder || '/' || url FROM songinfo"
                       " JOIN folder ON folder.id = folderid"
                       " WHERE songinfo.id = ?2 AND type <> 2 AND songvalid > 0"),
      inLibrary_(database, SongTrace::inLibrary("songs.id = ?")),
      onShelf_(database, SongTrace::onShelf("songs.id = ?")),
      othersSound_(database, "SELECT 1 FROM song_sound AS own JOIN song_sound AS other USING(sound)"
                             " WHERE own.id = ? AND other.id <> own.id"),
      soundOfFile_(database, SongTrace::inLibrary("sound = ? AND url = ?")),
      soundsInLibrary_(database, SongTrace::inLibrary(soundingLike("songinfo"))),
      soundsOnShelf_(database, SongTrace::onShelf(soundingLike("shelved_file"))),
      likeInLibrary_(
          database,
          SongTrace::inLibrary("type IN (1, 3) AND songvalid = 1 AND songs.id IN"
                               " (SELECT * FROM (SELECT id FROM songinfo AS songs WHERE " +
                               HasTitle +
                               " AND duration BETWEEN ?2 - 2 AND ?2 + 2 LIMIT 100)"
                               " UNION SELECT * FROM (SELECT id FROM song_sound WHERE sound = ?3 LIMIT 100)"
                               " UNION SELECT id FROM songinfo WHERE url BETWEEN ?4 AND ?4 || '~'"
                               " AND folderid = (SELECT folderid FROM shelved_songinfo WHERE id = ?5)"
                               // An older version has never listened to it.
                               " UNION SELECT id FROM songinfo WHERE ?3 = 0 AND size = ?6"
                               " UNION SELECT id FROM " +
                               familyOf("?5") + ") ORDER BY songs.id")),
      namesakes_(database, SongTrace::inLibrary(HasTitle) + " UNION ALL " + SongTrace::onShelf(HasTitle)) {}

// Finds the songs that wouldn't simply go on if the music folder were the given one: their file
// isn't there with the same size and time, or they have been deleted in that folder. The ids come
// in ascending order, on which take() relies.
std::vector<int> Shelf::songsNotIn(const QString &folder, const Database &database, DiskAnswers &disk) {
    Statement songs(database, "SELECT songinfo.id, folder, url, size, time_modified, songinfo.id IN " +
                                  DeletedIn +
                                  "?) FROM songinfo JOIN folder ON folderid = folder.id WHERE type = 1"
                                  " AND appid = 1 AND (folder = '/Documents' OR folder LIKE '/Documents/%')"
                                  " ORDER BY songinfo.id");
    std::vector<int> others;
    for (songs.bind(folder.isEmpty() ? Documents : folder); songs.step();) {
        const QString path = Home::path() + songs.text(1) + u'/' + songs.text(2);
        if (songs.integer(5) != 0 || !disk.isStill(path, songs.int64(3), songs.int64(4)))
            others.push_back(songs.integer(0));
    }
    return others;
}

void Shelf::take(std::span<const int> songs) {
    // The list mustn't be empty and has to ascend, since its ends limit the range. With 4 and 9, a
    // song 7 in that range goes along if it is of type 1 and its songvalid is 0 or less.
    for (const int song : songs)
        database_.markSongs("id = ?", {song});
    take("songvalid <= 0 AND type = 1 AND id BETWEEN ? AND ?", {songs.front(), songs.back()});
}

void Shelf::changeTarget(const QString &folder) {
    // The table holds one row at most: the old one goes first, and an empty name leaves none.
    database_.execute("DELETE FROM documents_target");
    if (!folder.isEmpty())
        database_.run("INSERT INTO documents_target VALUES(?)", folder);
}

QList<int> Shelf::songsWhere(const QByteArray &condition, const QVariantList &values) const {
    // The ids are gathered before they are returned, so callers may move or delete rows of
    // songinfo while they go through them. Streamed songs, type 2, are left out. The condition is
    // joined by AND, so one with OR at its top needs parentheses.
    QList<int> songs;
    Statement rows(database_, "SELECT id FROM songinfo WHERE type <> 2 AND " + condition);
    for (rows.bindList(values); rows.step();)
        songs.append(rows.integer(0));
    return songs;
}

bool Shelf::take(const QByteArray &condition, const QVariantList &values) {
    const QList<int> onlineSongs = recall(condition, values);
    // A copy on the disk is better than none.
    QList<int> copied = songsWhere("persistent_id > 0 AND " + condition, values);
    // A song without a trace can't be compared, so it is treated as one without a copy. Those with
    // a copy have to go before streaming starts, else they would be streamed although a file with
    // the same sound is there.
    copied.removeIf([this](int song) {
        const auto missing = traceOf(inLibrary_, song);
        return !missing || !hasCopy(*missing);
    });
    for (const int song : std::as_const(copied))
        put(song);
    const bool areStreamed = database_.streamSongsInLists(condition, values);
    // Asked anew after streaming: what is streamed by now no longer matches, and the rest goes on
    // the shelf.
    const auto others = songsWhere(condition, values);
    for (const int song : others)
        put(song);
    streamUnlessCopied(onlineSongs);
    loans_.show();
    return areStreamed || !copied.isEmpty() || !others.isEmpty();
}

void Shelf::remove(const QByteArray &condition, const QVariantList &values) {
    // Songs of types other than 1 and 3 are removed outright. The others go the way of take(), but
    // without a search for copies, and end in discard(), which records the deletion so that the
    // song isn't given back by its place later.
    database_.removeSongs("type NOT IN (1, 3) AND " + condition, values); // copies in the cache
    const QList<int> onlineSongs = recall(condition, values);
    database_.streamSongsInLists(condition, values);
    for (const int song : songsWhere(condition, values))
        discard(song);
    streamUnlessCopied(onlineSongs);
    loans_.show();
}

void Shelf::removeIfUnlisted(int song) {
    // Concerns a streamed song that is in no list. With a known sound it goes on the shelf as
    // deleted and can be recognized again; without one, nothing could tell it later, and its row
    // is just deleted.
    if (!isUnlisted(database_, song))
        return;
    if (database_.exists("SELECT 1 FROM song_sound WHERE id = ?", song))
        discard(song);
    else
        database_.run("DELETE FROM songinfo WHERE id = ?", song);
    loans_.show();
}

bool Shelf::isUnlisted(const Database &database, int song) {
    return database.exists("SELECT 1 FROM songinfo WHERE id = ? AND type = 2"
                           " AND id NOT IN (SELECT songid FROM songinlist)",
                           song);
}

QList<int> Shelf::recall(const QByteArray &condition, const QVariantList &values) {
    QList<int> onlineSongs;
    for (const int standIn : songsWhere("id IN (SELECT id FROM stand_in) AND " + condition, values)) {
        for (const int song : loans_.onlineSongsOf(standIn)) {
            loans_.end(song);
            onlineSongs.append(song);
        }
        loans_.hide(standIn);
    }
    return onlineSongs;
}

void Shelf::streamUnlessCopied(const QList<int> &onlineSongs) {
    for (const int song : onlineSongs) {
        const auto missing = traceOf(onShelf_, song);
        const bool isInList = database_.exists("SELECT 1 FROM shelved_songinlist WHERE songid = ?"
                                               " AND listid IN (SELECT id FROM listname)",
                                               song);
        if (isInList && missing && !hasCopy(*missing))
            stream(song);
        else
            database_.run(FindStandInFor + "= ?", song);
    }
}

void Shelf::stream(int onlineSong) {
    // The row in songinfo has to be there first, since putBack() adds just lists and picture and
    // then clears the shelf. Streaming comes last, when the song is in its lists again.
    database_.run(copying(database_, "shelved_songinfo", "songinfo") + " WHERE id = ?", onlineSong);
    putBack(onlineSong);
    database_.streamSongsInLists("id = ?", {onlineSong});
}

void Shelf::addToList(int song, int list, qint64 time) {
    const int standIn = loans_.standInFor(song);
    loans_.hide(song);
    // The new row takes a detour through songinlist to get its id from there, then moves to the
    // shelf with that id. Rows on the shelf and in the library thus share one numbering, by which
    // Loans tells lent rows from a song's own. If the shelf already has the song in that list,
    // nothing is inserted.
    database_.run("INSERT INTO songinlist(songid, listid, insertedTime) SELECT ?1, ?2, ?3 WHERE NOT EXISTS"
                  " (SELECT 1 FROM shelved_songinlist WHERE songid = ?1 AND listid = ?2)",
                  song, list, time);
    database_.run(copying(database_, "songinlist", "shelved_songinlist") + " WHERE songid = ?", song);
    database_.run("DELETE FROM songinlist WHERE songid = ?", song);
    const auto missing = traceOf(onShelf_, song);
    const auto copy = traceOf(inLibrary_, standIn);
    // An online song can be played without its file. If nobody stands for it, or one that sounds
    // different does, the user would get something else than he has chosen, so it comes back as a
    // stream.
    if (missing && missing->onlineId > 0 && (!copy || !copy->soundsLike(*missing))) {
        loans_.end(song);
        stream(song);
    }
    loans_.show();
}

void Shelf::removeFromList(int song, int list) {
    // With the loan hidden, the row is deleted from the shelf as well as from the library, so
    // show() has nothing left to lend for this list.
    loans_.hide(song);
    for (const char *table : {"songinlist", "shelved_songinlist"})
        database_.run(QByteArray("DELETE FROM ") + table + " WHERE songid = ? AND listid = ?", song, list);
    // Loans are shown before the song is checked for lists, because a list that it has on loan
    // counts as well.
    loans_.show();
    removeIfUnlisted(song);
}

void Shelf::removeOnlineSong(qint64 onlineId, int list) {
    QList<int> songs;
    Statement rows(database_, OnlineSongInLibrary + " UNION ALL SELECT id FROM shelved_songinfo"
                                                    " WHERE persistent_id = ?1 AND type <> 0");
    for (rows.bind(onlineId); rows.step();)
        songs.append(rows.integer(0));
    // The ids were gathered first, as removeFromList() changes the tables that the query reads. A
    // song of the library and several on the shelf may share the online id.
    for (const int song : std::as_const(songs))
        removeFromList(song, list);
}

int Shelf::waiting(const Database &database, const MediaItem &song) {
    // For an online song, the most played one on the shelf with its id is chosen, if no song of
    // the library is that song already. Tracks of a cue sheet, whose begin is 0 or more, are left
    // out. Songs that aren't online are looked up by their own id; 0 means that nobody waits.
    static const QByteArray nobodyElse =
        "SELECT id FROM shelved_songinfo AS missing JOIN shelved_file USING(id)"
        " LEFT JOIN song_sound USING(id) WHERE missing.persistent_id = ?1 AND missing.type <> 0"
        " AND ifnull(begin, -1) < 0 AND NOT EXISTS (" +
        OnlineSongInLibrary + ") ORDER BY playcount DESC";
    std::optional<qint64> id;
    if (!song.isMusicFromNetwork())
        id = database.integer("SELECT id FROM shelved_file WHERE id = ?", song.songId());
    else if (song.onlineSongId() > 0)
        id = database.integer(nobodyElse, song.onlineSongId());
    return static_cast<int>(id.value_or(0));
}

std::vector<Shelf::SecondRow> Shelf::secondRows(const Database &database) {
    std::vector<SecondRow> rows;
    const QByteArray sameName = "type = 1 AND url = ?1 AND track = ?2";
    // Pairs songs of type 3 with those of type 1 that have the same file name and track, be they
    // in the library or on the shelf. The folder decides: it must be equal as it stands or once
    // links are resolved. The first match ends the search, and a song without one is left out.
    Statement songs(database, "SELECT songinfo.id, folder, url, track FROM folder"
                              " JOIN songinfo ON folderid = folder.id WHERE appid = 0 AND type = 3");
    Statement owns(database, SongTrace::inLibrary(sameName) + " UNION ALL " + SongTrace::onShelf(sameName) +
                                 " ORDER BY 1 DESC"); // the latest
    while (songs.step())
        for (owns.bind(songs.text(2), songs.int64(3)); owns.step();)
            if (const SongTrace own(owns); // whose folder may have been named by a link
                own.folder == songs.text(1) || QFileInfo(own.folder).canonicalFilePath() == songs.text(1)) {
                rows.push_back({songs.integer(0), own.id});
                owns.reset();
                break;
            }
    return rows;
}

void Shelf::join(std::span<const SecondRow> rows) {
    // The lists are read to the end before the first is written, because both happen in
    // songinlist. For an own song on the shelf, addToList() does the work, as that may also bring
    // it back as a stream.
    for (const auto &[second, own] : rows) {
        std::vector<std::pair<int, qint64>> lists;
        Statement listed(database_, "SELECT listid, insertedTime FROM songinlist WHERE songid = ?");
        for (listed.bind(second); listed.step();)
            lists.emplace_back(listed.integer(0), listed.int64(1));
        for (const auto &[list, time] : lists)
            if (traceOf(onShelf_, own))
                addToList(own, list, time);
            else
                database_.run(
                    "INSERT OR IGNORE INTO songinlist(songid, listid, insertedTime) VALUES(?, ?, ?)", own,
                    list, time);
        loans_.hide(own);
        // Asked once more, since addToList() may have moved the song from the shelf to the
        // library. Loans were hidden before this, so the plays are added to its own: 5 and 2 give
        // 7, whatever it had borrowed.
        const QByteArray where = traceOf(onShelf_, own) ? "shelved_" : "";
        const QByteArray records = where + "songinfo", pictures = where + "songpic";
        database_.run("UPDATE " + records +
                          " SET playcount = playcount + plays, time_lastplay = max(time_lastplay, played)"
                          " FROM (SELECT playcount AS plays, time_lastplay AS played FROM songinfo"
                          " WHERE id = ?1) WHERE id = ?2",
                      second, own);
        database_.run("INSERT INTO " + pictures +
                          "(id, display, displayembed, artist, picid)"
                          " SELECT ?2, display, displayembed, artist, picid FROM songpic"
                          " WHERE id = ?1 AND ?2 NOT IN (SELECT id FROM " +
                          pictures + ')',
                      second, own);
        // Here ?1 is the own song and ?2 the second, the other way round than in the two
        // statements before. As with the picture, what the own song has already is kept.
        database_.run("UPDATE song_eq SET song_id = ?1 WHERE song_id = ?2"
                      " AND ?1 NOT IN (SELECT song_id FROM song_eq)",
                      own, second);
        // Last of the changes, as plays and picture are read from this row.
        database_.run("DELETE FROM songinfo WHERE id = ?", second);
        database_.news.haveNewIds.append({second, own});
    }
    loans_.show();
}

void Shelf::put(int song) {
    // Must come first: the steps copy the row as it is, and lent plays and lists would be kept on
    // the shelf as the song's own. Deleting from songinfo is the last step, because the ones
    // before it read the song there.
    loans_.hide(song);
    for (Statement &step : put_)
        step.bind(song).run();
}

void Shelf::discard(int song) {
    // The mark has to follow put(), whose steps delete such marks for the present music folder. It
    // is also set for those whom the song stood for, but with a node of NULL, so that they don't
    // turn up again in its stead.
    loans_.forget(song);
    put(song);
    markDeleted_.bind(song).run();
}

void Shelf::putBack(int song) {
    // The song's row must already be in songinfo under this id. Rows for lists that no longer
    // exist are dropped with the shelf's, and a picture that the library has is kept. show() works
    // for all that was hidden up to now, also by the caller.
    loans_.hide(song);
    for (Statement &step : putBack_)
        step.bind(song).run();
    loans_.show();
    lookAgain(song);
}

// A new song, or one that is back, may stand for what has found none so far.
void Shelf::lookAgain(int song) {
    // Queues missing songs with a like title and length, the same file name in the same folder,
    // the same sound, or of the same family. The name is cut at its last dot: for "Song.mp3",
    // rtrim() takes off characters that occur in "Songmp3" and stops at the dot, which leaves
    // "Song." and so finds "Song.flac", too.
    if (anyOnShelf_.bind().first())
        lookAgain_.bind(song).run();
}

int Shelf::welcome(int song) {
    // Answers the id that the song has from now on. If a file is added as 90 and sounds like the
    // missing 12, it becomes 12 with the lists and plays of that one, and 90 is gone.
    const int former = formerOf(song);
    if (former == 0) {
        lookAgain(song);
        return song;
    }
    // The former may still be in the library when its loss hasn't been noticed. It is put on the
    // shelf then, because goOn() expects it there.
    if (traceOf(inLibrary_, former))
        put(former);
    else
        loans_.end(former);
    goOn(former, song);
    return former;
}

void Shelf::goOn(int former, int present) {
    // Before the renaming, as the names of the present song are read by its old id. Its rows then
    // get the former's id, and where both have an effect, the present one's stays.
    keepChoices(former, present);
    loans_.hide(present);
    for (Statement &step : rename_)
        step.bind(former, present).run();
    // Has to precede putBack(), which deletes the shelved record. Plays are added, 4 and 3 giving
    // 7; of two times of adding, the earlier counts, but 0 and 500 give 500, since 0 tells
    // nothing.
    addWhatTheFormerHad_.bind(former).run();
    putBack(former);
}

// Of several songs that sound the same, the one whose file it is most likely.
int Shelf::formerOf(int present) {
    // A quick look whether another song has this sound at all spares the rest for most new files.
    const auto file = othersSound_.bind(present).first() ? traceOf(inLibrary_, present) : std::nullopt;
    if (!file)
        return 0;
    // Candidates come from the shelf, and from the library where a song has lost its file. Songs
    // that still have theirs are copies; the nearest of them is kept as a measure.
    QList<SongTrace> missing; // those that went last stand last
    int nearestCopy = -1;
    for (bindSound(soundsOnShelf_, *file); soundsOnShelf_.step();)
        missing.append(SongTrace(soundsOnShelf_));
    for (bindSound(soundsInLibrary_, *file); soundsInLibrary_.step();)
        if (const SongTrace song(soundsInLibrary_); hasLostItsFile(song.id))
            missing.append(song);
        else if (song.soundsLike(*file))
            nearestCopy = std::max(nearestCopy, 2 * song.nearnessTo(*file));

    int former = 0;
    int nearest = -1;
    for (const SongTrace &song : std::as_const(missing)) {
        // Nearness is doubled so that a deletion in the present folder, which costs 1, decides
        // between equals without outweighing a step of nearness. At 3, a deleted song gets 5 and
        // loses to 6; at 4, it gets 7 and wins.
        const Deletion deletion = deletionOf(song.id);
        // Where it was deleted, it is rather another one that has moved or was copied.
        const int nearness = 2 * song.nearnessTo(*file) - (deletion == Deletion::Here);
        if (!song.soundsLike(*file) || nearness < nearest ||
            (deletion == Deletion::Here && hasLeftItsFileBehind(song, *file)))
            continue;
        // It may as well be one more copy of the one that stands for the song.
        const auto standIn = traceOf(inLibrary_, loans_.standInFor(song.id));
        const bool isCopy = deletion == Deletion::None ? standIn && standIn->soundsLike(*file) &&
                                                             2 * standIn->nearnessTo(*file) >= nearness
                                                       : nearestCopy > nearness;
        if (isCopy)
            continue;
        // As a tie isn't passed over above, the later of two equally near songs wins.
        former = song.id;
        nearest = nearness;
    }
    return former;
}

// A deleted track of a cue sheet, whose file is still there with others: the present one is a copy.
bool Shelf::hasLeftItsFileBehind(const SongTrace &missing, const SongTrace &present) {
    // If the present song lies in that very file, it is the track itself, and the answer is no.
    // Otherwise one other track with the same sound, name and folder whose file is on the disk is
    // enough.
    const auto isInFile = [&](const SongTrace &song) {
        return song.folder == missing.folder && song.name == missing.name;
    };
    return !isInFile(present) && isAny(soundOfFile_.bind(missing.sound, missing.name),
                                       [&](const auto &song) { return isInFile(song) && hasFile(song.id); });
}

// Whether the user has deleted it himself: where it was last, or in the present music folder before that. Or
// it went with the one that stood for it, wherever that was.
Shelf::Deletion Shelf::deletionOf(int missing) {
    // The query adds 1 to whether the root is the present music folder: 2 for a deletion there, 1
    // for another that counts. Without a row, max() is NULL, which becomes 0. A song that isn't on
    // the shelf gets 0, too.
    return static_cast<Deletion>(deletion_.bind(missing).first().value_or(0));
}

// Lyrics and pictures are kept by the song's names, which may be others now.
void Shelf::keepChoices(int former, int present, bool isLent) {
    std::array<MediaItem, 2> songs;
    // The former's names are read from the shelf and the present one's from the library, in this
    // order. So the former has to be on the shelf when this is called.
    names_.bind(former, present);
    for (auto song = songs.begin(); song != songs.end() && names_.step(); ++song) {
        song->setItemWithId(0, LocationType::HomeRelative, names_.text(0), names_.text(1), names_.text(2));
        song->setDuration(names_.integer(3));
    }
    names_.reset();
    if (database_.disk.areEnough())
        MediaItem::keepChoices(songs[0], songs[1], isLent);
}

void Shelf::forgoDeletedTracks(const QString &path, const QList<int> &added) {
    // The whole music folder may have moved: its files are still the same.
    static const QByteArray deletions =
        " FROM deleted_song WHERE id = ?1 AND node IS NOT NULL AND (root = " + shelf::MusicFolder +
        " OR node = (SELECT nullif(node, 0) FROM song_sound WHERE id = ?1))";
    // The second column tells whether no row of the file is waiting to be checked. In that case, a
    // track that has just been added isn't one that moved, but one that had been taken out while
    // others stayed.
    static const QByteArray tracks =
        "WITH place AS (SELECT songinfo.* FROM folder JOIN songinfo ON folderid = folder.id"
        " WHERE folder = ?1 AND appid = 1 AND url = ?2 AND type = 1)"
        " SELECT id, NOT EXISTS (SELECT 1 FROM place WHERE songvalid <= 0)"
        " FROM place JOIN song_sound USING(id) WHERE songvalid > 0 AND begin >= 0";
    const StoredPath place(path);
    QList<int> deleted;
    bool isFileDeleted = true; // and taken out of the trash again
    Statement rows(database_, tracks);
    for (rows.bind(place.folder, place.name); rows.step();)
        if (const int track = rows.integer(0); (added.contains(track) && rows.integer(1) != 0) ||
                                               database_.exists("SELECT 1" + deletions, track))
            deleted.append(track);
        else
            isFileDeleted = false;
    // Of three tracks with one deleted, that one is discarded again. If all three count as
    // deleted, the file itself had been, and is back: the marks are dropped and the tracks stay.
    for (const int track : std::as_const(deleted))
        if (isFileDeleted)
            database_.run("DELETE" + deletions, track);
        else
            discard(track);
    loans_.show();
}

std::vector<Shelf::Place> Shelf::placesOfPresent(const Database &database, const StoredFiles &files) {
    // The slash at the end keeps a neighbour out whose name merely begins alike.
    const QString root = rootOf(database) + u'/';
    std::vector<Place> places;
    Statement songs(database, "SELECT id, directory, url, size, time_modified FROM shelved_file"
                              " JOIN shelved_songinfo USING(id) WHERE id NOT IN " +
                                  DeletedIn + shelf::MusicFolder + ')');
    while (songs.step()) {
        const QString place = songs.text(1) + u'/' + songs.text(2);
        if (!place.startsWith(root))
            continue;
        // The slash of the root is kept: with "/media/Music/", the place "/media/Music/Jazz/a.mp3"
        // becomes "/Documents/Jazz/a.mp3", the form in which the files are listed.
        const QString path = Documents + place.mid(root.size() - 1);
        const auto file = files.constFind(path);
        // Below zero, it is to be read once more; at zero, nobody knows how it was before.
        const qint64 modified = songs.int64(4);
        if (file != files.cend() && file->size == songs.int64(3) &&
            (modified == 0 || file->modified == modified || file->modified == -modified))
            places.push_back({songs.integer(0), StoredPath(path).folder});
    }
    return places;
}

void Shelf::giveBack(std::span<const Place> songs) {
    // Where a track of a cue sheet was deleted, the file may have others in this music folder: it is read
    // again, as if nobody knew it. And a newer schema may have fields that were never read of its file.
    Statement comeBack(database_,
                       "UPDATE shelved_songinfo SET folderid = ?, songvalid = 1, time_modified = CASE"
                       " WHEN EXISTS (SELECT 1 FROM song_sound AS own JOIN song_sound AS track"
                       " USING(sound) JOIN deleted_song ON deleted_song.id = track.id"
                       " WHERE own.id = file.id AND track.begin >= 0) THEN 0"
                       " WHEN schema IS (SELECT user_version FROM pragma_user_version)"
                       " THEN time_modified ELSE min(0, -time_modified) END"
                       " FROM shelved_file AS file"
                       " WHERE file.id = shelved_songinfo.id AND file.id = ?");
    // An online id of 0 becomes NULL here and equals nothing, so songs without one don't find each
    // other.
    Statement streamed(database_, "SELECT id FROM songinfo WHERE type = 2 AND persistent_id ="
                                  " (SELECT nullif(persistent_id, 0) FROM shelved_songinfo WHERE id = ?)");
    // Copies the song unless another row has its folder, file name and track. comeBack must run
    // before, because it sets the folder that is compared here. When nothing was inserted, the
    // song stays on the shelf.
    Statement insert(database_, copying(database_, "shelved_songinfo", "songinfo") +
                                    " AS former WHERE id = ? AND NOT EXISTS (SELECT 1 FROM songinfo"
                                    " WHERE folderid = former.folderid"
                                    " AND url = former.url AND track = former.track)");
    QHash<QString, int> rows;
    for (const auto &[song, folder] : songs) {
        // An older version may have added the online song again meanwhile.
        if (const int again = static_cast<int>(streamed.bind(song).first().value_or(0)); again != 0) {
            // The streamed row takes the song's id and what it had, so there is one row for both.
            // Whoever knows the streamed one by its id is told the other.
            loans_.end(song);
            goOn(song, again);
            database_.news.haveNewIds.append({again, song});
            continue;
        }
        if (!rows.contains(folder))
            rows.insert(folder, database_.getFolderIdWithValue(folder, ListDbOperator::OwnFolders));
        comeBack.bind(rows[folder], song).run();
        insert.bind(song).run();
        if (database_.changedRows() == 0)
            continue;
        loans_.end(song);
        putBack(song);
    }
}

void Shelf::findStandIns() {
    editions_.forget();
    // Those for whom a missing song stood come last: they stay with it if it has found another.
    std::vector<int> lately;
    // At most 500 are handled in one call; the rest stay in the queue for the next.
    Statement rows(database_, "SELECT id FROM shelved_lately ORDER BY id IN"
                              " (SELECT loan.id FROM loan JOIN shelved_file ON song = shelved_file.id)"
                              " LIMIT 500");
    while (rows.step())
        lately.push_back(rows.integer(0));
    for (const int id : lately) {
        database_.run("DELETE FROM shelved_lately WHERE id = ?", id);
        const auto missing = traceOf(onShelf_, id);
        if (!missing || deletionOf(id) != Deletion::None)
            continue;
        loans_.doubt(id);
        int standIn = loans_.standInFor(id);
        // Who stands for it stays until another tells more.
        if (const auto [file, evidence] = fileFor(*missing);
            file != standIn && evidence > loans_.evidenceFor(id))
            loans_.lend(id, standIn = file, evidence);
        if (standIn != 0) {
            keepChoices(id, standIn, true);
            database_.news.haveNewIds.append({id, standIn});
        } else { // those for whom it stood itself may have more luck
            database_.run(FindStandInFor + "IN (SELECT id FROM loan WHERE song = ?)", id);
        }
    }
    loans_.show();
}

std::pair<int, SongTrace::Evidence> Shelf::fileFor(const SongTrace &missing) {
    // Works in two stages. First the best file is chosen among those that are alike; then, if
    // names are all that speaks for it, other songs of that name are searched for one that could
    // be meant as well. If there is such a one, nobody stands for the song.
    QSet<int> family = loans_.family(missing.id);
    std::optional<SongTrace> best;
    std::tuple most(SongTrace::None, 0, 0); // then by its album, and by all else
    bool hasTwin = false;                   // beside it
    likeInLibrary_.bind(missing.title, missing.stretch.duration, missing.sound,
                        fileNameWithNoExtension(missing.name) + u'.', missing.id, missing.size);
    while (likeInLibrary_.step()) {
        const SongTrace file(likeInLibrary_);
        const auto evidence = std::max(missing.evidenceFor(file),
                                       family.contains(file.id) ? SongTrace::Names : SongTrace::None);
        if (evidence == SongTrace::None || evidence < std::get<0>(most))
            continue;
        // Compared from left to right: better evidence beats everything, then the album counts,
        // then nearness. With equal evidence, an album likeness of 2 and nearness 0 wins over 1
        // and 9.
        const std::tuple likeness(evidence,
                                  evidence == SongTrace::Names ? editions_.likeness(missing, file) : 0,
                                  missing.nearnessTo(file));
        // The disk is asked last, and just for files that could still win or tie.
        if (likeness < most || !hasFile(file.id))
            continue;
        // Two can't be equal before a first was found, since candidates without evidence were
        // skipped; so best is set when it is read. A better one starts again without a twin, and
        // of equals the first stays.
        hasTwin = likeness == most && (hasTwin || file.folder == best->folder);
        if (likeness > most) {
            best = file;
            most = likeness;
        }
    }
    const auto evidence = std::get<0>(most);
    // Stronger evidence and members of the family need no further test. This is also the way out
    // when nothing was found, with 0 and None.
    if (evidence != SongTrace::Names || family.contains(best->id))
        return {best ? best->id : 0, evidence};

    // Others may be called so, too, be they missing. The album tells them apart, but for discs that lie in
    // one folder, or did so: two of them may have such a song with that number.
    const bool isOnAlbum = std::get<1>(most) > 0;
    // Whoever belongs to the family of the chosen file is no rival either.
    family += loans_.family(best->id);
    const auto mayBeIt = [&](const SongTrace &other) {
        if (family.contains(other.id) || !missing.isCalledLike(other) || missing.soundsLike(other) ||
            best->soundsLike(other))
            return false;
        if (!isOnAlbum) // one like both is another file of the same song
            return !(missing.hasNumberOf(other) && other.isExactlyAsLongAs(missing) &&
                     other.isExactlyAsLongAs(*best));
        if (!missing.hasNumberOf(other))
            return false;
        // A rival is either a twin in the folder of the chosen file that has another length, or a
        // song that has lost its file, lay beside the missing one, and fits the chosen file at
        // least as well.
        return (hasTwin && other.folder == best->folder && !other.isExactlyAsLongAs(*best)) ||
               (other.folder == missing.folder && !other.isExactlyAsLongAs(missing) &&
                other.isAboutAsLongAs(*best) && !hasFile(other.id) &&
                std::tuple(evidence, editions_.likeness(other, *best), other.nearnessTo(*best)) >= most);
    };
    // Without a common album, the length must be exactly the same, or the song must be more than
    // merely counted.
    const bool isKnown = (isOnAlbum || missing.isExactlyAsLongAs(*best) || !missing.isOnlyCounted()) &&
                         !isAny(namesakes_.bind(missing.title), mayBeIt);
    return isKnown ? std::pair(best->id, evidence) : std::pair(0, SongTrace::None);
}

// Null when it is streamed, or another file may have taken its place.
QString Shelf::fileOf(int song) {
    const QString path = place_.bind(Home::path(), song).step() ? place_.text(0) : QString();
    place_.reset();
    return path;
}

bool Shelf::hasFile(int song) {
    // False for a streamed song or one that isn't valid. hasLostItsFile() answers true for these
    // and otherwise puts another question to the disk, so neither can be replaced by the opposite
    // of the other.
    const QString file = fileOf(song);
    return !file.isNull() && database_.disk.exists(file);
}

bool Shelf::hasLostItsFile(int song) {
    const QString file = fileOf(song);
    return file.isNull() || database_.disk.isGone(file);
}

bool Shelf::hasCopy(const SongTrace &song) {
    // The song itself is left out by its id, so this can be asked while it is still in the
    // library.
    return isAny(
        bindSound(soundsInLibrary_, song),
        [&](const SongTrace &copy) { return copy.soundsLike(song) && hasFile(copy.id); });
}

} // namespace library
