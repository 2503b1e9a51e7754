#include "library/database/Rescue.h"

#include "library/database/ShelfTables.h"

#include <set>

namespace library {

namespace {

// The newest ids first: none is given twice. Songs come after what they belong to, and what hangs on songs
// after them.
constexpr const char *Tables[] = {"sqlite_sequence", "appidentifier", "folder",         "artist",
                                  "album",           "genre",         "songinfo",       "listname",
                                  "songinlist",      "songpic",       "song_eq",        "online_list",
                                  "artist_name",     "artist_alias",  "song_in_ollist", "syslistidentifier"};

// From both ends up to the damage; between, every number may still lead to a row.
std::set<qint64> rowsOf(const Database &damaged, const QByteArray &table) {
    std::set<qint64> rows;
    QList<qint64> stops;
    for (const char *direction : {"ASC", "DESC"}) {
        std::optional<qint64> last;
        try {
            Statement row(damaged, "SELECT rowid FROM " + table + " ORDER BY rowid " + direction);
            while (row.step())
                rows.insert(*(last = row.int64(0)));
        } catch (const DatabaseError &) {
            if (last)
                stops.append(*last);
        }
    }
    constexpr qint64 MostTried = 1'000'000;
    if (stops.size() == 2 && stops[1] - stops[0] < MostTried)
        for (qint64 id = stops[0] + 1; id < stops[1]; ++id)
            rows.insert(id);
    return rows;
}

// An older file may lack some columns, or have others.
QByteArray columnsOfBoth(const Database &damaged, const Database &database, const QByteArray &table) {
    QByteArrayList columns;
    Statement names(damaged, "SELECT name FROM pragma_table_info(?)");
    for (names.bind(QString::fromLatin1(table)); names.step();)
        if (database.exists("SELECT 1 FROM pragma_table_info(?) WHERE name = ?", QString::fromLatin1(table),
                            names.text(0)))
            columns.append(names.utf8(0).toByteArray());
    return columns.join(", ");
}

} // namespace

int rescueRows(Database &database, const QString &damagedPath) {
    Database damaged(damagedPath);
    damaged.execute("PRAGMA writable_schema = ON"); // else a file that was cut short isn't read at all
    const auto versionOf = [](const Database &file) { return file.integer("PRAGMA user_version"); };
    if (versionOf(damaged) != versionOf(database))
        return 0;
    int rescued = 0;
    Transaction rescue(database);
    database.execute("DELETE FROM sqlite_sequence");
    QList<QByteArray> tables(std::begin(Tables), std::end(Tables));
    for (const char *table : shelf::Tables) // an older file may lack some
        if (damaged.exists("SELECT 1 FROM sqlite_master WHERE name = ?", QString::fromLatin1(table)))
            tables.append(table);
    for (const QByteArray &table : tables) {
        const QByteArray columns = columnsOfBoth(damaged, database, table);
        Statement row(damaged, "SELECT " + columns + " FROM " + table + " WHERE rowid = ?");
        const auto places = QByteArray(", ?").repeated(row.columnCount()).mid(2);
        Statement copy(database,
                       "INSERT OR IGNORE INTO " + table + '(' + columns + ") VALUES(" + places + ")");
        for (const qint64 id : rowsOf(damaged, table)) {
            try {
                if (!row.bind(id).step())
                    continue;
                copy.bindRow(row).run();
                rescued += database.changedRows();
            } catch (const DatabaseError &error) {
                if (!error.meansDamage())
                    throw;
            }
        }
    }
    // Orphaned rows. A song without its names gets them from its file again. One whose place is lost, or of
    // which only its sound is left beside what the user has made of it, counts as moved: the next pass finds
    // its file by that sound.
    database.execute(
        "INSERT INTO songinfo(id, title, artist_id, album_id, url, duration, spelling, genre_id, type, "
        "mimetype,"
        " identifier, folderid) SELECT id, '', 0, 0, id, 0, '', 0, 1, '', '', -1 FROM song_sound"
        " WHERE sound IS NOT NULL AND id NOT IN (SELECT id FROM songinfo"
        " UNION ALL SELECT id FROM shelved_songinfo) AND id IN (SELECT songid FROM songinlist"
        " UNION ALL SELECT id FROM songpic UNION ALL SELECT song_id FROM song_eq);"
        "INSERT INTO folder(id, folder, spelling, appid) SELECT DISTINCT folderid, '/Documents/?' || "
        "folderid,"
        " '?', 1 FROM songinfo WHERE folderid NOT IN (SELECT id FROM folder);"
        "DELETE FROM songinlist WHERE songid NOT IN (SELECT id FROM songinfo);"
        "UPDATE songinfo SET artist_id = 0, time_modified = 0 WHERE artist_id NOT IN (SELECT id FROM artist);"
        "UPDATE songinfo SET album_id = 0, time_modified = 0 WHERE album_id NOT IN (SELECT id FROM album)");
    rescue.commit();
    return rescued;
}

} // namespace library
