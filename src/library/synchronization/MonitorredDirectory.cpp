/*
 * Keeps a tree of folders in which a folder is known by its device and inode numbers, not by its
 * path. The walk takes real folders first and links afterwards, so that a folder inside the tree
 * is found by its own path before a link to it is followed. paths_ leads from identity to path,
 * monitorDirectorys_ answers for paths alone, and adding or removing has to change both.
 */
#include "library/synchronization/MonitorredDirectory.h"

#include "platform/core/FileNames.h"

#include <QFile>
#include <QFileInfo>
#include <sys/stat.h>

MonitorredDirectory::MonitorredDirectory(const QString &directory, const QStringList &excludedDirectory)
    : directory_(directory), excludedDirectory_(excludedDirectory) {}

void MonitorredDirectory::addMonitorDirectorys(const QString &directory, const Look &look) {
    // Following a link may bring up further links, which join the end of the list. One that leads
    // back into the tree adds nothing, because add() refuses a folder it already has.
    for (QStringList links = addWithoutLinks(directory, look); !links.isEmpty();)
        links += addWithoutLinks(links.takeFirst(), look);
}

QStringList MonitorredDirectory::addWithoutLinks(const QString &directory, const Look &look) {
    const bool isExcluded = excludedDirectory_.contains(directory);
    QStringList links;
    if (!isExcluded && !add(directory, links))
        return links;
    // An excluded folder is neither added nor shown to the look, yet the walk goes on into its
    // subfolders.
    for (const auto &entry : isExcluded ? visibleContentsOfDirectory(directory) : look(directory)) {
        const auto path = directory + u'/' + entry.name;
        if (entry.isDirectory && entry.isLink)
            links.append(path);
        else if (entry.isDirectory)
            links += addWithoutLinks(path, look);
    }
    return links;
}

bool MonitorredDirectory::add(const QString &directory, QStringList &later) {
    const auto identity = identityOf(directory);
    if (!identity || monitorDirectorys_.contains(directory))
        return false;
    if (const auto known = paths_.constFind(*identity); known != paths_.cend()) {
        if (identityOf(*known) == identity)
            return false;
        later.append(*known); // it has moved, and another folder may have taken its place
        // The copy in the list is passed, since known points to an entry that this call erases.
        removeMonitorDirectorys(later.last());
    }
    // A link out of the tree and to above it would bring in everything that stands there.
    for (auto above = QFileInfo(directory_).canonicalFilePath(); above.size() > 1;) {
        // For "/home/u/Documents" this tests "/home/u", "/home" and "/", then the loop ends.
        above = QFileInfo(above).path();
        if (identityOf(above) == identity)
            return false;
    }
    monitorDirectorys_.insert(directory);
    paths_.insert(*identity, directory);
    return true;
}

void MonitorredDirectory::removeMonitorDirectorys(const QString &directory) {
    // The slash keeps "/a/bc" in place when "/a/b" is removed.
    paths_.removeIf([&](const std::pair<const Identity &, QString &> &entry) {
        return entry.second == directory || entry.second.startsWith(directory + u'/');
    });
    monitorDirectorys_ = QSet<QString>(paths_.cbegin(), paths_.cend());
}

QStringList MonitorredDirectory::renewDirectorys() {
    QStringList renewed;
    QHash<Identity, QString> paths;
    for (const auto &[identity, path] : std::as_const(paths_).asKeyValueRange()) {
        const auto now = identityOf(path);
        if (now != identity) // with none, one of its name may come before anybody looks there
            renewed.append(path);
        // A path without a folder keeps its former identity, so it isn't dropped while its disk is
        // away.
        paths.insert(now.value_or(identity), path);
    }
    paths_ = paths;
    return renewed;
}

// A link gets the identity of the folder it leads to; a file or a missing path has none.
std::optional<MonitorredDirectory::Identity> MonitorredDirectory::identityOf(const QString &directory) {
    struct stat status = {};
    if (stat(QFile::encodeName(directory).constData(), &status) != 0 || !S_ISDIR(status.st_mode))
        return std::nullopt;
    return Identity(status.st_dev, status.st_ino);
}

QSet<FileAttribute> visibleContentsOfDirectory(const QString &directory) {
    QSet<FileAttribute> contents = contentsOfDirectory(directory);
    contents.removeIf([](const FileAttribute &entry) { return isHiddenName(entry.name); });
    return contents;
}
