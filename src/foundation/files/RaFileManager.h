#pragma once

#include <QString>
#include <QStringList>

// Removes and renames files. Names are plain file names: one that would lead out of its folder is refused.
namespace RaFileManager {

// A file of that many zero bytes, in place of whatever file stood there.
bool createFixedSizeTmpFile(const QString &path, qint64 fileSize);
// True when something stands at the path already; else makes an empty file.
bool createFileAtFilepath(const QString &path);

// False when there is nothing to remove. A folder goes with all it holds, a link without what it points to.
bool removeFileAtPath(const QString &path);
bool removeFold(const QString &path); // only a folder

// These answer what was not removed.
QStringList removeFilesAtPath(const QStringList &paths);
QStringList removeFilesInclude(const QString &directory, const QStringList &names);
// Removes what ends with "tmp" except the whole paths to keep.
QStringList removeFilesExclude(const QString &directory, const QStringList &pathsToKeep);

// Never replaces another file.
bool renameFilePath(const QString &path, const QString &newFileName);

} // namespace RaFileManager
