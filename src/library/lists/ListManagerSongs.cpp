#include "foundation/files/RaFileManager.h"
#include "foundation/files/Trash.h"
#include "library/database/Connections.h"
#include "library/database/Shelf.h"
#include "library/database/SongWriter.h"
#include "library/lists/ListManager.h"
#include "library/lists/SongQuery.h"
#include "platform/core/Home.h"
#include "platform/core/RunLoop.h"

#include <QDir>
#include <QFileInfo>

namespace {

// The folders that a song's file belongs to: those of this application unless another is named, which the
// library must know already.
std::optional<int> identityRow(ListDbOperator &database, const APPIdentifierItem *identity) {
    if (!identity)
        return ListDbOperator::OwnFolders;
    const auto row =
        database.integer("SELECT id FROM appidentifier WHERE bundleid = ?", identity->bundleIdentifier);
    return row ? std::optional(static_cast<int>(*row)) : std::nullopt;
}

// Null when a stored path leads out of the application's home.
QString fileOf(const MediaItem &song) {
    const auto path = QDir::cleanPath(song.absoluteUrl().toLocalFile());
    return !song.isUUIdFolderLocated() || path.startsWith(Home::path() + u'/') ? path : QString();
}

QStringList removeSongsWithFiles(ListDbOperator &database, const QList<MediaItemPtr> &songs) {
    library::Shelf shelf(database);
    QStringList files;
    for (const auto &song : songs) {
        if (!song->isLocalFile())
            continue;
        if (const auto id = library::findSong(database, *song))
            shelf.remove("id = ?", {*id});
        // Tracks of a cue sheet share a file: it goes with the last of them.
        if (library::songsOfFile(database, song->contentOfURL()).isEmpty())
            files.append(fileOf(*song));
    }
    return files;
}

} // namespace

int ListManager::addNewMediaItem(const MediaItemPtr &song, const APPIdentifierItem *identity,
                                 const ListPtr &list) {
    const int id = !song ? 0 : database_->change([&](ListDbOperator &database) {
        const auto row = identityRow(database, identity);
        return row ? library::SongWriter(database, *row).replaceSongInfo(*song, false) : 0;
    });
    if (!id)
        return 0;
    postAsynNotificationToMainThreadWithChanges(
        list ? KListMayBeChangeSongs : KListMayBeChangeSongs | KListMayBeChangeLists,
        ListChangeSubtype::SongsWritten, QVariant::fromValue(song->persistentID().value_or(0)));
    return !list || addMediaItemWithId(id, list) ? id : 0;
}

bool ListManager::addNewMediaItems(const QList<MediaItemPtr> &songs, const APPIdentifierItem *identity) {
    const bool added = songs.isEmpty() || database_->change([&](ListDbOperator &database) {
        const auto row = identityRow(database, identity);
        if (!row)
            return false;
        library::SongWriter writer(database, *row);
        for (const auto &song : songs)
            writer.replaceSongInfo(*song, false);
        return true;
    });
    if (added && !songs.isEmpty())
        postAsynNotificationToMainThreadWithChanges(KListMayBeChangeLists | KListMayBeChangeSongs,
                                                    ListChangeSubtype::SongsWritten);
    return added;
}

bool ListManager::updateSongInfo(const MediaItemPtr &song, const APPIdentifierItem *identity) {
    const bool updated = song && database_->change([&](ListDbOperator &database) {
        const auto row = identityRow(database, identity);
        return row && library::SongWriter(database, *row).replaceSongInfo(*song, true) > 0;
    });
    if (updated)
        postAsynNotificationToMainThreadWithChanges(KListMayBeChangeSongInfo, ListChangeSubtype::None,
                                                    QVariant::fromValue(song));
    return updated;
}

bool ListManager::updateSongInfo(int songId, bool embeddedPictureExists) {
    return database_->change([&](ListDbOperator &database) {
        database.run("UPDATE songinfo SET embedpic = ? WHERE id = ?", embeddedPictureExists, songId);
        return true;
    });
}

bool ListManager::updateMediaItem(const MediaItemPtr &song) {
    const bool updated = song && database_->change([&](ListDbOperator &database) {
        database.countPlay(song->songId());
        database.run("UPDATE songinfo SET beginpos = ?1, duration = ?2, identifier = ?3 WHERE id = ?4"
                     " AND (beginpos, duration, identifier) IS NOT (?1, ?2, ?3)",
                     song->beginPos(), song->duration(), song->identifier(), song->songId());
        return true;
    });
    if (updated)
        postAsynNotificationToMainThreadWithChanges(KListMayBeChangePlayRecord, ListChangeSubtype::None,
                                                    QVariant::fromValue(song));
    return updated;
}

bool ListManager::deleteSongFileByMediaItemOrPath(const QList<MediaItemPtr> &songs) {
    const auto files = database_->change(
        [&](ListDbOperator &database) { return std::optional(removeSongsWithFiles(database, songs)); });
    if (!files)
        return false;
    // Only now that the songs are gone for certain.
    bool allAreGone = true;
    for (const auto &file : *files)
        if (QFileInfo(file).isFile())
            allAreGone &= file.startsWith(Home::library() + u'/') ? RaFileManager::removeFileAtPath(file)
                                                                  : discardUserFile(file);
    postAsynNotificationToMainThreadWithChanges(KListMayBeChangeLists | KListMayBeChangeSongs,
                                                ListChangeSubtype::FilesDeleted);
    return allAreGone;
}

bool ListManager::deleteSongFileByMediaItemOrPath(const QStringList &paths) {
    const auto songs = database_->use([&](ListDbOperator &database) {
        QList<MediaItemPtr> found;
        for (const auto &path : paths)
            found += library::songsOfFile(database, path);
        return std::optional(found);
    });
    return songs && deleteSongFileByMediaItemOrPath(*songs);
}
