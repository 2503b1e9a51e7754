#include "library/database/Shelf.h"

#include "platform/core/Home.h"

#include <QFileInfo>
#include <QHash>

namespace library::shelf {

namespace {

const QString Documents = QStringLiteral("/Documents");

// A song whose file has come along to the same place in the new folder stays: the whole folder was moved.
void shelveSongs(Database &database, const QString &former) {
    Statement songs(database,
                    "SELECT songinfo.id, folder, url FROM songinfo JOIN folder ON folderid = folder.id"
                    " WHERE type = 1 AND appid = 1");
    Statement shelve(database, "INSERT OR REPLACE INTO shelved_file(id, directory) VALUES(?, ?)");
    while (songs.step()) {
        const QString folder = songs.text(1);
        if (folder != Documents && !folder.startsWith(Documents + u'/'))
            continue;
        const QString directory = former + folder.mid(Documents.size());
        const QString name = u'/' + songs.text(2);
        if (QFileInfo::exists(directory + name) || !QFileInfo::exists(Home::path() + folder + name))
            shelve.bind(songs.integer(0), directory).run();
    }
    database.execute(
        "INSERT INTO shelved_songinfo SELECT * FROM songinfo WHERE id IN (SELECT id FROM shelved_file);"
        "INSERT INTO shelved_songpic SELECT * FROM songpic WHERE id IN (SELECT id FROM shelved_file);"
        "INSERT INTO shelved_songinlist SELECT * FROM songinlist WHERE songid IN (SELECT id FROM "
        "shelved_file);"
        "DELETE FROM songinlist WHERE songid IN (SELECT id FROM shelved_file);"
        "DELETE FROM songinfo WHERE id IN (SELECT id FROM shelved_file)");
}

void restoreSongs(ListDbOperator &database, const QString &present) {
    QHash<int, QString> folders; // by song
    for (Statement files(database, "SELECT id, directory FROM shelved_file"); files.step();)
        if (const QString directory = files.text(1); (directory + u'/').startsWith(present + u'/'))
            folders.insert(files.integer(0), Documents + directory.mid(present.size()));

    // A song whose place has been taken meanwhile stays on the shelf.
    Statement place(
        database, "UPDATE shelved_file SET folderid = ?1 WHERE id = ?2 AND NOT EXISTS (SELECT 1 FROM songinfo"
                  " WHERE folderid = ?1 AND url = (SELECT url FROM shelved_songinfo WHERE id = ?2))");
    QHash<QString, int> rows;
    for (const auto &[song, folder] : folders.asKeyValueRange()) {
        if (!rows.contains(folder))
            rows.insert(folder, database.getFolderIdWithValue(folder, ListDbOperator::OwnFolders));
        place.bind(rows[folder], song).run();
    }
    const QByteArray restored = " IN (SELECT id FROM shelved_file WHERE folderid IS NOT NULL)";
    const QByteArray steps[] = {"UPDATE shelved_songinfo SET folderid = (SELECT folderid FROM shelved_file "
                                "WHERE id = shelved_songinfo.id) WHERE id",
                                "INSERT INTO songinfo SELECT * FROM shelved_songinfo WHERE id",
                                "INSERT INTO songpic SELECT * FROM shelved_songpic WHERE id",
                                "INSERT INTO songinlist SELECT * FROM shelved_songinlist WHERE listid IN "
                                "(SELECT id FROM listname) AND songid",
                                "DELETE FROM shelved_songinlist WHERE songid",
                                "DELETE FROM shelved_songpic WHERE id",
                                "DELETE FROM shelved_songinfo WHERE id",
                                "DELETE FROM shelved_file WHERE id"};
    for (const QByteArray &step : steps)
        database.execute(QByteArray(step + restored));
}

} // namespace

void createTables(Database &database) {
    database.execute("CREATE TABLE IF NOT EXISTS documents_target(path text NOT NULL);"
                     "CREATE TABLE IF NOT EXISTS shelved_file(id integer PRIMARY KEY, directory text NOT "
                     "NULL, folderid integer);"
                     "CREATE TABLE IF NOT EXISTS shelved_songinfo AS SELECT * FROM songinfo WHERE 0;"
                     "CREATE TABLE IF NOT EXISTS shelved_songinlist AS SELECT * FROM songinlist WHERE 0;"
                     "CREATE TABLE IF NOT EXISTS shelved_songpic AS SELECT * FROM songpic WHERE 0;"
                     "CREATE INDEX IF NOT EXISTS idx_shelved_songinfo_id ON shelved_songinfo(id)");
}

QString target(const Database &database) {
    if (!database.exists("SELECT 1 FROM sqlite_master WHERE name = 'documents_target'"))
        return {};
    return database.text("SELECT path FROM documents_target").value_or(QString());
}

void changeTarget(ListDbOperator &database, const QString &folder) {
    createTables(database);
    // The home's own Documents was empty when it became a link: its songs have moved or are gone.
    if (const QString former = target(database); !former.isEmpty())
        shelveSongs(database, former);
    database.execute("DELETE FROM documents_target");
    if (!folder.isEmpty()) {
        database.run("INSERT INTO documents_target VALUES(?)", folder);
        restoreSongs(database, folder);
    }
}

} // namespace library::shelf
