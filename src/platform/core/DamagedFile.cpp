#include "platform/core/DamagedFile.h"

#include <QDebug>
#include <QFile>
#include <QFileInfo>

void setDamagedFileAside(const QString &path) {
    if (QFileInfo(path).size() <= 0)
        return;
    if (!QFile(path).open(QIODevice::ReadOnly))
        return qWarning("%s can't be read.", qUtf8Printable(path));
    const auto aside = path + QStringLiteral(".damaged");
    QFile::remove(aside);
    if (QFile::rename(path, aside))
        qWarning("%s is damaged; it was kept as %s.", qUtf8Printable(path), qUtf8Printable(aside));
    else
        qWarning("%s is damaged.", qUtf8Printable(path));
}
