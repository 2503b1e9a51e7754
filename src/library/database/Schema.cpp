/*
 * Brings a database up to date by numbered SQL scripts from the program's resources, one
 * transaction for each. The number of the last step done is kept in user_version.
 */
#include "library/database/Schema.h"

#include <QDir>
#include <QFile>
#include <atomic>

namespace library {

namespace {

int versionOf(Database &database) {
    return static_cast<int>(database.integer("PRAGMA user_version").value_or(0));
}

QByteArray stepTo(int version) {
    // Version 7 is read from 07.sql. The new number is set by the same text, so it is committed
    // together with the step.
    QFile file(QStringLiteral(":/schema/%1.sql").arg(version, 2, 10, QLatin1Char('0')));
    if (!file.open(QIODevice::ReadOnly))
        qFatal("The program lacks schema step %d", version);
    return file.readAll() + "PRAGMA user_version = " + QByteArray::number(version) + ';';
}

void announceNewerVersion() {
    static std::atomic_flag announced;
    if (!announced.test_and_set())
        Notices::NotificationDatabaseVersionTooHigh.post();
}

} // namespace

int newestSchemaVersion() {
    // The entries are just counted, so steps must be numbered from 1 without a gap, and nothing
    // else may lie there.
    static const int newest = static_cast<int>(QDir(QStringLiteral(":/schema")).count());
    return newest;
}

void upgradeSchema(Database &database, int version) {
    while (versionOf(database) < version) {
        Transaction step(database);
        // Another connection may have done it while this one waited.
        const int present = versionOf(database);
        if (present < version)
            database.execute(stepTo(present + 1).constData());
        step.commit();
    }
    if (versionOf(database) > newestSchemaVersion())
        announceNewerVersion();
}

} // namespace library
