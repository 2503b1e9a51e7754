#include "library/database/DamagedFile.h"

#include "library/database/Schema.h"
#include "platform/core/PropertyList.h"

#include <QFile>
#include <QtEndian>
#include <cstring>
#include <sqlite3.h>
#include <unistd.h>

namespace library {

namespace {

constexpr qsizetype PageBytes = 4096;

const QString Version = QStringLiteral("version"); // of the schema
const QString Entries = QStringLiteral("entries");
constexpr qsizetype RootPage = 3; // in each

QString noteOf(const QString &path) {
    return path + QStringLiteral(".schema");
}

class Pages {
public:
    explicit Pages(const QString &path) {
        readFile(path);
        readLog(path + QStringLiteral("-wal"));
    }

    [[nodiscard]] const QByteArray &bytes() const noexcept { return bytes_; }
    [[nodiscard]] bool areWhole() const noexcept { return areWhole_; }

private:
    // A file that isn't there is empty.
    static void open(QFile &file) {
        if (!file.open(QIODevice::ReadOnly) && file.exists())
            throw DatabaseError(SQLITE_CANTOPEN, "it can't be opened");
    }

    // Nothing where the disk has lost it.
    std::optional<QByteArray> read(const QFile &file, qint64 from, qsizetype size) {
        QByteArray bytes(size, '\0');
        if (pread(file.handle(), bytes.data(), size, from) >= 0)
            return bytes;
        areWhole_ = false;
        return std::nullopt;
    }

    void put(qint64 from, const QByteArray &page) {
        if (bytes_.size() < from + PageBytes)
            bytes_.append(from + PageBytes - bytes_.size(), '\0');
        std::copy(page.cbegin(), page.cend(), bytes_.begin() + from);
    }

    void readFile(const QString &path) {
        QFile file(path);
        open(file);
        bytes_.reserve(file.size());
        for (qint64 from = 0; from < file.size(); from += PageBytes)
            put(from, read(file, from, PageBytes).value_or(QByteArray()));
    }

    // The log is a row of frames, each with a page as a change has left it. SQLite reads nothing of one in
    // which a page is lost; here the frames behind it count, too.
    void readLog(const QString &path) {
        constexpr qsizetype HeadBytes = 32;
        constexpr qsizetype FrameBytes = 24 + PageBytes;
        QFile log(path);
        open(log);
        const qint64 mostPages = (bytes_.size() + log.size()) / PageBytes;
        QByteArrayList change;
        const auto endChange = [&] {
            for (const QByteArray &frame : std::as_const(change))
                put((number(frame, 0) - 1) * PageBytes, frame.last(PageBytes));
            change.clear();
        };
        QByteArray name;               // behind its end, frames of a former log may be left
        std::optional<QByteArray> sum; // of all frames so far, unless the last one is lost
        if (const auto head = log.size() > 0 ? read(log, 0, HeadBytes) : std::nullopt) {
            name = head->sliced(16, 8);
            sum = head->sliced(24);
        }
        for (qint64 from = HeadBytes; from + FrameBytes <= log.size(); from += FrameBytes) {
            const auto frame = read(log, from, FrameBytes);
            if (!frame) {
                endChange(); // which it may have done
                sum.reset();
                continue;
            }
            const qint64 page = number(*frame, 0);
            const QByteArray itsSum = frame->sliced(16, 8);
            if (page < 1 || page > mostPages || (!name.isEmpty() && name != frame->sliced(8, 8)) ||
                (sum && itsSum != sumOf(*sum, *frame)))
                break; // or it was not written to its end
            name = frame->sliced(8, 8);
            sum = itsSum;
            change.append(*frame);
            if (number(*frame, 4) > 0)
                endChange();
        }
    }

    static qint64 number(const QByteArray &bytes, qsizetype from) {
        return qFromBigEndian<quint32>(bytes.constData() + from);
    }

    // Without the sum itself and the name.
    static QByteArray sumOf(const QByteArray &before, const QByteArray &frame) {
        quint32 sums[] = {qFromBigEndian<quint32>(before.constData()),
                          qFromBigEndian<quint32>(before.constData() + 4)};
        const QByteArray summed = frame.first(8) + frame.last(PageBytes);
        for (qsizetype at = 0; at < summed.size(); at += 8) {
            quint32 words[2];
            std::memcpy(words, summed.constData() + at, sizeof words);
            sums[0] += words[0] + sums[1];
            sums[1] += words[1] + sums[0];
        }
        QByteArray sum(8, '\0');
        qToBigEndian<quint32>(sums, 2, sum.data());
        return sum;
    }

