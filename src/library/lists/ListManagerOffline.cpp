#include "foundation/files/RaFileManager.h"
#include "foundation/storage/StorageRoots.h"
#include "library/database/Connections.h"
#include "library/lists/ListManager.h"

using library::Statement;

ListPtr ListManager::onlineListWithType(int type, int onlineId) const {
    return database_->use([=](ListDbOperator &database) -> ListPtr {
        Statement row(database,
                      "SELECT id, title, (SELECT count(*) FROM song_in_ollist"
                      " WHERE listid = online_list.id) FROM online_list WHERE sub_id = ? AND type = ?");
        if (!row.bind(onlineId, type).step())
            return nullptr;
        const auto list = std::make_shared<ListTypeNormal>(row.integer(0), row.text(1), row.integer(2), 0,
                                                           ListKind::UserOfflined);
        list->onlineId = onlineId;
        list->onlinemusicType = type;
        return list;
    });
}

ListPtr ListManager::addOnlineList(const QString &title, int onlineId, int type) {
    const bool added = database_->change([&](ListDbOperator &database) {
        database.run("INSERT OR IGNORE INTO online_list(sub_id, type, title) VALUES(?, ?, ?)", onlineId, type,
                     title.isNull() ? QStringLiteral("Unknown") : title);
        return true;
    });
    return added ? onlineListWithType(type, onlineId) : nullptr;
}

bool ListManager::addOnlineMediaItems(const QList<int> &onlineSongIds, const ListTypeNormal &list) {
    return !onlineSongIds.isEmpty() && database_->change([&](ListDbOperator &database) {
        Statement add(database, "INSERT OR IGNORE INTO song_in_ollist(ol_song_id, listid) VALUES(?, ?)");
        for (const int id : onlineSongIds)
            add.bind(id, list.listid).run();
        return true;
    });
}

bool ListManager::removeOnlineMediaItemsInList(const ListTypeNormal &list) {
    const auto files = database_->change([&](ListDbOperator &database) {
        const QByteArray cachedSongs =
            "type IN (4, 5) AND persistent_id IN (SELECT ol_song_id FROM song_in_ollist"
            " GROUP BY ol_song_id HAVING count(DISTINCT listid) = 1 AND min(listid) = ?)";
        Statement rows(database, "SELECT url FROM songinfo WHERE " + cachedSongs);
        QStringList names;
        for (rows.bind(list.listid); rows.step();)
            names.append(rows.text(0));
        database.removeSongs(cachedSongs, {list.listid});
        database.run("DELETE FROM song_in_ollist WHERE listid = ?", list.listid);
        return std::optional(names);
    });
    if (!files)
        return false;
    RaFileManager::removeFilesInclude(dataFolderPath() + QStringLiteral("/User/WebCache"), *files);
    postAsynNotificationToMainThreadWithChanges(KListMayBeChangeSongs);
    return true;
}

bool ListManager::clearUserCache() {
    const bool cleared = database_->change([](ListDbOperator &database) {
        database.removeSongs("type IN (4, 5)");
        return true;
    });
    if (cleared)
        postAsynNotificationToMainThreadWithChanges(KListMayBeChangeSongs);
    return cleared;
}
