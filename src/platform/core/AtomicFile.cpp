#include "platform/core/AtomicFile.h"

#include <QSaveFile>

bool writeAtomically(const QString &path, const QByteArray &contents,
                     std::optional<QFile::Permissions> permissions) {
    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly))
        return false;
    if (permissions && !file.setPermissions(*permissions))
        return false;
    return file.write(contents) == contents.size() && file.commit();
}
