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
#include <algorithm>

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

// Songs that go, with their file where it goes with them: tracks of a cue sheet may leave others there.
struct Deletion {
    QSet<int> songs;
    QString file;
};

std::vector<Deletion> deletionsOf(ListDbOperator &database, const QList<MediaItemPtr> &songs) {
    QHash<QString, Deletion> deletions;
    for (const auto &song : songs)
        if (song->isLocalFile()) {
            Deletion &deletion = deletions[song->contentOfURL()];
            deletion.file = fileOf(*song);
            if (const auto id = library::findSong(database, *song))
                deletion.songs.insert(*id);
        }
    std::vector<Deletion> all;
    for (auto &&[path, deletion] : deletions.asKeyValueRange()) {
        const auto inFile = library::songsOfFile(database, path);
        const auto stays = [&deleted = deletion.songs](const auto &song) {
            return !deleted.contains(song->songId());
        };
        if (std::ranges::any_of(inFile, stays))
            deletion.file = {};
        all.push_back(deletion);
    }
    return all;
}

// True as well when there is none.
bool discardFile(const QString &file) {
    return !QFileInfo(file).isFile() ||
           (file.startsWith(Home::library() + u'/') ? RaFileManager::removeFileAtPath(file)
                                                    : discardUserFile(file));
}

} // namespace

int ListManager::addNewMediaItem(const MediaItemPtr &song, const APPIdentifierItem *identity,
                                 const ListPtr &list) {
    const int id = !song ? 0 : database_->change([&](ListDbOperator &database) {
        const auto row = identityRow(database, identity);
        if (!row)
            return 0;
        const int written = library::SongWriter(database, *row).replaceSongInfo(*song, song->isLocalFile());
        // A pass that came first may have taken a download for another song.
        if (song->isLocalFile() && song->onlineSongId() > 0)
            library::Shelf(database).take("type = 1 AND persistent_id = 0 AND (folderid, url) ="
                                          " (SELECT folderid, url FROM songinfo WHERE id = ?)",
                                          {written});
        return written;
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
    const auto turn = whileFilesGo();
    auto deletions =
        database_->use([&](ListDbOperator &database) { return std::optional(deletionsOf(database, songs)); });
    if (!deletions)
        return false;
    // The files first: on a full disk this makes room for the library, too.
    const bool areSomeLeft =
        std::erase_if(*deletions, [](const Deletion &deletion) { return !discardFile(deletion.file); }) > 0;
    const bool areRemoved = database_->change([&](ListDbOperator &database) {
        library::Shelf shelf(database);
        for (const auto &[ids, file] : *deletions)
            for (const int song : ids)
                shelf.remove("id = ?", {song});
        return true;
    });
    postAsynNotificationToMainThreadWithChanges(KListMayBeChangeLists | KListMayBeChangeSongs,
                                                ListChangeSubtype::FilesDeleted);
    return areRemoved && !areSomeLeft;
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
