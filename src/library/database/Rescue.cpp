#include "library/database/Rescue.h"

#include "foundation/text/Names.h"
#include "library/database/DamagedFile.h"
#include "library/database/ListDbOperator.h"
#include "library/database/Schema.h"
#include "library/database/ShelfTables.h"
#include "library/database/TableRescue.h"
#include "platform/core/Bundle.h"
#include "platform/core/Warning.h"

#include <QFile>

namespace library {

namespace {

// Songs come after what they belong to, and what hangs on songs after them.
constexpr const char *Tables[] = {"appidentifier", "folder",         "artist",           "album",
                                  "genre",         "songinfo",       "listname",         "songinlist",
                                  "songpic",       "song_eq",        "online_list",      "artist_name",
                                  "artist_alias",  "song_in_ollist", "syslistidentifier"};

// What can't be read at all is left out. Only the new file can have no room.
void unlessUnreadable(const std::function<void()> &step) {
    try {
        step();
    } catch (const DatabaseError &error) {
        if (error.meansNoWriting())
            throw;
        warn("A part of the song database can't be rescued, error %: %",
             {error.code, QString::fromUtf8(error.what())});
    }
}

// The newest ids: none is given twice.
void rescueCounters(const Database &damaged, Database &database) {
    QHash<QString, qint64> counters;
    unlessUnreadable([&] { // the rows themselves have them, too
        for (Statement row(damaged, "SELECT name, seq FROM sqlite_sequence"); row.step();)
            counters.insert(row.text(0), row.int64(1));
    });
    for (const auto &[table, newest] : counters.asKeyValueRange()) {
        database.run("INSERT INTO sqlite_sequence SELECT ?1, 0"
                     " WHERE NOT EXISTS (SELECT 1 FROM sqlite_sequence WHERE name = ?1)",
                     table);
        database.run("UPDATE sqlite_sequence SET seq = max(seq, ?) WHERE name = ?", newest, table);
    }
}

// A list that has lost its name keeps its songs.
void nameLists(Database &database) {
    QList<int> nameless;
    Statement lists(database, "SELECT DISTINCT listid FROM (SELECT listid FROM songinlist"
                              " UNION ALL SELECT listid FROM shelved_songinlist)"
                              " WHERE listid > 0 AND listid NOT IN (SELECT id FROM listname)");
    while (lists.step())
        nameless.append(lists.integer(0));
    for (const int list : std::as_const(nameless)) {
        const QString name =
            firstFreeName(Bundle::text(QStringLiteral("My Playlist")), [&](const QString &taken) {
                return database.exists("SELECT 1 FROM listname WHERE list = ?", taken);
            });
        database.run("INSERT INTO listname(id, list) VALUES(?, ?)", list, name);
    }
}

// A song without its names gets them from its file again. One whose place is lost, or of which only its sound
// is left beside what the user has made of it, counts as moved: the next pass finds its file by that sound.
constexpr char MendOrphans[] =
    "INSERT INTO songinfo(id, title, artist_id, album_id, url, duration, spelling, genre_id, type, mimetype,"
    " identifier, folderid) SELECT id, '', 0, 0, id, 0, '', 0, 1, '', '', -1 FROM song_sound"
    " WHERE sound IS NOT NULL AND id NOT IN (SELECT id FROM songinfo"
    " UNION ALL SELECT id FROM shelved_songinfo) AND id IN (SELECT songid FROM songinlist"
    " UNION ALL SELECT songid FROM shelved_songinlist"
    " UNION ALL SELECT id FROM songpic UNION ALL SELECT song_id FROM song_eq);"
    // Where a page has missed a change, a song stands both in the library and on the shelf. With the lists of
    // both, it stays where more is left of it, else in the library: the next pass sees whether it has a file.
    "INSERT INTO shelved_songinlist(id, songid, listid, insertedTime, orderNumber)"
    " SELECT id, songid, listid, insertedTime, orderNumber FROM songinlist AS own"
    " WHERE songid IN (SELECT id FROM shelved_songinfo) AND NOT EXISTS"
    " (SELECT 1 FROM shelved_songinlist WHERE songid = own.songid AND listid = own.listid);"
    "DELETE FROM songinfo WHERE duration = 0 AND id IN (SELECT id FROM shelved_songinfo WHERE duration > 0);"
    "INSERT OR IGNORE INTO songinlist(songid, listid, insertedTime, orderNumber)"
    " SELECT songid, listid, insertedTime, orderNumber FROM shelved_songinlist"
    " WHERE songid IN (SELECT id FROM songinfo);"
    "DELETE FROM shelved_songinlist WHERE songid IN (SELECT id FROM songinfo);"
    "DELETE FROM shelved_songinfo WHERE id IN (SELECT id FROM songinfo);"
    "DELETE FROM shelved_file WHERE id IN (SELECT id FROM songinfo);"
    "DELETE FROM loan WHERE id IN (SELECT id FROM songinfo);"
    "INSERT INTO folder(id, folder, spelling, appid) SELECT DISTINCT folderid, '/Documents/?' || folderid,"
    " '?', 1 FROM songinfo WHERE folderid NOT IN (SELECT id FROM folder);"
    "DELETE FROM songinlist WHERE songid NOT IN (SELECT id FROM songinfo);"
    "UPDATE songinfo SET artist_id = 0, time_modified = 0 WHERE artist_id NOT IN (SELECT id FROM artist);"
    "UPDATE songinfo SET album_id = 0, time_modified = 0 WHERE album_id NOT IN (SELECT id FROM album);"
    // On the shelf, too, a place may be lost, and what somebody had who stands for another.
    "INSERT OR IGNORE INTO shelved_file(id, directory)"
    " SELECT id, ifnull((SELECT path FROM documents_target), '/Documents') || '/?' FROM shelved_songinfo;"
    "INSERT OR IGNORE INTO stand_in(id, time_lastplay, time_added, persistent_id)"
    " SELECT id, time_lastplay, time_added, persistent_id FROM songinfo WHERE id IN (SELECT song FROM loan);"
    "UPDATE sqlite_sequence SET seq = max(seq, (SELECT ifnull(max(id), 0) FROM shelved_file))"
    " WHERE name = 'songinfo'";

// A cue sheet's track is known by its length, too.
void measureTracks(Database &database) {
    for (const QByteArray table : {"songinfo", "shelved_songinfo"})
        database.execute("UPDATE " + table +
                         " SET duration = (SELECT ifnull(min(next.begin), own.begin + 240) - own.begin"
                         " FROM song_sound AS own LEFT JOIN song_sound AS next"
                         " ON next.sound = own.sound AND next.begin > own.begin WHERE own.id = " +
                         table +
                         ".id) WHERE duration = 0 AND id IN (SELECT id FROM song_sound WHERE begin >= 0)");
}

} // namespace

std::optional<int> rescueDatabase(const QString &damagedPath, const QString &newPath) {
    const std::optional<Database> contents = readDamagedFile(damagedPath);
    if (!contents)
        return std::nullopt;
    const Database &damaged = *contents;
    int version = 0;
    bool hasShelf = false; // whose tables are no part of the schema
    unlessUnreadable([&] {
        version = static_cast<int>(damaged.integer("PRAGMA user_version").value_or(0));
        hasShelf = damaged.exists("SELECT 1 FROM pragma_table_info('shelved_file')");
    });
    QFile::remove(newPath);
    Database database(newPath);
    database.execute("PRAGMA foreign_keys = OFF; PRAGMA journal_mode = MEMORY; PRAGMA synchronous = OFF");
    // The rows mean what they meant to the version that wrote them: newer steps of the schema come
    // afterwards.
    QList<QByteArray> tables;
    if (version > 0) {
        upgradeSchema(database, std::min(version, NewestSchemaVersion));
        tables = {std::begin(Tables), std::end(Tables)};
    }
    if (hasShelf) {
        shelf::ensureTables(database);
        tables.append({std::begin(shelf::Tables), std::end(shelf::Tables)});
    }
    database.execute("PRAGMA synchronous = FULL");
    int rescued = 0;
    {
        Transaction rescue(database);
        for (const QByteArray &table : std::as_const(tables))
            unlessUnreadable([&] { rescued += TableRescue(damaged, database, table).run(); });
        rescueCounters(damaged, database);
        rescue.commit();
    }
    upgradeSchema(database);
    shelf::ensureTables(database);
    unlessUnreadable([&] {
        Transaction mending(database);
        nameLists(database);
        database.execute(MendOrphans);
        measureTracks(database);
        mending.commit();
    });
    return rescued;
}

} // namespace library
