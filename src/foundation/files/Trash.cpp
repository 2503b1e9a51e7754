#include "foundation/files/Trash.h"

#include "foundation/files/RaFileManager.h"
#include "platform/core/AtomicFile.h"
#include "platform/core/FileNames.h"
#include "platform/core/RunLoop.h"

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>
#include <QStorageInfo>
#include <QUrl>
#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

const QString NoteEnding = QStringLiteral(".trashinfo");

struct stat statusOf(const QString &path) {
    struct stat status = {}; // stays so when there is none
    lstat(QFile::encodeName(path).constData(), &status);
    return status;
}

// Of a disk with many users: an administrator has made it so that none can take what belongs to another.
bool isSharedTrash(const QString &folder) {
    const auto mode = statusOf(folder).st_mode;
    return S_ISDIR(mode) && (mode & S_ISVTX) != 0;
}

// By its note any desktop puts an entry back to where it was. Answers the note's path; null when the trash
// takes nothing, since it belongs to somebody else, can't be made, or has no room for a whole note. Some
// disks give all files to one owner, whoever makes them: the user's own trash has the same as a new note.
QString noteIn(const QString &trash, const QString &name, const QString &origin) {
    for (const char *folder : {"", "/files", "/info"})
        mkdir(QFile::encodeName(trash + folder).constData(), S_IRWXU);
    const QByteArray text = "[Trash Info]\nPath=" + QUrl::toPercentEncoding(origin, "/") + "\nDeletionDate=" +
                            RunLoop::date().toLocalTime().toString(Qt::ISODate).toLatin1() + '\n';
    QByteArray path;
    int note = -1;
    for (int number = 1; note < 0; ++number) {
        const QString entry =
            fileNameThatFits(number == 1 ? name : QString::number(number) + u'-' + name, NoteEnding);
        if (statusOf(trash + "/files/" + entry.chopped(NoteEnding.size())).st_mode != 0)
            continue; // its note is lost
        path = QFile::encodeName(trash + "/info/" + entry);
        note = open(path.constData(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR);
        if (note < 0 && errno != EEXIST)
            return {};
    }
    const bool isOwn = statusOf(QFile::decodeName(path)).st_uid == statusOf(trash).st_uid;
    const bool isWritten = isOwn && write(note, text.constData(), text.size()) == text.size();
    if (close(note) == 0 && isWritten)
        return QFile::decodeName(path);
    unlink(path.constData());
    return {};
}

} // namespace

bool discardUserFile(const QString &path) {
    // The trash notes where a file came from, and Documents may lead elsewhere by the time it is restored.
    const QFileInfo given(QDir::cleanPath(path));
    const auto folder = QFileInfo(given.path()).canonicalFilePath();
    if (folder.isEmpty())
        return false;
    const QString real = folder + u'/' + given.fileName(); // QDir takes a name with a colon first for a path

    const QString data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    QDir().mkpath(data);
    const QString disk = QStorageInfo(folder).rootPath();
    const QString user = QString::number(getuid());
    const QString home = data + "/Trash", shared = disk + "/.Trash";
    QStringList trashes{home, disk + "/.Trash-" + user};
    if (isSharedTrash(shared))
        trashes.insert(1, shared + u'/' + user);
    for (const QString &trash : trashes) {
        // The disk may be mounted elsewhere by then.
        const QString origin = trash == home ? real : QDir(disk).relativeFilePath(real);
        const QString note = noteIn(trash, given.fileName(), origin);
        if (note.isNull())
            continue;
        const QString name = QFileInfo(note).fileName().chopped(NoteEnding.size());
        if (renameOver(real, trash + "/files/" + name))
            return true;
        const int reason = errno;
        QFile::remove(note);
        // Else it is out of reach or not the user's to delete, and stays.
        if (reason != EXDEV && reason != ENOSPC && reason != EDQUOT)
            return false;
    }
    return RaFileManager::removeFileAtPath(real);
}
