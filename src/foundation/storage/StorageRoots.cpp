/*
 * Builds the paths of the application's folders, makes them and marks them for backup. The paths
 * are worked out anew on each call, so userFolderPath follows a change of the logged-in user.
 */
#include "foundation/storage/StorageRoots.h"

#include "foundation/FoundationServices.h"
#include "platform/core/Home.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <sys/xattr.h>

QString documentsDirectoryPath() {
    return Home::documents();
}

QString dataFolderPath() {
    return Home::library() + QStringLiteral("/ORVAN");
}

QString userFolderPath() {
    const auto path =
        dataFolderPath() + QStringLiteral("/User/") + QString::number(foundationServices().loggedInUser());
    ensureDirectoryExists(path);
    return path;
}

bool ensureDirectoryExists(const QString &path) {
    return QDir().mkpath(path);
}

bool excludeFromBackup(const QString &path) {
    constexpr char Mark = 1;
    // What a link leads to is the user's own, and so are its backups.
    return QFileInfo(path).isSymLink() || !QFile::exists(path) ||
           setxattr(QFile::encodeName(path).constData(), "user.com.apple.MobileBackup", &Mark, sizeof Mark,
                    0) == 0;
}

void setupStorageDirectories() {
    // The folder has to exist before it is marked: excludeFromBackup returns true for a missing
    // path without marking anything.
    ensureDirectoryExists(dataFolderPath());
    excludeFromBackup(dataFolderPath());
    excludeFromBackup(documentsDirectoryPath());
}
