/*
 * Brings one uploaded file into its folder by way of a temporary file. The constructor checks
 * name, kind and room, writing appends, and finishing gives the file its real name. The first
 * failure is kept as a short code; after it, writing and finishing do nothing, so the caller may
 * simply go on.
 */
#include "library/upload/UploadedFile.h"

#include "foundation/files/AudioFileType.h"
#include "foundation/files/Trash.h"
#include "library/synchronization/SongFiles.h"
#include "library/tags/SoundMark.h"
#include "platform/core/AtomicFile.h"
#include "platform/core/FileNames.h"

#include <QDir>
#include <QStorageInfo>
#include <cerrno>

namespace library {

namespace {

constexpr char DiskFull[] = "disk-full";
const QString HiddenName = QStringLiteral(".upload-");

// None for one that leads nowhere or is hidden.
QString safeName(const QString &name) {
    // Without a slash the index is -1 and the whole name stays; "a/b/Song.mp3" gives "Song.mp3".
    const auto last = name.mid(name.lastIndexOf(u'/') + 1);
    if (!isFileName(last) || isHiddenName(last))
        return {};
    const auto extension = pathExtension(last);
    return extension.isEmpty() ? fileNameThatFits(last)
                               : fileNameThatFits(last.chopped(extension.size() + 1), u'.' + extension);
}

// The page offers the same kinds.
bool belongsToMusic(const QString &name) {
    const QString besideSongs[] = {QStringLiteral("cue"), QStringLiteral("lrc"), QStringLiteral("trc")};
    return isSupportedMusicFile(name) || std::ranges::count(besideSongs, pathExtension(name).toLower()) > 0;
}

} // namespace

// The temporary file lies in the target folder itself, so the final rename stays on one file
// system.
UploadedFile::UploadedFile(const QString &folder, const QString &name, qint64 size)
    : folder_(folder),
      name_(fileNameForDiskOf(folder, safeName(name))),
      file_(folder + u'/' + HiddenName + QStringLiteral("XXXXXX")) {
    const qint64 room = QStorageInfo(folder).bytesAvailable(); // -1: unknown
    // fail() judges by errno, and an old ENOSPC left there would pass for a full disk.
    errno = 0;
    if (name_.isEmpty())
        problem_ = "bad-name";
    else if (!belongsToMusic(name_))
        problem_ = "not-music";
    else if (room >= 0 && room < size)
        problem_ = DiskFull;
    else if (!file_.open())
        fail();
}

void UploadedFile::write(QByteArrayView bytes) {
    errno = 0;
    if (problem_.isEmpty() && file_.write(bytes.data(), bytes.size()) != bytes.size())
        fail();
}

void UploadedFile::finish() {
    errno = 0;
    constexpr auto Usual = QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup | QFile::ReadOther;
    if (!problem_.isEmpty())
        return;
    const QString path = folder_ + u'/' + name_;
    // Each step runs only if those before it succeeded, so an older file isn't touched until the
    // new one has its permissions.
    if (reachesTheDisk(file_) && file_.setPermissions(Usual) && makeWay(path) &&
        renameOver(file_.fileName(), path))
        file_.setAutoRemove(false);
    else
        fail();
}

// The older file goes where deleted ones go, unless it has the same song: many albums have a "Track 01.mp3".
bool UploadedFile::makeWay(const QString &path) const {
    // With nothing in the way or the same mark, the rename may go ahead at once. Otherwise the
    // older file must be discarded first, and if that fails the upload fails and the older file
    // keeps its name.
    return !QFileInfo(path).isFile() || soundMark(path) == soundMark(file_.fileName()) ||
           discardUserFile(path);
}

void UploadedFile::fail() {
    // The code is chosen before the removal, which may change errno.
    problem_ = errno == ENOSPC || errno == EDQUOT ? DiskFull : "not-written";
    file_.remove();
}

void UploadedFile::removeLeftovers(const QString &folder) {
    QDir directory(folder);
    // Names that begin with a dot are listed only with the Hidden flag.
    for (const auto &name : directory.entryList({HiddenName + u'*'}, QDir::Files | QDir::Hidden))
        directory.remove(name);
}

} // namespace library
