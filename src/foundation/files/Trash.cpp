#include "foundation/files/Trash.h"

#include "foundation/files/RaFileManager.h"

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>

bool discardUserFile(const QString &path) {
    // The trash notes where a file came from, and Documents may lead elsewhere by the time it is restored.
    const QFileInfo given(QDir::cleanPath(path));
    const auto folder = QFileInfo(given.path()).canonicalFilePath();
    if (folder.isEmpty())
        return false;
    const auto real = QDir(folder).filePath(given.fileName());
    // Qt makes the trash there, but not the folder itself.
    QDir().mkpath(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation));
    return QFile::moveToTrash(real) || RaFileManager::removeFileAtPath(real);
}
