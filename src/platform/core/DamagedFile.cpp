/*
 * Renames a file that has content and can be opened, with a warning whether or not that works.
 */
#include "platform/core/DamagedFile.h"

#include "platform/core/Warning.h"

#include <QFile>
#include <QFileInfo>

void setDamagedFileAside(const QString &path) {
    if (QFileInfo(path).size() <= 0)
        return;
    WarningValue file(path);
    file.harmless = QFileInfo(path).fileName();
    if (!QFile(path).open(QIODevice::ReadOnly))
        return warn("% can't be read.", {file});
    const auto aside = path + QStringLiteral(".damaged");
    // QFile::rename doesn't overwrite, so an earlier copy has to go first.
    QFile::remove(aside);
    if (QFile::rename(path, aside))
        warn("% is damaged; it was kept as %.", {file, aside});
    else
        warn("% is damaged.", {file});
}
