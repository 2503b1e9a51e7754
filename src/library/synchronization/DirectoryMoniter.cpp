/*
 * Turns signals about folders into settled reports. A signal marks its folder as changing and
 * starts looks at it, a second apart, until two in a row agree; then the difference from the last
 * known contents goes to the delegate. A marked folder gets no second series from a signal, and
 * taking the mark away ends a waiting one. start() has to come before folders are added or
 * removed, since it makes the watcher.
 */
#include "library/synchronization/DirectoryMoniter.h"

#include "platform/core/Warning.h"

namespace {

constexpr Milliseconds UntilQuiet = std::chrono::seconds(1);

} // namespace

DirectoryMoniter::DirectoryMoniter(MonitorredDirectory directorys, DirectoryChangedDelegate &delegate,
                                   const DispatchQueue &queue)
    : monitorDirectory_(std::move(directorys)), delegate_(delegate), queue_(queue) {}

void DirectoryMoniter::start() {
    // The callback holds a weak pointer, so it does nothing once the moniter is gone; a shared_ptr
    // has to own the moniter before this call. An empty path means that the disks changed.
    watcher_ = std::make_unique<FolderWatcher>(
        [self = weak_from_this()](const QString &directory) {
            if (const auto moniter = self.lock())
                directory.isEmpty() ? moniter->disksDidChange() : moniter->directoryDidChange(directory);
        },
        queue_);
    // Each folder is watched before it is read, so that a change between the two still brings a
    // signal. What is read becomes the known contents without being reported.
    monitorDirectory_.addMonitorDirectorys(monitorDirectory_.directory(), [this](const QString &directory) {
        watch(directory);
        return contentOfDirectorys_[directory] = visibleContentsOfDirectory(directory);
    });
}

void DirectoryMoniter::addDirectoryToMoniter(const QString &directory) {
    monitorDirectory_.addMonitorDirectorys(directory, [this](const QString &added) {
        if (contentOfDirectorys_.contains(added))
            watcher_->remove(added); // the folder that stood here before
        watch(added);
        const auto contents = visibleContentsOfDirectory(added);
        // With nothing known of the folder, settling reports all its entries as added. The key
        // itself has to exist, or later signals for the folder are ignored.
        contentOfDirectorys_[added].clear();
        changingDirectorys_.insert(added);
        checkChangeAtDirectory(added, contents);
        return contents;
    });
    forgetRemovedDirectorys(); // it may have stood at another place before
}

void DirectoryMoniter::removeDirectoryToMoniter(const QString &directory) {
    monitorDirectory_.removeMonitorDirectorys(directory);
    forgetRemovedDirectorys();
}

void DirectoryMoniter::forgetRemovedDirectorys() {
    // The delegate hears nothing of this. A check still waiting for such a folder finds the mark
    // gone and ends.
    contentOfDirectorys_.removeIf([this](const std::pair<const QString &, QSet<FileAttribute> &> &entry) {
        const QString &directory = entry.first;
        if (monitorDirectory_.containDirectory(directory))
            return false;
        watcher_->remove(directory);
        changingDirectorys_.remove(directory);
        return true;
    });
}

void DirectoryMoniter::watch(const QString &directory) {
    if (!watcher_->add(directory))
        warn("Changes in % will be seen at the next start only", {directory});
}

// A path may lead to another folder now: a mount point's, or one behind a link.
void DirectoryMoniter::disksDidChange() {
    const QString &root = monitorDirectory_.directory();
    // One that was away for a moment only is as it was, but some of its files may have been taken for gone:
    // the whole tree counts as altered.
    FileAttribute tree;
    tree.userAction = FileAttribute::Action::Altered;
    delegate_.didChangeAtDirectory(root, {tree});
    if (!monitorDirectory_.containDirectory(root))
        return addDirectoryToMoniter(root);
    QStringList changed = monitorDirectory_.renewDirectorys();
    for (const auto &[directory, contents] : contentOfDirectorys_.asKeyValueRange()) {
        watcher_->add(directory); // nobody watches a disk that was away
        // One that was empty may have been missing with its disk.
        if (contents.isEmpty() ||
            std::any_of(contents.begin(), contents.end(), [](const auto &entry) { return entry.isLink; }))
            changed.append(directory);
    }
    for (const auto &directory : std::as_const(changed))
        directoryDidChange(directory);
}

void DirectoryMoniter::directoryDidChange(const QString &directory) {
    if (!contentOfDirectorys_.contains(directory) || changingDirectorys_.contains(directory))
        return;
    changingDirectorys_.insert(directory);
    checkChangeAtDirectory(directory, visibleContentsOfDirectory(directory));
}

void DirectoryMoniter::checkChangeAtDirectory(const QString &directory, const QSet<FileAttribute> &contents) {
    // If the looks at 0 s and 1 s differ but those at 1 s and 2 s agree, the folder settles at 2
    // s.
    queue_.after(
        UntilQuiet,
        [self = weak_from_this(), directory, contents] {
            const auto moniter = self.lock();
            if (!moniter || !moniter->changingDirectorys_.contains(directory))
                return;
            moniter->watcher_->add(directory); // another folder of its name may stand there now
            const auto now = visibleContentsOfDirectory(directory);
            if (now == contents)
                moniter->settle(directory, now);
            else
                moniter->checkChangeAtDirectory(directory, now);
        });
}

void DirectoryMoniter::settle(const QString &directory, const QSet<FileAttribute> &contents) {
    // Mark and known contents are brought up to date first, so the delegate finds both current. It
    // is told even when the set of changes is empty.
    changingDirectorys_.remove(directory);
    const auto before = std::exchange(contentOfDirectorys_[directory], contents);
    delegate_.didChangeAtDirectory(directory, changesOfContents(before, contents));
}

QSet<FileAttribute> changesOfContents(const QSet<FileAttribute> &before, const QSet<FileAttribute> &after) {
    QHash<QString, FileAttribute> changes;
    // Removals go in first: from {a, b} to {a rewritten, c}, the new a then replaces the removed
    // one as altered, c is added, and b stays removed.
    for (FileAttribute entry : before - after) {
        entry.userAction = FileAttribute::Action::Removed;
        changes.insert(entry.name, entry);
    }
    for (FileAttribute entry : after - before) {
        entry.userAction =
            changes.contains(entry.name) ? FileAttribute::Action::Altered : FileAttribute::Action::Added;
        changes.insert(entry.name, entry);
    }
    return QSet<FileAttribute>(changes.cbegin(), changes.cend());
}
