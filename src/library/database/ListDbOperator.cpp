/*
 * Carries out the writes to names, folders and songs that larger changes are put together from.
 * Opening sets up the connection, brings the schema up to date and only then begins to watch rows,
 * which sets the flag that takeSongsWritten() reads. Names go through one lookup that adds what is
 * missing. Changes to folders first mark rows as invalid, then let the shelf deal with the songs,
 * and delete folder rows last, because the steps before find the songs through them.
 */
#include "library/database/ListDbOperator.h"

#include "foundation/text/Dates.h"
#include "foundation/text/SortKey.h"
#include "library/database/Schema.h"
#include "library/database/Shelf.h"
#include "library/database/StoredPath.h"
#include "platform/core/RunLoop.h"

using library::Statement;
using library::StoredPath;

namespace {

// The row of a name in one of the tables of names. The sort key has an index and holds the name; a name whose
// key has been made by other rules is still found by itself.
struct NameTable {
    const char *byKey;
    const char *byName;
    // Takes the name, its key and then what else rowOf() was given, in this order.
    const char *add;
};

// Looks by key, then by name, and adds a row only when both fail, so names with the same key share
// the row that came first.
int rowOf(library::Database &database, const NameTable &table, const QString &name, auto... reference) {
    if (name.isEmpty())
        return 0;
    const auto key = transformToPinchedPinyin(name);
    // A query with min(id) has a row even when nothing matches; its null reads as 0, which
    // therefore counts as not found.
    if (const auto row = database.integer(table.byKey, key); row && *row)
        return static_cast<int>(*row);
    if (const auto row = database.integer(table.byName, name); row && *row)
        return static_cast<int>(*row);
    database.run(table.add, name, key, reference...);
    return static_cast<int>(database.lastInsertedId());
}

} // namespace

ListDbOperator::ListDbOperator(const QString &path, Access access)
    : Database(path, access), dbFilePath(path), isReadOnly(access == Access::ReadOnly) {
    // With the write-ahead log, readers don't wait for a long write, nor it for them, and no commit for the
    // disk: a step to a newer schema that a power cut undoes is done again. The file is never mapped: where
    // the disk has lost a page, that would end the program instead of being an error.
    if (!isReadOnly)
        execute("PRAGMA foreign_keys = OFF; PRAGMA recursive_triggers = ON;"
                "PRAGMA journal_mode = WAL; PRAGMA journal_size_limit = 1048576;"
                "PRAGMA synchronous = NORMAL; PRAGMA cache_size = -65536");
    library::upgradeSchema(*this);
    if (!isReadOnly)
        library::shelf::ensureTables(*this);
    releasePages();
    // Watching begins last, so that what the schema and the shelf's tables needed doesn't pass for
    // a change to songs. The function holds this, one more reason why the object can't be copied.
    watchRows(
        [this](std::string_view table) { hasWrittenSongs_ |= table != "songinlist" && table != "listname"; });
}

// The page cache may grow to 64 MiB, as a negative cache_size counts in KiB; this gives back what
// isn't in use.
void ListDbOperator::releasePages() {
    execute("PRAGMA shrink_memory");
}

void ListDbOperator::countPlay(int song) {
    // The update writes to songinfo and so sets the flag. Putting the old value back hides the
    // play, but not a change made before it.
    const bool before = hasWrittenSongs_;
    run("UPDATE songinfo SET time_lastplay = ?, playcount = playcount + 1 WHERE id = ?",
        databaseTime(RunLoop::date()), song);
    hasWrittenSongs_ = before;
}

int ListDbOperator::getAppIdentifierId(const APPIdentifierItem &identity) {
    const auto known = integer("SELECT id FROM appidentifier WHERE bundleid = ?", identity.bundleIdentifier);
    const auto paths = static_cast<qint64>(identity.persistentIdOfFilePaths);
    const auto dates = static_cast<qint64>(identity.persistentIdOfModificationDates);
    if (known) {
        run("UPDATE appidentifier SET appuuid = ?, persistentid = ?, persistentidDate = ? WHERE id = ?",
            identity.appUUID, paths, dates, *known);
        return static_cast<int>(*known);
    }
    run("INSERT INTO appidentifier(bundleid, appuuid, persistentid, persistentidDate) VALUES(?, ?, ?, ?)",
        identity.bundleIdentifier, identity.appUUID, paths, dates);
    return static_cast<int>(lastInsertedId());
}

