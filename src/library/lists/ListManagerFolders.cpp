/*
 * Creates, renames and deletes folders that are addressed by their path, always among the
 * OwnFolders of ListDbOperator. The work runs inside database_->change, and only when that yields
 * true is the main thread notified, so listeners hear of no change that was refused.
 */
#include "library/database/Connections.h"
#include "library/lists/ListManager.h"

bool ListManager::addFolder(const QString &path) {
    return addFolders({path});
}

bool ListManager::addFolders(const QStringList &paths) {
    const bool added = !paths.isEmpty() && database_->change([&](ListDbOperator &database) {
        for (const auto &path : paths)
            database.getFolderIdWithValue(path, ListDbOperator::OwnFolders);
        return true;
    });
    if (added)
        postAsynNotificationToMainThreadWithChanges(KListMayBeChangeLists, ListChangeSubtype::Created);
    return added;
}

bool ListManager::renameFolder(const ListPtr &folder, const QString &newPath) {
    const bool renamed = folder && !newPath.isEmpty() && database_->change([&](ListDbOperator &database) {
        database.renameFolderName(newPath, folder->listName, ListDbOperator::OwnFolders);
        return true;
    });
    if (renamed) {
        // The caller's object takes the new path only now, because the statement above still finds
        // the folder by its old listName.
        folder->listName = newPath;
        postAsynNotificationToMainThreadWithChanges(KListMayBeChangeLists | KListMayBeChangeRenamed);
    }
    return renamed;
}

bool ListManager::deleteFolder(const ListPtr &folder) {
    return folder && deleteFolderByName(folder->listName);
}

// An empty path is refused before the database is touched, and then no notification goes out.
bool ListManager::deleteFolderByName(const QString &path) {
    const bool deleted = !path.isEmpty() && database_->change([&](ListDbOperator &database) {
        database.deleteFolderByFolderName(path, ListDbOperator::OwnFolders);
        return true;
    });
    if (deleted)
        postAsynNotificationToMainThreadWithChanges(KListMayBeChangeLists | KListMayBeChangeFolderDeleted);
    return deleted;
}
