#pragma once

#include "foundation/files/Directories.h"

#include <QHash>
#include <QStringList>
#include <functional>

// Which folders are watched: a tree without the excluded folders themselves. A link counts as the folder that
// it leads to, and each folder is there once, however many ways lead to it.
class MonitorredDirectory {
public:
    explicit MonitorredDirectory(const QString &directory, const QStringList &excludedDirectory = {});

    [[nodiscard]] const QString &directory() const noexcept { return directory_; }

    // Adds a folder of the tree, and those below it that the look into each folder brings up.
    using Look = std::function<QSet<FileAttribute>(const QString &directory)>;
    void addMonitorDirectorys(const QString &directory, const Look &look);
    void removeMonitorDirectorys(const QString &directory); // with all below it
    QStringList renewDirectorys(); // answers those that are other folders than before
    [[nodiscard]] bool containDirectory(const QString &directory) const {
        return monitorDirectorys_.contains(directory);
    }

private:
    using Identity = std::pair<quint64, quint64>; // of the folder itself, on its disk

    // Answers what is added after all others: the links among the folders below, and the places that moved
    // folders have left.
    QStringList addWithoutLinks(const QString &directory, const Look &look);
    bool add(const QString &directory, QStringList &later);
    static std::optional<Identity> identityOf(const QString &directory);

    const QString directory_;
    const QStringList excludedDirectory_;
    QSet<QString> monitorDirectorys_;
    QHash<Identity, QString> paths_;
};

// What the user sees in a folder.
[[nodiscard]] QSet<FileAttribute> visibleContentsOfDirectory(const QString &directory);
