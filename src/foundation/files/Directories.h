#pragma once

#include <QList>
#include <QSet>
#include <QString>
#include <QStringList>

// One entry of a folder, as it stands there or as a change to it.
struct FileAttribute {
    enum class Action { None = 0, Added = 1, Removed = 2, Altered = 3 };

    QString name;
    qint64 size = 0;          // of files
    qint64 modified = 0;      // files: milliseconds since 1970
    qint64 changed = 0;       // the same, for a new name too
    qint64 node = 0;          // the file's own number on its disk
    bool isDirectory = false; // links stand for what they lead to
    bool isLink = false;
    Action userAction = Action::None;

    bool operator==(const FileAttribute &) const = default;
};
[[nodiscard]] size_t qHash(const FileAttribute &entry, size_t seed = 0) noexcept;

enum class EntryKind { All = 0, Files = 1, Directories = 2 };
[[nodiscard]] QStringList directoryEntries(const QString &directory, EntryKind kind);

// The file at the path, else one whose name there has only other capitals, as many disks give them. Empty
// without any.
[[nodiscard]] QString fileInAnyLetters(const QString &path);

[[nodiscard]] QSet<FileAttribute> contentsOfDirectory(const QString &directory);
[[nodiscard]] QSet<FileAttribute> filesOfDirectory(const QString &directory);

// Whether the path is known not to exist. False for an unmounted disk or an unreadable folder, where nobody
// can tell.
[[nodiscard]] bool isGone(const QString &path);

// What the files in a folder take up, recursively; links count themselves, not what they point to.
[[nodiscard]] quint64 directorySizeInBytes(const QString &directory);

// True when something stands at the path already.
bool createDirectory(const QString &path);
bool createSubDirectory(const QString &path, const QString &name);

// The part of the path after the parent's, beginning with "/"; the whole path when it isn't below the parent.
// The parent may stand anywhere in it, since a home can be reached through several roots.
[[nodiscard]] QString filePathRelateToParentDirectory(const QString &path, const QString &parent);
[[nodiscard]] QString filePathRelateToApplicationHome(const QString &path);

// The folder's files as paths relative to the parent (an empty one leaves them whole); with extensions given,
// only files that have one of them, in any case.
[[nodiscard]] QSet<QString> filePathesOfDirectoryRelativeToParentDirectory(const QString &directory,
                                                                           const QString &parent);
[[nodiscard]] QSet<QString> filePathesOfDirectoryRelativeToParentDirectory(const QString &directory,
                                                                           const QString &parent,
                                                                           const QStringList &extensions);

// The paths of all visible folders below this one. A folder whose path ends with an excluded name or path is
// left out, those below it are not.
[[nodiscard]] QStringList subDirectoryWithExcludedDirectorys(const QString &directory,
                                                             const QStringList &excluded = {});
// The same, but only the folders directly in this one.
[[nodiscard]] QStringList formerTwoSubDirectoryWithExcludedDirectory(const QString &directory,
                                                                     const QStringList &excluded = {});
