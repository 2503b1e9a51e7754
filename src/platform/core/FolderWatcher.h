#pragma once

#include "platform/core/DispatchQueue.h"

#include <QStringList>
#include <memory>

// Tells that something happened in one of some folders: entries were added, removed, renamed, written or
// changed, or the folder itself went. Sub-folders are folders of their own. Events say that it is time to
// look, not what happened; several may arrive as one. An empty folder says that a disk was mounted or has
// gone, so that any path may lead elsewhere.
class FolderWatcher {
public:
    using Handler = std::function<void(const QString &folder)>;

    // The handler runs on the queue, and not after the watcher is gone, but for a call that is running then.
    explicit FolderWatcher(Handler changed, const DispatchQueue &queue = DispatchQueue::global());
    ~FolderWatcher();
    FolderWatcher(const FolderWatcher &) = delete;
    FolderWatcher &operator=(const FolderWatcher &) = delete;

    bool add(const QString &folder); // false when it can't be watched
    void remove(const QString &folder);

private:
    struct State;
    std::shared_ptr<State> state_;
};
