#include "foundation/storage/LocalStorageSynchronizer.h"

#include "foundation/storage/ServiceConfiguration.h"
#include "foundation/storage/StorageRoots.h"
#include "platform/core/AtomicFile.h"
#include "platform/core/Bundle.h"
#include "platform/core/Home.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/WholeFile.h"

#include <QFileInfo>
#include <QUrl>
#include <mutex>

namespace {

std::mutex lock; // guards the file of external texts

QString backupFolder() {
    return dataFolderPath() + QStringLiteral("/Cache/backLocalStorage/");
}

QString externalStorage() {
    return backupFolder() + QStringLiteral("externalStorage.bak");
}

// As the web engine names a page's storage; null without a page.
QString originName() {
    const QUrl page(ServiceConfiguration::value(QStringLiteral("web.home")));
    if (page.isEmpty())
        return {};
    if (page.isLocalFile())
        return QStringLiteral("file_0");
    return QStringLiteral("%1_%2_%3").arg(page.scheme(), page.host(), QString::number(page.port(0)));
}

// In one step, so that half a file never counts as one.
void copy(const QString &from, const QString &to) {
    // The latest stands beside the file until the engine has closed it, and belongs to no other.
    const auto latest = QStringLiteral("-wal");
    if (QFileInfo::exists(to) || QFileInfo(from + latest).size() > 0)
        return;
    const auto contents = readWhole(from);
    if (contents.isNull() || !ensureDirectoryExists(QFileInfo(to).path()))
        return;
    for (const auto &rest : {latest, QStringLiteral("-shm")})
        QFile::remove(to + rest);
    (void)writeAtomically(to, contents);
}

QVariantMap externalTexts() {
    return KeyedArchive::read(externalStorage()).toMap();
}

} // namespace

QString LocalStorageSynchronizer::activeLocalStorageFileName() {
    const auto name = originName();
    return name.isNull() ? name : Home::caches() + u'/' + name + QStringLiteral(".localstorage");
}

QString LocalStorageSynchronizer::backLocalStorageFileName() {
    const auto name = originName();
    return name.isNull() ? name : backupFolder() + name + QStringLiteral(".localstorage_bak");
}

void LocalStorageSynchronizer::synchroniseLocalStorage() {
    const auto active = activeLocalStorageFileName();
    const auto backup = backLocalStorageFileName();
    if (active.isNull())
        return;
    if (!QFileInfo::exists(active) && !QFileInfo::exists(backup))
        copy(Bundle::pathForResource(QStringLiteral("presetLocalStorage"), QStringLiteral("localstorage")),
             backup);
    copy(active, backup);
    copy(backup, active);
}

void LocalStorageSynchronizer::setExternalStorageData(const QString &text, const QString &key, bool append) {
    if (key.isEmpty())
        return;
    const std::lock_guard guard(lock);
    auto texts = externalTexts();
    texts.insert(key, append ? texts.value(key).toString() + text : text);
    if (ensureDirectoryExists(backupFolder()))
        (void)KeyedArchive::write(externalStorage(), texts);
}

QString LocalStorageSynchronizer::externalStorageDataForKey(const QString &key) {
    const std::lock_guard guard(lock);
    return externalTexts().value(key).toString();
}
