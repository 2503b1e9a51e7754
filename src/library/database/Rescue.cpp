#include "library/database/Rescue.h"

#include "library/database/Schema.h"
#include "library/database/ShelfTables.h"
#include "platform/core/AtomicFile.h"
#include "platform/core/Warning.h"

#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QScopeGuard>
#include <QStorageInfo>
#include <sqlite3.h>
#include <unistd.h>

namespace library {

namespace {

const QString CopySuffix = QStringLiteral(".copy");
const QString NewSuffix = QStringLiteral(".new"); // worth nothing until it gets another name
const QString DamagedSuffix = QStringLiteral(".damaged");
const QString NewerSuffix = QStringLiteral(".newer");

void move(const QString &from, const QString &to) {
    if (!renameOver(from, to))
        throw DatabaseError(SQLITE_CANTOPEN, "a file can't be renamed");
}

// One table, or the whole file up to the first fault.
bool isSound(const Database &database, const QByteArray &part) {
    try {
        return database.text("PRAGMA integrity_check(" + part + ')') == QStringLiteral("ok");
    } catch (const DatabaseError &error) {
        if (!error.meansDamage())
            throw;
        return false;
    }
}

QString write(const Database &library, const QString &path) {
    const QString file = path + NewSuffix;
    QFile::remove(file);
    auto unfinished = qScopeGuard([&] { QFile::remove(file); }); // the disk may be full of it
    library.copyTo(file);
    if (!isSound(Database(file, Database::Access::ReadOnly)))
        throw DatabaseError(SQLITE_CORRUPT, "a page of it is damaged");
    unfinished.dismiss();
    return file;
}

// As after somebody has put an older file there. What was taken out of lists still counts, since no number is
// given twice.
bool isOlder(const Database &library, const QString &copy) {
    constexpr char Numbers[] =
        "SELECT total(seq) FROM sqlite_sequence WHERE name IN ('listname', 'songinlist')";
    try {
        return library.integer(Numbers) < Database(copy, Database::Access::ReadOnly).integer(Numbers);
    } catch (const DatabaseError &) { // that copy is worth nothing
        return false;
    }
}

QByteArrayList columnsOf(const Database &database, const QByteArray &table) {
    QByteArrayList columns;
    for (Statement names(database, "SELECT name FROM pragma_table_info('" + table + "')"); names.step();)
        columns.append(names.utf8(0).toByteArray());
    return columns;
}

// From both ends up to a damage. Of a table that has one, other rows may be wrong, too: there, those that the
// copy has count.
void takeTable(const Database &from, Database &to, const QByteArray &table, const QByteArray &source) {
    QByteArrayList columns = columnsOf(to, table);
    columns.removeIf([has = columnsOf(from, source)](const QByteArray &name) { return !has.contains(name); });
    if (columns.isEmpty())
        return;
    const QByteArray names = "rowid, " + columns.join(", ");
    Statement add(to, (isSound(from, source) ? "INSERT OR REPLACE INTO " : "INSERT OR IGNORE INTO ") + table +
                          '(' + names + ") VALUES(?" + QByteArray(", ?").repeated(columns.size()) + ')');
    for (const char *order : {" ASC", " DESC"}) {
        try {
            Statement row(from, "SELECT " + names + " FROM " + source + " ORDER BY rowid" + order);
            while (row.step())
                add.bindRow(row).run();
            return;
        } catch (const DatabaseError &) { // what has been read is good
        }
    }
}

// Rows of two times may not fit together. A song that was put on the shelf or came back from it meanwhile is
// in the library, with its lists; the next pass sees whether it has a file. One whose place is lost counts as
// moved, and one without its names gets them from its file again.
constexpr char FitTogether[] =
    "INSERT OR IGNORE INTO songinlist(songid, listid, insertedTime, orderNumber)"
    " SELECT songid, listid, insertedTime, orderNumber FROM shelved_songinlist;"
    "DELETE FROM songinlist WHERE songid NOT IN (SELECT id FROM songinfo)"
    " OR listid NOT IN (SELECT id FROM listname);"
    "DELETE FROM shelved_songinlist WHERE songid IN (SELECT id FROM songinfo);"
    "DELETE FROM shelved_songinfo WHERE id IN (SELECT id FROM songinfo);"
    "DELETE FROM shelved_songpic WHERE id IN (SELECT id FROM songinfo);"
    "DELETE FROM shelved_file WHERE id IN (SELECT id FROM songinfo);"
    // Nobody stands for himself, not even by way of others.
    "WITH RECURSIVE place(id, song) AS (SELECT id, song FROM heir"
    " UNION SELECT place.id, heir.song FROM heir JOIN place ON heir.id = place.song)"
    " DELETE FROM heir WHERE id IN (SELECT id FROM place WHERE id = song);"
    "INSERT INTO folder(id, folder, spelling, appid) SELECT DISTINCT folderid, '/Documents/?' || folderid,"
    " '?', 1 FROM songinfo WHERE folderid NOT IN (SELECT id FROM folder);"
    "UPDATE songinfo SET artist_id = 0, time_modified = 0 WHERE artist_id NOT IN (SELECT id FROM artist);"
    "UPDATE songinfo SET album_id = 0, time_modified = 0 WHERE album_id NOT IN (SELECT id FROM album);"
    // No song ever gets the id of one that waits on the shelf.
    "UPDATE sqlite_sequence SET seq = max(seq, (SELECT ifnull(max(id), 0) FROM shelved_songinfo))"
    " WHERE name = 'songinfo'";

} // namespace

void takeAll(Database &from, Database &to) {
    from.execute("PRAGMA writable_schema = ON"); // else a file that was cut short isn't read at all
    // The rows mean what they meant to the version that wrote them: newer steps of the schema come
    // afterwards.
    const qint64 version = from.integer("PRAGMA user_version").value_or(0);
    upgradeSchema(to, static_cast<int>(std::min<qint64>(version, newestSchemaVersion())));
    if (!columnsOf(from, "shelved_file").isEmpty()) // whose tables are no part of the schema
        shelf::ensureTables(to);
    QByteArrayList tables;
    for (Statement names(to, "SELECT name FROM sqlite_schema WHERE type = 'table'"); names.step();)
        tables.append(names.utf8(0).toByteArray());
    for (const QByteArray &table : std::as_const(tables)) {
        const bool hadOtherName = table == "heir" && columnsOf(from, table).isEmpty();
        takeTable(from, to, table, hadOtherName ? "loan" : table);
    }
}

bool isSound(const Database &library) {
    return isSound(library, "1");
}

void keepCopy(const Database &library, const QString &path) {
    constexpr qint64 Hour = 60 * 60;
    const QFileInfo copy(path + CopySuffix);
    if (copy.exists() && std::abs(copy.lastModified().secsTo(QDateTime::currentDateTime())) < Hour)
        return;
    if (QStorageInfo(copy.path()).bytesAvailable() < 2 * QFileInfo(path).size())
        return; // what is left belongs to others
    try {
        const QString made = write(library, path);
        if (isOlder(library, copy.filePath())) {
            move(copy.filePath(), path + NewerSuffix);
            warn("The song database is older than its copy; that was kept as %", {path + NewerSuffix});
        }
        move(made, copy.filePath());
    } catch (const DatabaseError &error) {
        if (error.meansDamage())
            throw;
        warn("The song database can't be copied now, error %: %",
             {error.code, QString::fromUtf8(error.what())});
    }
}

bool isLost(const QString &path) {
    return QFileInfo(path).size() == 0 && QFile::exists(path + CopySuffix);
}

QString rescueLibrary(const QString &path) {
    Database library(QStringLiteral(":memory:"));
    bool hasRead = false;
    std::optional<DatabaseError> refusal;
    for (const QString &file : {path + CopySuffix, path}) {
        if (QFileInfo(file).size() == 0)
            continue;
        try {
            Database from(file, file == path ? Database::Access::Full : Database::Access::ReadOnly);
            takeAll(from, library);
            hasRead = true;
        } catch (const DatabaseError &error) {
            if (!error.meansDamage())
                throw;
            if (error.code == SQLITE_IOERR_READ)
                refusal.emplace(error);
        }
    }
    if (refusal && !hasRead) // the disk may be away
        throw DatabaseError(*refusal);
    upgradeSchema(library);
    shelf::ensureTables(library);
    library.execute(FitTogether);
    return write(library, path);
}

void replaceLibrary(const QString &path, const QString &rescued) {
    const QString damaged = path + DamagedSuffix;
    for (const QString journal : {"-wal", "-shm", "-journal"}) { // which would be taken for the new one's
        QFile::remove(damaged + journal);
        if (QFile::exists(path + journal))
            move(path + journal, damaged + journal);
    }
    if (QFileInfo(path).size() > 0) {
        QFile::remove(damaged);
        // By a second name, where the disk knows such: so there is a library at each moment.
        if (link(QFile::encodeName(path).constData(), QFile::encodeName(damaged).constData()) != 0)
            move(path, damaged);
        warn("The song database was damaged; it has been set aside as %", {damaged});
    }
    move(rescued, path);
}

void tidyUp(const QString &path) {
    constexpr qint64 Page = 4096;
    // One that was rescued, but hadn't taken its place yet, is as good as a copy.
    QFile::rename(path + QStringLiteral(".rescued"), path + CopySuffix);
    for (const char *suffix : {".suspect", ".unfinished", ".schema"})
        QFile::remove(path + QLatin1String(suffix));
    // A new library stood in its log alone. Where that is lost, there isn't one table, but maybe a copy.
    try {
        if (QFileInfo(path).size() == Page && QFile::exists(path + CopySuffix) &&
            Database(path).integer("PRAGMA user_version") == 0)
            QFile::remove(path);
    } catch (const DatabaseError &) { // whoever opens it next will tell
    }
}

} // namespace library
