#include "platform/core/Home.h"

#include <QDir>
#include <QDirIterator>
#include <QFileInfo>
#include <mutex>

namespace {

std::mutex lock; // guards home
QString home;

QString usualHome() {
    const auto chosen = qEnvironmentVariable("ORVAN_HOME");
    if (!chosen.isEmpty())
        return chosen;
    const auto data =
        qEnvironmentVariable("XDG_DATA_HOME", QDir::homePath() + QStringLiteral("/.local/share"));
    return data + QStringLiteral("/orvan");
}

void create(const QString &path) {
    home = QDir::cleanPath(QDir(path).absolutePath());
    for (const auto *folder : {"/Documents", "/Library/Caches"})
        QDir().mkpath(home + QLatin1String(folder));
}

} // namespace

QString Home::path() {
    const std::lock_guard guard(lock);
    if (home.isEmpty())
        create(usualHome());
    return home;
}

QString Home::documents() {
    return path() + QStringLiteral("/Documents");
}
QString Home::library() {
    return path() + QStringLiteral("/Library");
}
QString Home::caches() {
    return path() + QStringLiteral("/Library/Caches");
}

void Home::setPath(const QString &path) {
    const std::lock_guard guard(lock);
    create(path);
}

bool Home::linkDocuments(const QString &folder) {
    const QFileInfo target(folder);
    const auto link = documents();
    if (!target.isDir())
        return false;
    if (target.canonicalFilePath() == QFileInfo(link).canonicalFilePath())
        return true;
    constexpr auto Files = QDir::Files | QDir::Hidden | QDir::System;
    if (QFileInfo(link).isSymLink()) {
        if (!QFile::remove(link))
            return false;
    } else if (QDirIterator(link, Files, QDirIterator::Subdirectories).hasNext() ||
               !QDir(link).removeRecursively()) {
        return false;
    }
    return QFile::link(target.canonicalFilePath(), link);
}
