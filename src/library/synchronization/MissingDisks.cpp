/*
 * Tells folders whose disk is away from folders that have really lost songs. A map from folder to
 * mount point is kept in the user defaults between calls; each call holds it against what is
 * mounted now, answers the folders left without their disk and writes the map back if it differs.
 */
#include "library/synchronization/MissingDisks.h"

#include "foundation/files/Directories.h"
#include "platform/core/Home.h"
#include "platform/core/UserDefaults.h"

#include <QFile>
#include <QFileInfo>
#include <QStorageInfo>
#include <algorithm>
#include <optional>
#include <sys/stat.h>

namespace library {

namespace {

QString mountPointOf(const QString &path) {
    return QStorageInfo(path).rootPath();
}

std::optional<dev_t> deviceOf(const QString &path) {
    struct stat status = {};
    return stat(QFile::encodeName(path).constData(), &status) == 0 ? std::optional(status.st_dev)
                                                                   : std::nullopt;
}

bool isOnDiskOfItsOwn(const QString &folder) {
    const auto device = deviceOf(Home::path() + folder);
    // stat follows links, so a link to a folder on another disk counts as well.
    return device && device != deviceOf(Home::path() + StoredPath(folder).folder);
}

bool leadsTo(const QString &folder, const QString &place) {
    // The added slashes keep "/media/ab" from passing for a place below "/media/a".
    return (QFileInfo(Home::path() + folder).canonicalFilePath() + u'/').startsWith(place + u'/');
}

// Asked of the disk itself: what was last seen there may be older than the disk's going.
bool lacksSongs(const QString &folder, const StoredFiles &stored) {
    const auto paths = stored.asKeyValueRange();
    return std::any_of(paths.begin(), paths.end(), [&](const auto &file) {
        return file.first.startsWith(folder + u'/') && isGone(Home::path() + file.first);
    });
}

} // namespace

QStringList foldersOfMissingDisks(const QSet<QString> &folders, const StoredFiles &stored) {
    const auto key = QStringLiteral("DocumentsDisks");
    const QVariantMap before = UserDefaults::value(key).toMap();
    QVariantMap disks; // folders with the mount points of their disks
    QStringList missing;
    for (const QString &folder : folders + QSet<QString>(before.keyBegin(), before.keyEnd())) {
        const QString disk = before.value(folder).toString();
        // If "/media/usb" was remembered and its mount point is now "/", nothing is mounted there.
        // The songs are asked for last, as that may take a look at the disk for each.
        if (!disk.isEmpty() && leadsTo(folder, disk) && mountPointOf(disk) != disk &&
            lacksSongs(folder, stored)) {
            missing.append(folder);
            // The old mount point is kept, so that the next call still knows the folder as
            // missing.
            disks.insert(folder, disk);
        } else if (isOnDiskOfItsOwn(folder)) {
            disks.insert(folder, mountPointOf(Home::path() + folder));
        }
    }
    if (disks != before)
        UserDefaults::setValue(key, disks);
    return missing;
}

} // namespace library
