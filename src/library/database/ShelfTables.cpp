#include "library/database/ShelfTables.h"

namespace library {

namespace {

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
    if (!database.exists("SELECT 1 FROM pragma_table_info('song_sound') WHERE name = 'node'"))
        steps += "ALTER TABLE song_sound ADD COLUMN node integer;";
    return steps;
}

} // namespace

void shelf::ensureTables(Database &database) {
    // Files are looked up by their place. Their names alone come again in each album.
    database.execute("CREATE INDEX IF NOT EXISTS idx_folder_folder ON folder(folder);"
                     "CREATE INDEX IF NOT EXISTS idx_songinfo_file ON songinfo(folderid, url);"
                     // Songs stand by title whatever the case of its letters. The older one told it apart.
                     "CREATE INDEX IF NOT EXISTS idx_songinfo_title ON songinfo(spelling COLLATE NOCASE);"
                     "DROP INDEX IF EXISTS idx_songinfo_spelling");
    const auto areThere = [&] {
        return database.exists("SELECT 1 FROM sqlite_master WHERE name = 'stand_in'") &&
               statementsForNewColumns(database).isEmpty();
    };
    if (areThere())
        return;
    Transaction step(database); // another connection may have made them while this one waited
    const bool knowsSounds = database.exists("SELECT 1 FROM sqlite_master WHERE name = 'shelved_lately'");
    const bool knowsLoans = database.exists("SELECT 1 FROM sqlite_master WHERE name = 'loan'");
    database.execute(
        "CREATE TABLE IF NOT EXISTS documents_target(path text NOT NULL);"
        "CREATE TABLE IF NOT EXISTS shelved_file(id integer PRIMARY KEY, directory text NOT NULL,"
        " folderid integer);"
        "CREATE TABLE IF NOT EXISTS shelved_songinfo AS SELECT * FROM songinfo WHERE 0;"
        "CREATE TABLE IF NOT EXISTS shelved_songinlist AS SELECT * FROM songinlist WHERE 0;"
        "CREATE TABLE IF NOT EXISTS shelved_songpic AS SELECT * FROM songpic WHERE 0;"
        "CREATE INDEX IF NOT EXISTS idx_shelved_songinfo_id ON shelved_songinfo(id);"
        "CREATE INDEX IF NOT EXISTS idx_shelved_songinfo_title"
        " ON shelved_songinfo(spelling, artist_id, duration);"
        "CREATE INDEX IF NOT EXISTS idx_shelved_songinlist_songid ON shelved_songinlist(songid);"
        "CREATE INDEX IF NOT EXISTS idx_shelved_songpic_id ON shelved_songpic(id);"
        "CREATE INDEX IF NOT EXISTS idx_songinlist_songid ON songinlist(songid);"
        // A cue sheet's track begins at a second of its file, a whole file at none: -1.
        "CREATE TABLE IF NOT EXISTS song_sound(id integer PRIMARY KEY, sound integer,"
        " begin integer NOT NULL, changed integer NOT NULL, node integer);"
        "CREATE INDEX IF NOT EXISTS idx_song_sound_sound ON song_sound(sound, begin);"
        // Songs that look for another to stand for them, with the newest song when they went.
        "CREATE TABLE IF NOT EXISTS shelved_lately(id integer PRIMARY KEY, newestsong integer NOT NULL);"
        // The missing song and the one that stands for it, and what that one had before.
        "CREATE TABLE IF NOT EXISTS loan(id integer PRIMARY KEY, song integer NOT NULL);"
        "CREATE INDEX IF NOT EXISTS idx_loan_song ON loan(song);"
        "CREATE TABLE IF NOT EXISTS stand_in(id integer PRIMARY KEY, time_lastplay integer NOT NULL,"
        " time_added integer NOT NULL, persistent_id integer NOT NULL, has_picture integer NOT NULL,"
        " has_effect integer NOT NULL)");
    if (!knowsSounds)
        database.execute("INSERT INTO shelved_lately SELECT id, 0 FROM shelved_file");
    else if (!knowsLoans) // songs that found no other before may find one that stands for them
        database.execute("INSERT OR IGNORE INTO shelved_lately"
                         " SELECT id, (SELECT ifnull(max(id), 0) FROM songinfo) FROM shelved_file");
    database.execute(statementsForNewColumns(database));
    step.commit();
}

QString shelf::target(const Database &database) {
    return database.text("SELECT path FROM documents_target").value_or(QString());
}

} // namespace library