int ListDbOperator::artistId(const QString &name) {
    return rowOf(*this,
                 {"SELECT id FROM artist WHERE spelling = ?", "SELECT min(id) FROM artist WHERE artist = ?",
                  "INSERT INTO artist(artist, spelling) VALUES(?, ?)"},
                 name);
}

// The artist is used only for a new row: an album that is found keeps the one it has.
int ListDbOperator::albumId(const QString &name, int artistId) {
    return rowOf(*this,
                 {"SELECT min(id) FROM album WHERE spelling = ?", "SELECT min(id) FROM album WHERE album = ?",
                  "INSERT INTO album(album, spelling, artist_id) VALUES(?, ?, ?)"},
                 name, artistId);
}

int ListDbOperator::genreId(const QString &name) {
    return rowOf(*this,
                 {"SELECT id FROM genre WHERE spelling = ?", "SELECT min(id) FROM genre WHERE genre = ?",
                  "INSERT INTO genre(genre, spelling) VALUES(?, ?)"},
                 name);
}

// Goes by the keys alone and adds nothing. If the artist is unknown, the inner query is null,
// which equals no artist_id, and no row changes.
void ListDbOperator::setAlbumPersistentId(const QString &album, const QString &artist, qint64 persistentId) {
    run("UPDATE album SET persistent_id = ? WHERE spelling = ?"
        " AND artist_id = (SELECT id FROM artist WHERE spelling = ?)",
        persistentId, transformToPinchedPinyin(album), transformToPinchedPinyin(artist));
}

std::optional<int> ListDbOperator::findFolder(const QString &path, int identity) {
    const auto id = integer("SELECT min(id) FROM folder WHERE folder = ? AND appid = ?", path, identity);
    return id && *id ? std::optional(static_cast<int>(*id)) : std::nullopt;
}

int ListDbOperator::getFolderIdWithValue(const QString &path, int identity) {
    if (const auto known = findFolder(path, identity)) {
        // A folder in use again must not go with the invalid ones. The second condition spares a
        // valid row the write, which would count as a change.
        run("UPDATE folder SET foldervalid = 1 WHERE id = ? AND foldervalid = 0", *known);
        return *known;
    }
    run("INSERT INTO folder(folder, spelling, appid) VALUES(?, ?, ?)", path,
        transformToPinchedPinyin(StoredPath(path).name), identity);
    return static_cast<int>(lastInsertedId());
}

void ListDbOperator::renameFolderName(const QString &newPath, const QString &oldPath, int identity) {
    struct Folder {
        int id;
        QString path;
    };
    QList<Folder> folders;
    // The slash keeps "Music/Rocky" out when "Music/Rock" is meant. Unlike LIKE, substr has no
    // wildcards, so % and _ in a path stand for themselves.
    Statement below(*this, "SELECT id, folder FROM folder WHERE appid = ?1"
                           " AND (folder = ?2 OR substr(folder, 1, length(?2) + 1) = ?2 || '/')");
    // All rows are read before the first is changed, as the loop below rewrites the very column
    // that this query searches.
    for (below.bind(identity, oldPath); below.step();)
        folders.append({below.integer(0), below.text(1)});

    for (const auto &[id, path] : folders) {
        // From "A/B" to "A/C", the folder "A/B/D" becomes "A/C/D"; the folder itself has nothing
        // left after the old path.
        const auto renamed = newPath + path.mid(oldPath.size());
        if (const auto present = findFolder(renamed, identity); present && *present != id) {
            // Songs that the library has at the new place already are one with those that come.
            markSongs("folderid = ? AND url IN (SELECT url FROM songinfo WHERE folderid = ?)",
                      {*present, id});
            // Only after the marking, which finds the incoming songs by their old folder id and
            // would otherwise find none.
            run("UPDATE songinfo SET folderid = ? WHERE folderid = ?", *present, id);
            // This names no folder, so songs of type 1 that were marked before the renaming are
            // meant as well.
            library::Shelf(*this).take("songvalid <= 0 AND type = 1");
            // Its songs have to be elsewhere by now: foreign keys are off, and SQLite wouldn't
            // object to songs without a folder.
            run("DELETE FROM folder WHERE id = ?", id);
        } else {
            run("UPDATE folder SET folder = ?, spelling = ?, foldervalid = 1 WHERE id = ?", renamed,
                transformToPinchedPinyin(StoredPath(renamed).name), id);
        }
    }
}

