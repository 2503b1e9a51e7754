#pragma once

#include "library/synchronization/MonitorredDirectory.h"
#include "platform/core/FolderWatcher.h"

#include <memory>

class DirectoryChangedDelegate {
public:
    // Entries with what became of them. Each folder of the tree is reported by itself.
    virtual void didChangeAtDirectory(const QString &directory, const QSet<FileAttribute> &changes) = 0;

protected:
    ~DirectoryChangedDelegate() = default;
};

// Watches a tree of folders and reports the changes in a folder once it has been quiet for a second
// (debouncing), so that a file is not reported while it is still being copied. Everything runs on one serial
// queue: the delegate is told there, and the moniter used from there.
class DirectoryMoniter : public std::enable_shared_from_this<DirectoryMoniter> {
public:
    DirectoryMoniter(MonitorredDirectory directorys, DirectoryChangedDelegate &delegate,
                     const DispatchQueue &queue);

    // Takes the present contents as known.
    void start();

    // A folder that has come into the tree, with all below it. Its contents are reported as added.
    void addDirectoryToMoniter(const QString &directory);
    void removeDirectoryToMoniter(const QString &directory);

    // The contents of each folder as they were last reported.
    [[nodiscard]] const QHash<QString, QSet<FileAttribute>> &contentOfDirectorys() const noexcept {
        return contentOfDirectorys_;
    }

    // Some folder isn't quiet yet.
    [[nodiscard]] bool isChanging() const noexcept { return !changingDirectorys_.isEmpty(); }

private:
    void disksDidChange();
    void directoryDidChange(const QString &directory);
    void checkChangeAtDirectory(const QString &directory, const QSet<FileAttribute> &contents);
    void settle(const QString &directory, const QSet<FileAttribute> &contents);
    void watch(const QString &directory);
    void forgetRemovedDirectorys();

    MonitorredDirectory monitorDirectory_;
    DirectoryChangedDelegate &delegate_;
    const DispatchQueue queue_;
    QHash<QString, QSet<FileAttribute>> contentOfDirectorys_;
    QSet<QString> changingDirectorys_;
    std::unique_ptr<FolderWatcher> watcher_;
};

// From the old contents to the new. A file that was written anew is one altered entry.
[[nodiscard]] QSet<FileAttribute> changesOfContents(const QSet<FileAttribute> &before,
                                                    const QSet<FileAttribute> &after);
