#include "library/synchronization/MissingDisks.h"

#include "library/database/StoredPath.h"
#include "platform/core/Home.h"
#include "platform/core/UserDefaults.h"

#include <QFile>
#include <sys/stat.h>

namespace library {

namespace {

QVariant diskOf(const QString &folder) {
    struct stat status = {};
    return stat(QFile::encodeName(Home::path() + folder).constData(), &status) == 0
               ? QVariant(static_cast<qlonglong>(status.st_dev))
               : QVariant();
}

QSet<QString> foldersAbove(const SongFiles &files) {
    QSet<QString> folders;
    for (const auto &[path, file] : files.asKeyValueRange())
        for (QString folder = StoredPath(path).folder; !folder.isEmpty() && !folders.contains(folder);
             folder = StoredPath(folder).folder)
            folders.insert(folder);
    return folders;
}

} // namespace

QStringList foldersOfMissingDisks(const QSet<QString> &folders, const SongFiles &files) {
    const auto key = QStringLiteral("DocumentsDisks");
    const QVariantMap before = UserDefaults::value(key).toMap();
    const QSet<QString> withSongs = foldersAbove(files);
    QVariantMap disks;
    QStringList missing;
    for (const QString &folder : folders) {
        const QVariant disk = diskOf(folder);
        if (withSongs.contains(folder)) {
            if (disk != diskOf(StoredPath(folder).folder))
                disks.insert(folder, disk);
        } else if (const auto known = before.constFind(folder); known != before.cend()) {
            disks.insert(folder, *known);
            if (*known != disk)
                missing.append(folder);
        }
    }
    if (disks != before)
        UserDefaults::setValue(key, disks);
    return missing;
}

} // namespace library
