#include "library/synchronization/MissingDisks.h"

#include "library/database/StoredPath.h"
#include "platform/core/Home.h"
#include "platform/core/UserDefaults.h"

#include <QFile>
#include <QFileInfo>
#include <sys/stat.h>

namespace library {

namespace {

QVariant diskAt(const QString &path) {
    struct stat status = {};
    return stat(QFile::encodeName(path).constData(), &status) == 0
               ? QVariant(static_cast<qlonglong>(status.st_dev))
               : QVariant();
}

QVariant diskOf(const QString &folder) {
    return diskAt(Home::path() + folder);
}

// Nothing is mounted there, and of its songs only what has arrived since is left.
bool isBareMountPoint(const QString &folder, const SongFiles &files, const StoredFiles &stored) {
    if (diskOf(folder) !=
        diskAt(QFileInfo(Home::path() + folder).canonicalFilePath() + QStringLiteral("/..")))
        return false;
    qsizetype present = 0;
    qsizetype missing = 0;
    for (const auto &path : stored.keys())
        if (path.startsWith(folder + u'/'))
            ++(files.contains(path) ? present : missing);
    return present < missing;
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

QStringList foldersOfMissingDisks(const QSet<QString> &folders, const SongFiles &files,
                                  const StoredFiles &stored) {
    const auto key = QStringLiteral("DocumentsDisks");
    const QVariantMap before = UserDefaults::value(key).toMap();
    const QSet<QString> withSongs = foldersAbove(files);
    QVariantMap disks;
    QStringList missing;
    for (const QString &folder : folders + QSet<QString>(before.keyBegin(), before.keyEnd())) {
        const QVariant disk = diskOf(folder);
        if (!disk.isValid())
            continue;
        const auto known = before.constFind(folder);
        const bool isOtherDisk = known != before.cend() && *known != disk;
        if (withSongs.contains(folder) && !(isOtherDisk && isBareMountPoint(folder, files, stored))) {
            if (disk != diskOf(StoredPath(folder).folder))
                disks.insert(folder, disk);
        } else if (known != before.cend()) {
            disks.insert(folder, *known);
            if (isOtherDisk)
                missing.append(folder);
        }
    }
    if (disks != before)
        UserDefaults::setValue(key, disks);
    return missing;
}

} // namespace library
