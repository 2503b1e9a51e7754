/*
 * Creates, removes and renames files and reports failure by the return value alone. All removals
 * end in removeFileAtPath, and a bare name from the caller has to pass isFileName before it is
 * joined to a folder.
 */
#include "foundation/files/RaFileManager.h"

#include "foundation/files/Directories.h"
#include "platform/core/FileNames.h"

#include <QFile>
#include <QFileInfo>
#include <filesystem>

bool RaFileManager::createFixedSizeTmpFile(const QString &path, qint64 fileSize) {
    QFile file(path);
    // A negative size is refused before the file is opened, since opening with Truncate would
    // already have emptied it.
    return fileSize >= 0 && file.open(QIODevice::WriteOnly | QIODevice::Truncate) && file.resize(fileSize);
}

bool RaFileManager::createFileAtFilepath(const QString &path) {
    return QFileInfo::exists(path) || QFile(path).open(QIODevice::ReadWrite); // which never empties one
}

bool RaFileManager::removeFileAtPath(const QString &path) {
    std::error_code error;
    // With nothing at the path, remove_all gives 0 and no error, so only the count tells that case
    // apart.
    const auto removed = std::filesystem::remove_all(QFile::encodeName(path).toStdString(), error);
    return !path.isEmpty() && !error && removed > 0;
}

bool RaFileManager::removeFold(const QString &path) {
    const QFileInfo info(path);
    // isDir is true for a link to a folder as well, so links are ruled out separately.
    return info.isDir() && !info.isSymLink() && removeFileAtPath(path);
}

QStringList RaFileManager::removeFilesAtPath(const QStringList &paths) {
    QStringList left;
    for (const auto &path : paths)
        if (!removeFileAtPath(path))
            left.append(path);
    return left;
}

QStringList RaFileManager::removeFilesInclude(const QString &directory, const QStringList &names) {
    QStringList left;
    for (const auto &name : names)
        if (!isFileName(name) || !removeFileAtPath(directory + u'/' + name))
            left.append(name);
    return left;
}

QStringList RaFileManager::removeFilesExclude(const QString &directory, const QStringList &pathsToKeep) {
    QStringList left;
    for (const auto &name : directoryEntries(directory, EntryKind::All)) {
        const auto path = directory.endsWith(u'/') ? directory + name : directory + u'/' + name;
        // Paths are compared as text, so one to keep must be spelt just as it is joined above.
        if (name.endsWith(u"tmp") && !pathsToKeep.contains(path) && !removeFileAtPath(path))
            left.append(name);
    }
    return left;
}

bool RaFileManager::renameFilePath(const QString &path, const QString &newFileName) {
    return isFileName(newFileName) && QFile::rename(path, QFileInfo(path).path() + u'/' + newFileName);
}