void ListDbOperator::deleteFolderByFolderName(const QString &path, int identity) {
    run("UPDATE folder SET foldervalid = 0 WHERE appid = ?1"
        " AND (folder = ?2 OR substr(folder, 1, length(?2) + 1) = ?2 || '/')",
        identity, path);
    library::Shelf(*this).remove("folderid IN (SELECT id FROM folder WHERE foldervalid = 0)");
    deleteInvalidFolders();
}

void ListDbOperator::deleteInvalidFolders() {
    // After the deletion only the fixed folders can still be invalid, and the second statement
    // makes them valid again.
    execute(QByteArrayLiteral("DELETE FROM folder WHERE foldervalid = 0 AND id NOT IN ") + FixedFolders +
            "; UPDATE folder SET foldervalid = 1 WHERE foldervalid = 0");
}

// A song that is marked already keeps its earlier newestsong. If the last id given was 500, that
// is noted, and a song 501 can be told as a later one. The condition is added without brackets, so
// an OR in it needs its own.
void ListDbOperator::markSongs(const QByteArray &condition, const QVariantList &values) {
    Statement(*this, QByteArray("UPDATE songinfo SET songvalid = 0, newestsong = ") + NewestSong +
                         " WHERE songvalid > 0 AND " + condition)
        .bindList(values)
        .run();
}

void ListDbOperator::removeSongs(const QByteArray &condition, const QVariantList &values) {
    // Has to come first: it gives the listed songs type 2, which both deletions pass over, and it
    // knows them by the memberships that go next.
    streamSongsInLists(condition, values);
    // All memberships at once, which is much faster than song by song.
    const QByteArray songs = "FROM songinfo WHERE type <> 2 AND " + condition;
    // The memberships go before the songs, because the inner query finds them through songinfo.
    Statement(*this, "DELETE FROM songinlist WHERE songid IN (SELECT id " + songs + ')')
        .bindList(values)
        .run();
    Statement(*this, "DELETE " + songs).bindList(values).run();
}

bool ListDbOperator::streamSongsInLists(const QByteArray &condition, const QVariantList &values) {
    // The row keeps its id, and with it its place in the lists, but loses what tied it to a file.
    // Being valid again, it also escapes a later removal of marked songs.
    Statement(*this, "UPDATE songinfo SET type = 2, url = '', urlspell = NULL, folderid = 0, size = 0,"
                     " embedpic = 0, beginpos = 0, time_modified = 0, songvalid = 1 WHERE type NOT IN (0, 2)"
                     " AND persistent_id > 0 AND id IN (SELECT songid FROM songinlist) AND " +
                         condition)
        .bindList(values)
        .run();
    return changedRows() > 0;
}

// Parts of a second are dropped: 1999 milliseconds give 1. An invalid time gives 0.
qint64 databaseTime(const QDateTime &time) {
    return time.isValid() ? millisecondsSince2001(time) / 1000 : 0;
}

// "Song.mp3" becomes the key of "S", a space and the whole name, so files are grouped by their
// first character and then ordered by name. A character outside the basic plane takes two units,
// which must not be cut apart.
QString fileNameSortKey(const QString &fileName) {
    const int first = !fileName.isEmpty() && fileName.front().isHighSurrogate() ? 2 : 1;
    return transformToPinchedPinyin(fileName.left(first)) + u' ' + fileName;
}
