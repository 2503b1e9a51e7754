#include "library/database/DamagedFile.h"

#include "platform/core/PropertyList.h"

#include <QFile>
#include <unistd.h>

namespace library {

namespace {

constexpr qsizetype PageBytes = 4096;

const QString Version = QStringLiteral("version"); // of the schema
const QString Change = QStringLiteral("change");   // counts what was done to it
const QString Entries = QStringLiteral("entries");

QString noteOf(const QString &path) {
    return path + QStringLiteral(".schema");
}

// With a first page that SQLite doesn't know for its own.
QByteArray pagesWithoutDatabase(const QString &path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    QByteArray pages((file.size() + PageBytes - 1) / PageBytes * PageBytes, '\0');
    for (qsizetype start = 0; start < pages.size(); start += PageBytes)
        (void)!pread(file.handle(), pages.data() + start, PageBytes, start);
    return pages;
}

QByteArray pagesOf(const QString &path) {
    try {
        Database file(path, Database::Access::Alone);
        file.execute("PRAGMA writable_schema = ON"); // else a file that was cut short isn't read at all
        if (const QByteArray pages = file.pages(); !pages.isEmpty())
            return pages;
    } catch (const DatabaseError &) { // it may still have some
    }
    return pagesWithoutDatabase(path);
}

bool hasWholeSchema(const Database &database) {
    try {
        for (Statement entry(database, "SELECT sql FROM sqlite_schema"); entry.step();)
            (void)entry.utf8(0);
        return true;
    } catch (const DatabaseError &) {
        return false;
    }
}

// The schema comes behind all pages of the file, and the first page leads there.
QByteArray withSchema(QByteArray pages, const QVariantMap &note) {
    Database schema = Database::inMemory();
    schema.execute("PRAGMA writable_schema = ON; CREATE TABLE others(pages)");
    schema.run("INSERT INTO others VALUES(zeroblob(?))", pages.size());
    schema.execute("DELETE FROM sqlite_schema");
    Statement add(schema, "INSERT INTO sqlite_schema VALUES(?, ?, ?, ?, ?)");
    for (const QVariant &entry : note[Entries].toList())
        add.bindList(entry.toList()).run();
    schema.execute("PRAGMA user_version = " + QByteArray::number(note[Version].toInt()));
    const QByteArray made = schema.pages();
    return made.first(PageBytes) + pages.sliced(PageBytes) + made.sliced(pages.size());
}

} // namespace

void noteSchema(const Database &database, const QString &path) {
    const auto change = database.integer("PRAGMA schema_version");
    const QString note = noteOf(path);
    if (!change || PropertyList::readDictionary(note).value(Change) == *change)
        return;
    QVariantList entries;
    for (Statement row(database, "SELECT type, name, tbl_name, rootpage, ifnull(sql, '') FROM sqlite_schema");
         row.step();)
        entries.append(
            QVariant(QVariantList{row.text(0), row.text(1), row.text(2), row.int64(3), row.text(4)}));
    (void)PropertyList::write(note,
                              QVariantMap{{Change, *change},
                                          {Version, *database.integer("PRAGMA user_version")},
                                          {Entries, entries}},
                              PropertyList::Format::Binary);
}

Database readDamagedFile(const QString &path) {
    const QByteArray pages = pagesOf(path);
    Database file = Database::inMemory(pages);
    file.execute("PRAGMA writable_schema = ON");
    const QVariantMap note = PropertyList::readDictionary(noteOf(path));
    if (hasWholeSchema(file) || note.isEmpty() || pages.size() <= PageBytes)
        return file;
    Database mended = Database::inMemory(withSchema(pages, note));
    mended.execute("PRAGMA writable_schema = ON");
    return mended;
}

} // namespace library