    QByteArray bytes_;
    bool areWhole_ = true;
};

bool isSound(const Database &database) {
    try {
        return database.text("PRAGMA integrity_check(1)") == QStringLiteral("ok");
    } catch (const DatabaseError &error) {
        if (!error.meansDamage())
            throw;
        return false;
    }
}

// False also where that can't be read.
bool finds(const Database &database, const char *query) {
    try {
        return database.exists(query);
    } catch (const DatabaseError &) {
        return false;
    }
}

QVariantMap schemaOf(const Database &database) {
    QVariantList entries;
    for (Statement row(database, "SELECT type, name, tbl_name, rootpage, ifnull(sql, '') FROM sqlite_schema");
         row.step();)
        entries.append(
            QVariant(QVariantList{row.text(0), row.text(1), row.text(2), row.int64(3), row.text(4)}));
    return {{Version, database.integer("PRAGMA user_version").value_or(0)}, {Entries, entries}};
}

// Where no note was made, as by older versions: the first step of the schema has put the songs and their
// lists at the same place in every library, and there they stay.
QVariantMap schemaOfFirstTables(const QByteArray &pages) {
    constexpr qsizetype VersionAt = 60;
    const int version = pages.startsWith("SQLite format 3")
                            ? static_cast<int>(qFromBigEndian<quint32>(pages.constData() + VersionAt))
                            : NewestSchemaVersion - 1; // the newest step does no harm when it is done again
    Database library = Database::inMemory();
    upgradeSchema(library, 1);
    const auto last = library.integer("SELECT max(rootpage) FROM sqlite_schema WHERE type = 'table'");
    upgradeSchema(library, std::min(version, NewestSchemaVersion));
    library.execute("PRAGMA writable_schema = ON");
    library.run("DELETE FROM sqlite_schema WHERE rootpage NOT BETWEEN 1 AND ?", last);
    return schemaOf(library);
}

// The schema comes behind all pages of the file, and the first page leads there.
Database withSchema(QByteArray pages, const QVariantMap &note) {
    const QVariantList entries = note[Entries].toList();
    for (const QVariant &entry : entries) // also behind those that a file lacks which was cut short
        if (const qint64 end = entry.toList()[RootPage].toLongLong() * PageBytes; pages.size() < end)
            pages.append(end - pages.size(), '\0');
    Database schema = Database::inMemory();
    schema.execute("PRAGMA writable_schema = ON; CREATE TABLE others(pages)");
    schema.run("INSERT INTO others VALUES(zeroblob(?))", pages.size());
    schema.execute("DELETE FROM sqlite_schema");
    Statement add(schema, "INSERT INTO sqlite_schema VALUES(?, ?, ?, ?, ?)");
    for (const QVariant &entry : entries)
        add.bindList(entry.toList()).run();
    schema.execute("PRAGMA user_version = " + QByteArray::number(note[Version].toInt()));
    const QByteArray made = schema.pages();
    Database mended =
        Database::inMemory(made.first(PageBytes) + pages.sliced(PageBytes) + made.sliced(pages.size()));
    mended.execute("PRAGMA writable_schema = ON");
    return mended;
}

} // namespace

void noteSchema(const Database &database, const QString &path) {
    const QVariantMap now = schemaOf(database);
    const QString note = noteOf(path);
    if (PropertyList::readDictionary(note) != now)
        (void)PropertyList::write(note, now, PropertyList::Format::Binary);
}

std::optional<Database> readDamagedFile(const QString &path) {
    const Pages pages(path);
    Database file = Database::inMemory(pages.bytes());
    if (pages.areWhole() && isSound(file))
        return std::nullopt;
    file.execute("PRAGMA writable_schema = ON"); // else a file that was cut short isn't read at all
    if (finds(file, "SELECT sum(length(sql)) FROM sqlite_schema")) // all of it can be read
        return file;
    if (const QVariantMap note = PropertyList::readDictionary(noteOf(path)); !note.isEmpty())
        return withSchema(pages.bytes(), note);
    if (finds(file, "SELECT 1 FROM pragma_table_info('songinlist')")) // the last of the first tables
        return file;
    Database mended = withSchema(pages.bytes(), schemaOfFirstTables(pages.bytes()));
    const bool isRight = finds(mended, "SELECT 1 FROM listname WHERE list = 'ListTypeFavorite'");
    return isRight ? std::move(mended) : std::move(file); // which another program may have arranged
}

} // namespace library
