/*
 * Lists, measures and creates folders, and works out paths relative to a parent. Sets of file
 * attributes come straight from the system's directory stream, with each entry examined relative
 * to the open folder, while lists of names and of subfolders go through Qt. Sizes are added up by
 * walking down through open descriptors, or through Qt for compiled-in resources. The relative
 * file sets join the two sides: a folder listing supplies the names and the path functions supply
 * what stands before them.
 */
#include "foundation/files/Directories.h"

#include "foundation/files/AudioFileType.h"
#include "platform/core/Home.h"

#include <QDateTime>
#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <algorithm>
#include <cerrno>
#include <cstring>
#include <dirent.h>
#include <fcntl.h>
#include <memory>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// Hidden and System bring in dot files and broken links, which Qt would otherwise pass over.
constexpr QDir::Filters Everything = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;

bool isItselfOrParent(const dirent &entry) {
    return !std::strcmp(entry.d_name, ".") || !std::strcmp(entry.d_name, "..");
}

auto openDirectory(const QString &path) {
    // The pointer closes the stream on every way out. It is null when the folder can't be opened,
    // and closedir isn't called then.
    return std::unique_ptr<DIR, int (*)(DIR *)>(opendir(QFile::encodeName(path).constData()), closedir);
}

// Straight from the system: whole libraries are looked through this way.
QSet<FileAttribute> contents(const QString &path, bool withDirectories) {
    QSet<FileAttribute> entries;
    const auto directory = openDirectory(path);
    if (!directory)
        return entries;
    while (const dirent *entry = readdir(directory.get())) {
        struct stat status = {};
        const int descriptor = dirfd(directory.get());
        // The link itself is examined first, since a followed one would look just like its target.
        // An entry that vanished since readdir is skipped here too.
        if (isItselfOrParent(*entry) || fstatat(descriptor, entry->d_name, &status, AT_SYMLINK_NOFOLLOW) != 0)
            continue;
        const bool isLink = S_ISLNK(status.st_mode);
        // Swaps the link's facts for its target's. With a missing target the call fails and the
        // link's own facts are used, which is why S_ISLNK is let through below.
        if (isLink)
            fstatat(descriptor, entry->d_name, &status, 0);
        const bool isDirectory = S_ISDIR(status.st_mode);
        if (isDirectory && !withDirectories)
            continue;
        // Whoever opens a pipe or a device may wait for ever.
        if (!isDirectory && !S_ISREG(status.st_mode) && !S_ISLNK(status.st_mode))
            continue;
        const auto milliseconds = [](const timespec &time) {
            // Cuts off what is below a millisecond: 2 s and 345678901 ns give 2345.
            return qint64{time.tv_sec} * 1000 + time.tv_nsec / 1000000;
        };
        FileAttribute attribute = {
            .name = QFile::decodeName(entry->d_name), .isDirectory = isDirectory, .isLink = isLink};
        // A folder keeps zeros here, so its entry compares equal in two listings even when
        // something inside it has changed.
        if (!isDirectory) {
            attribute.size = status.st_size;
            attribute.modified = milliseconds(status.st_mtim);
            attribute.changed = milliseconds(status.st_ctim);
            attribute.node = static_cast<qint64>(status.st_ino);
        }
        entries.insert(attribute);
    }
    return entries;
}

// Takes the descriptor over. Works relative to it, so no path can be too long.
quint64 treeSize(int descriptor) {
    // On success the stream owns the descriptor and closedir ends both; on failure it is still
    // ours and has to be closed by hand.
    DIR *directory = fdopendir(descriptor);
    if (!directory) {
        close(descriptor);
        return 0;
    }
    quint64 total = 0;
    while (const dirent *entry = readdir(directory)) {
        struct stat status = {};
        if (isItselfOrParent(*entry) ||
            fstatat(dirfd(directory), entry->d_name, &status, AT_SYMLINK_NOFOLLOW) != 0)
            continue;
        // The sizes of subfolders themselves count as well, but not that of the top folder.
        if (S_ISREG(status.st_mode) || S_ISLNK(status.st_mode) || S_ISDIR(status.st_mode))
            total += static_cast<quint64>(status.st_size);
        if (S_ISDIR(status.st_mode)) {
            // O_NOFOLLOW makes this fail if a link has taken the folder's place since the check
            // above, so the walk stays inside the tree.
            const int inner =
                openat(dirfd(directory), entry->d_name, O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
            // Each level keeps its stream open while the levels below are counted, so depth costs
            // descriptors. A folder that can't be opened adds only its own size.
            if (inner >= 0)
                total += treeSize(inner);
        }
    }
    closedir(directory);
    return total;
}

// The bundle's folders are compiled in: only Qt can open them.
quint64 resourceTreeSize(const QString &directory) {
    quint64 total = 0;
    for (QDirIterator entry(directory, QDir::Files, QDirIterator::Subdirectories); entry.hasNext();)
        total += static_cast<quint64>(entry.nextFileInfo().size());
    return total;
}

QStringList subDirectories(const QString &directory, const QStringList &excluded,
                           QDirIterator::IteratorFlags flags) {
    const auto isExcluded = [&](const QString &path) {
        return std::any_of(excluded.begin(), excluded.end(), [&](const QString &name) {
            // The slash in front makes "Cache" match "/a/Cache" but not "/a/MyCache". An empty
            // name excludes nothing.
            const auto ending = name.startsWith(u'/') ? name : u'/' + name;
            return !name.isEmpty() && path.endsWith(ending);
        });
    };
    QStringList paths;
    for (QDirIterator entry(directory, QDir::Dirs | QDir::NoDotAndDotDot, flags); entry.hasNext();) {
        const auto path = entry.next();
        if (!isExcluded(path))
            paths.append(path);
    }
    return paths;
}

} // namespace

