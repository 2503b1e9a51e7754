/*
 * Puts a file in place as a whole: the new contents are written beside the old file, forced to the
 * disk and only then renamed over it.
 */
#include "platform/core/AtomicFile.h"

#include "platform/core/WholeFile.h"

#include <QSaveFile>
#include <QTemporaryFile>
#include <cerrno>
#include <cstdio>
#include <unistd.h>

bool reachesTheDisk(QFileDevice &file) {
    return file.flush() && (fsync(file.handle()) == 0 || errno == EINVAL); // some file systems know no fsync
}

bool writeAtomically(const QString &path, const QByteArray &contents,
                     std::optional<QFile::Permissions> permissions) {
    QSaveFile file(path);
    if (isLeftAlone(path) || !file.open(QIODevice::WriteOnly))
        return false;
    // Comes before the contents, so that these are never in a file with other permissions than
    // asked for.
    if (permissions && !file.setPermissions(*permissions))
        return false;
    return file.write(contents) == contents.size() && reachesTheDisk(file) && file.commit();
}

bool renameOver(const QString &from, const QString &to) {
    return std::rename(QFile::encodeName(from).constData(), QFile::encodeName(to).constData()) == 0;
}

bool hasNoRoom(const QString &folder) {
    constexpr qsizetype Few = 65536;
    QTemporaryFile probe(folder + QStringLiteral("/.room-XXXXXX"));
    // A value left by an earlier call must not pass for a full disk.
    errno = 0;
    // The write may only fill a buffer, so a refusal can come as late as the flush or fsync.
    const bool isWritten = probe.open() && probe.write(QByteArray(Few, '\0')) == Few && reachesTheDisk(probe);
    return !isWritten && (errno == ENOSPC || errno == EDQUOT || errno == EFBIG);
}
