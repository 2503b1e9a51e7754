#include "library/database/Connections.h"
#include "library/database/Shelf.h"
#include "library/database/SongWriter.h"
#include "library/lists/ListManager.h"

namespace {

// Marks what a synchronisation may take away, marks again what is given, and takes away the rest.
void write(ListDbOperator &database, int identity, const QList<MediaItemPtr> &songs,
           const QStringList &folders, bool forceUpdate) {
    library::SongWriter writer(database, identity);
    for (const auto &song : songs)
        writer.replaceSongInfo(*song, forceUpdate);
    for (const auto &folder : folders)
        database.getFolderIdWithValue(folder, identity);
}

void sweep(ListDbOperator &database) {
    database.removeSongs("songvalid <= 0 AND type = 0");
    library::Shelf(database).take("songvalid <= 0 AND type <> 0");
    database.deleteInvalidFolders();
}

} // namespace

bool ListManager::synchronizeSongs(const QList<MediaItemPtr> &songs, const QStringList &folders,
                                   Synchronize what, bool forceUpdate) {
    if (what == Synchronize::Nothing)
        return false;
    return database_->change([&](ListDbOperator &database) {
        if (what != Synchronize::AbsoluteFolders)
            database.markSongs("type = 0");
        const bool withFolders = what != Synchronize::MediaLibrary;
        if (withFolders) {
            database.markSongs("folderid >= 1999999 AND type = 3");
            database.execute("UPDATE folder SET foldervalid = 0 WHERE id >= 2000000 AND appid = 0");
        }
        write(database, ListDbOperator::AbsoluteFolders, songs, withFolders ? folders : QStringList(),
              forceUpdate);
        sweep(database);
        return true;
    });
}

bool ListManager::synchronizeSongs(const QList<MediaItemPtr> &songs, const QStringList &folders,
                                   const APPIdentifierItem &identity, bool forceUpdate) {
    const bool written = database_->change([&](ListDbOperator &database) {
        const int row = database.getAppIdentifierId(identity);
        database.markSongs(
            "type = 1 AND folderid IN (SELECT id FROM folder WHERE id >= 1999999 AND appid = ?)", {row});
        database.run("UPDATE folder SET foldervalid = 0 WHERE id >= 2000000 AND appid = ?", row);
        write(database, row, songs, folders, forceUpdate);
        sweep(database);
        return true;
    });
    if (!written)
        return false;
    // The file gets smaller, if nobody else is busy with it.
    database_->use([](ListDbOperator &database) {
        database.execute("VACUUM");
        return true;
    });
    postAsynNotificationToMainThreadWithChanges(KListMayBeChangeLists | KListMayBeChangeSongs,
                                                ListChangeSubtype::SongsWritten);
    return true;
}

bool ListManager::setAlbumPersistentId(const QList<AlbumArtwork> &albums) {
    const bool written = database_->change([&](ListDbOperator &database) {
        for (const auto &[album, artist, persistentId] : albums)
            database.setAlbumPersistentId(album, artist, persistentId);
        return true;
    });
    if (written)
        postAsynNotificationToMainThreadWithChanges(KListMayBeChangeAlbumIds);
    return written;
}

QMap<QString, APPIdentifierItem> ListManager::dicAppIdentifier() const {
    return database_->use([](ListDbOperator &database) {
        library::Statement rows(database, "SELECT id, bundleid, appuuid, persistentid, persistentidDate"
                                          " FROM appidentifier WHERE id > 0");
        QMap<QString, APPIdentifierItem> identities;
        while (rows.step())
            identities[rows.text(1)] = {rows.integer(0), rows.text(1), rows.text(2),
                                        static_cast<quint64>(rows.int64(3)),
                                        static_cast<quint64>(rows.int64(4))};
        return identities;
    });
}

bool ListManager::updateAppIdentifier(const APPIdentifierItem &identity) {
    return database_->change(
        [&](ListDbOperator &database) { return database.getAppIdentifierId(identity) > 0; });
}
