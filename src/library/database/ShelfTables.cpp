#include "library/database/ShelfTables.h"

#include "library/database/SongTrace.h"

#include <QHash>
#include <QSet>
#include <mutex>

namespace library {

namespace {

// By which another stands for a missing song (Shelf.h). A library has their number in its header: where it is
// another one, all that wait look again.
constexpr int Rules = 3;

QSet<QString> tablesAndIndexes(const Database &database) {
    QSet<QString> names;
    for (Statement rows(database, "SELECT name FROM sqlite_master"); rows.step();)
        names.insert(rows.text(0));
    return names;
}

// The shelf keeps whole rows, also of tables that a later version has given more columns.
QByteArray statementsForNewColumns(const Database &database) {
    QByteArray steps;
    for (const QByteArray table : {"songinfo", "songinlist", "songpic"}) {
        Statement columns(database,
                          "SELECT name, ifnull(dflt_value, 'NULL') FROM pragma_table_info(?)"
                          " WHERE name NOT IN (SELECT name FROM pragma_table_info('shelved_' || ?1))");
        for (columns.bind(QString::fromLatin1(table)); columns.step();)
            steps += "ALTER TABLE shelved_" + table + " ADD COLUMN " + columns.utf8(0).toByteArray() +
                     " DEFAULT " + columns.utf8(1).toByteArray() + ';';
    }
    for (const auto &[table, column] : {std::pair<QByteArray, QByteArray>("song_sound", "node"),
                                        {"song_sound", "length"},
                                        {"deleted_song", "node"},
                                        {"shelved_file", "schema"}})
        if (!database.exists("SELECT 1 FROM pragma_table_info(?) WHERE name = ?", QString::fromLatin1(table),
                             QString::fromLatin1(column)))
            steps += "ALTER TABLE " + table + " ADD COLUMN " + column + " integer;";
    return steps;
}

// They were lent as copies once, which nobody could tell from what the user had chosen since.
constexpr char TakeBackCopiesOfEffects[] =
    "WITH RECURSIVE missing(song, id) AS"
    " (SELECT song, loan.id FROM loan JOIN stand_in ON stand_in.id = song WHERE NOT has_effect"
    " UNION SELECT missing.song, loan.id FROM loan JOIN missing ON loan.song = missing.id)"
    " DELETE FROM song_eq WHERE EXISTS (SELECT 1 FROM missing JOIN song_eq AS lent"
    " ON lent.song_id = missing.id WHERE missing.song = song_eq.song_id AND lent.eq_value = "
    "song_eq.eq_value);"
    "ALTER TABLE stand_in DROP COLUMN has_effect; ALTER TABLE stand_in DROP COLUMN has_picture";

void makeHeirs(Database &database, bool hasLoans) {
    // A song, which may be there, and the one that stands for it whenever it is missing.
    database.execute("CREATE TABLE heir(id integer PRIMARY KEY, song integer NOT NULL, likeness integer NOT "
                     "NULL DEFAULT " +
                     QByteArray::number(shelf::Judged) + "); CREATE INDEX idx_heir_song ON heir(song)");
    if (hasLoans) // an older version didn't tell the likeness
        database.execute("INSERT INTO heir(id, song) SELECT id, song FROM loan;"
                         "DROP TABLE loan; DROP TABLE IF EXISTS last_loan");
    database.execute("CREATE VIEW loan AS SELECT id, song, likeness FROM heir JOIN shelved_file USING(id)");
}

// In one transaction: another connection may have made them while this one waited.
void makeTables(Database &database) {
    // Files are looked up by their place. Their names alone come again in each album.
    database.execute("CREATE INDEX IF NOT EXISTS idx_folder_folder ON folder(folder);"
                     "CREATE INDEX IF NOT EXISTS idx_songinfo_file ON songinfo(folderid, url);"
                     // Songs stand by title whatever the case of its letters. The older one told it apart.
                     "CREATE INDEX IF NOT EXISTS idx_songinfo_title ON songinfo(spelling COLLATE NOCASE);"
                     "DROP INDEX IF EXISTS idx_songinfo_spelling;"
                     "CREATE INDEX IF NOT EXISTS idx_songinlist_member ON songinlist(songid, listid);"
                     "DROP INDEX IF EXISTS idx_songinlist_songid;"
                     "DROP TABLE IF EXISTS last_place");
    database.execute("CREATE INDEX IF NOT EXISTS idx_songinfo_beginning ON songinfo(" +
                     shelf::beginningOf("title") + " COLLATE NOCASE, duration)");
    const QSet<QString> former = tablesAndIndexes(database);
    // The newest song when one was marked (ListDbOperator::markSongs): the last thing that came.
    if (!database.exists("SELECT 1 FROM pragma_table_info('songinfo') WHERE name = 'newestsong'"))
        database.execute("ALTER TABLE songinfo ADD COLUMN newestsong integer;"
                         "UPDATE songinfo SET newestsong = -songvalid WHERE songvalid < 0");
    database.execute(
        "CREATE TABLE IF NOT EXISTS documents_target(path text NOT NULL);"
        // The schema tells which fields of its file had been read.
        "CREATE TABLE IF NOT EXISTS shelved_file(id integer PRIMARY KEY, directory text NOT NULL,"
        " schema integer);"
        "CREATE TABLE IF NOT EXISTS shelved_songinfo AS SELECT * FROM songinfo WHERE 0;"
        "CREATE TABLE IF NOT EXISTS shelved_songinlist AS SELECT * FROM songinlist WHERE 0;"
        "CREATE TABLE IF NOT EXISTS shelved_songpic AS SELECT * FROM songpic WHERE 0;"
        "CREATE INDEX IF NOT EXISTS idx_shelved_songinfo_id ON shelved_songinfo(id);"
        "DROP INDEX IF EXISTS idx_shelved_songinfo_title;"
        "DROP INDEX IF EXISTS idx_shelved_songinfo_spelling;"
        "CREATE INDEX IF NOT EXISTS idx_shelved_songinfo_url ON shelved_songinfo(url);"
        "CREATE INDEX IF NOT EXISTS idx_shelved_songinfo_persistent_id ON shelved_songinfo(persistent_id);"
        "DROP INDEX IF EXISTS idx_shelved_songinlist_songid;"
        "CREATE INDEX IF NOT EXISTS idx_shelved_songinlist_member ON shelved_songinlist(songid, listid, id);"
        "CREATE INDEX IF NOT EXISTS idx_shelved_songpic_id ON shelved_songpic(id);"
        // A cue sheet's track begins at a second of its file, a whole file at none: -1.
        "CREATE TABLE IF NOT EXISTS song_sound(id integer PRIMARY KEY, sound integer,"
        " begin integer NOT NULL, changed integer NOT NULL, node integer, length integer);"
        "CREATE INDEX IF NOT EXISTS idx_song_sound_sound ON song_sound(sound, begin);"
        // Songs that look for another to stand for them, with the newest song when they went.
        "CREATE TABLE IF NOT EXISTS shelved_lately(id integer PRIMARY KEY, newestsong integer NOT NULL);"
        // What those that stand for others had before.
        "CREATE TABLE IF NOT EXISTS stand_in(id integer PRIMARY KEY, time_lastplay integer NOT NULL,"
        " time_added integer NOT NULL, persistent_id integer NOT NULL);"
        // Songs that the user has deleted, each with the music folder in which he did, and its file's number
        // or 0. Those for whom they stood, whom he didn't see, have none.
        "CREATE TABLE IF NOT EXISTS deleted_song(id integer NOT NULL, root text NOT NULL, node integer,"
        " PRIMARY KEY(id, root))");
    database.execute("CREATE INDEX IF NOT EXISTS idx_shelved_songinfo_beginning ON shelved_songinfo(" +
                     shelf::beginningOf("title") + " COLLATE NOCASE, duration)");
    if (database.exists("SELECT 1 FROM pragma_table_info('stand_in') WHERE name = 'has_effect'"))
        database.execute(TakeBackCopiesOfEffects);
    if (!former.contains(QStringLiteral("heir")))
        makeHeirs(database, former.contains(QStringLiteral("loan")));
    if (database.integer("PRAGMA application_id") != Rules)
        database.execute("INSERT OR IGNORE INTO shelved_lately SELECT id, 0 FROM shelved_file;"
                         // The first rules may have found it in the place of another alone.
                         "UPDATE heir SET likeness = " +
                         QByteArray::number(shelf::Judged + SongTrace::Sound) +
                         " WHERE likeness = " + QByteArray::number(shelf::Judged + SongTrace::Place) +
                         " AND (SELECT min(former.id <> heir.id) FROM songinfo AS own"
                         " JOIN shelved_songinfo AS former USING(folderid, url) WHERE own.id = song);"
                         "PRAGMA application_id = " +
                         QByteArray::number(Rules));
    database.execute(statementsForNewColumns(database));
    database.execute("INSERT OR IGNORE INTO shelved_lately SELECT id, 0 FROM loan WHERE " + shelf::IsGuessed);
}

} // namespace

void shelf::ensureTables(Database &database) {
    static std::mutex lock;
    static QHash<QString, qint64> made; // by file: the number of its schema, which changes with any of it
    const auto schema = [&] { return database.integer("PRAGMA schema_version").value_or(0); };
    const QString file = database.text("SELECT file FROM pragma_database_list").value_or(QString());
    const std::lock_guard turn(lock);
    if (!file.isEmpty() && made.value(file) == schema())
        return;
    Transaction step(database);
    makeTables(database);
    step.commit();
    made[file] = schema();
}

QString shelf::target(const Database &database) {
    return database.text("SELECT path FROM documents_target").value_or(QString());
}

} // namespace library