size_t qHash(const FileAttribute &entry, size_t seed) noexcept {
    // Covers every field that the defaulted comparison looks at. Two entries of one name but with
    // different sizes or actions can therefore stand in the same set.
    return qHashMulti(seed, entry.name, entry.size, entry.modified, entry.changed, entry.node,
                      entry.isDirectory, entry.isLink, static_cast<int>(entry.userAction));
}

QStringList directoryEntries(const QString &directory, EntryKind kind) {
    QStringList names;
    for (QDirIterator entry(directory, Everything); entry.hasNext();) {
        const auto info = entry.nextFileInfo();
        // isDir follows links, so a link to a folder counts among the directories. Whatever isn't
        // a folder counts as a file, broken links included.
        if (kind == EntryKind::All || info.isDir() == (kind == EntryKind::Directories))
            names.append(info.fileName());
    }
    return names;
}

QString fileInAnyLetters(const QString &path) {
    const QFileInfo file(path);
    // The exact spelling wins without a look at the folder.
    if (file.isFile())
        return path;
    const auto directory = openDirectory(file.path());
    while (const dirent *entry = directory ? readdir(directory.get()) : nullptr) {
        const QString name = QFile::decodeName(entry->d_name);
        const QString found = file.path() + u'/' + name;
        // When several names differ only in their capitals, the first one that readdir hands out
        // is taken. A folder with a fitting name is passed over.
        if (name.compare(file.fileName(), Qt::CaseInsensitive) == 0 && QFileInfo(found).isFile())
            return found;
    }
    return {};
}

QSet<FileAttribute> contentsOfDirectory(const QString &directory) {
    return contents(directory, true);
}

QSet<FileAttribute> filesOfDirectory(const QString &directory) {
    return contents(directory, false);
}

bool isGone(const QString &path) {
    struct stat status = {};
    // Only these two errors show that nothing is there; after any other, such as a refused
    // permission, the answer stays false.
    if (lstat(QFile::encodeName(path).constData(), &status) == 0 || (errno != ENOENT && errno != ENOTDIR))
        return false;
    const auto folder = path.left(path.lastIndexOf(u'/'));
    // A link that leads nowhere may be waiting for its disk, so a file behind it isn't called
    // gone.
    const bool leadsToNothing = QFileInfo(folder).isSymLink() && !QFileInfo::exists(folder);
    // Climbs until a folder exists that can vouch for the absence. For "/a/b/c" with only "/a"
    // there, "/a/b" is no folder, so it is asked about in turn, and "/a" settles it as gone.
    return folder.isEmpty() || QFileInfo(folder).isDir() || (!leadsToNothing && isGone(folder));
}

quint64 directorySizeInBytes(const QString &directory) {
    if (directory.startsWith(u':'))
        return resourceTreeSize(directory);
    // The top folder may itself be a link and is followed, unlike links met further down.
    const int descriptor = open(QFile::encodeName(directory).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    return descriptor < 0 ? 0 : treeSize(descriptor);
}

bool createDirectory(const QString &path) {
    return QFileInfo::exists(path) || QDir().mkpath(path);
}

bool createSubDirectory(const QString &path, const QString &name) {
    return createDirectory(path + u'/' + name);
}

QString filePathRelateToParentDirectory(const QString &path, const QString &parent) {
    if (parent.isEmpty())
        return path;
    // Goes on searching when a match ends in the middle of a name. With the parent "/home/a", the
    // path "/home/ab/home/a/x" fails at the first match and gives "/x" at the second.
    for (qsizetype start = path.indexOf(parent); start >= 0; start = path.indexOf(parent, start + 1)) {
        const auto rest = path.mid(start + parent.size());
        // A parent with a slash at its end has used that slash up: "/a/" and "/a/b" give "b". The
        // parent's own path gives an empty text.
        if (rest.isEmpty() || rest.startsWith(u'/') || parent.endsWith(u'/'))
            return rest;
    }
    return path;
}

QString filePathRelateToApplicationHome(const QString &path) {
    return filePathRelateToParentDirectory(path, Home::path());
}

QSet<QString> filePathesOfDirectoryRelativeToParentDirectory(const QString &directory,
                                                             const QString &parent) {
    // Worked out once for the folder, then put before each name. When the folder is the parent
    // itself this is empty, and the paths read "/name".
    const auto relative = filePathRelateToParentDirectory(directory, parent);
    QSet<QString> paths;
    for (const auto &file : filesOfDirectory(directory))
        paths.insert(relative + u'/' + file.name);
    return paths;
}

QSet<QString> filePathesOfDirectoryRelativeToParentDirectory(const QString &directory, const QString &parent,
                                                             const QStringList &extensions) {
    QSet<QString> paths = filePathesOfDirectoryRelativeToParentDirectory(directory, parent);
    // An empty list of extensions removes every path; it doesn't mean that all are wanted.
    paths.removeIf(
        [&](const QString &path) { return !extensions.contains(pathExtension(path), Qt::CaseInsensitive); });
    return paths;
}

QStringList subDirectoryWithExcludedDirectorys(const QString &directory, const QStringList &excluded) {
    // Links to folders are listed but not entered, so one that leads back up can't make this run
    // in circles.
    return subDirectories(directory, excluded, QDirIterator::Subdirectories);
}

QStringList formerTwoSubDirectoryWithExcludedDirectory(const QString &directory,
                                                       const QStringList &excluded) {
    return subDirectories(directory, excluded, QDirIterator::NoIteratorFlags);
}
