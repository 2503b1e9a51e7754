#include "foundation/files/Directories.h"
#include "library/database/Connections.h"
#include "library/database/Shelf.h"
#include "library/database/SongWriter.h"
#include "library/lists/ListManager.h"
#include "library/lists/SongQuery.h"
#include "platform/core/Home.h"

#include <QFileInfo>

using library::StoredPath;

namespace {

// Marks the songs of files to take away those that aren't written anew, all at once.
class SongMarks {
public:
    explicit SongMarks(ListDbOperator &database)
        : database_(database),
          mark_(database, "UPDATE songinfo SET songvalid = 0 WHERE url = ? AND folderid IN"
                          " (SELECT id FROM folder WHERE folder = ? AND appid = 1)") {}

    void add(const QString &path) {
        const StoredPath place(path);
        mark_.bind(place.name, place.folder).run();
        hasAny_ |= database_.changedRows() > 0;
    }
    void removeSongs() {
        if (hasAny_)
            database_.removeSongs("songvalid = 0");
    }

private:
    ListDbOperator &database_;
    library::Statement mark_;
    bool hasAny_ = false;
};

} // namespace

std::optional<bool> ListManager::followDocumentsLink() {
    const QFileInfo documents(Home::documents());
    const QString target = documents.isSymLink() ? documents.symLinkTarget() : QString();
    const auto hasChanged = database_->use(
        [&](ListDbOperator &database) { return std::optional(library::shelf::target(database) != target); });
    if (hasChanged != true)
        return hasChanged;
    return database_->change([&](ListDbOperator &database) {
        library::shelf::changeTarget(database, target);
        return std::optional(true);
    });
}

std::optional<QHash<QString, ListManager::StoredFile>> ListManager::storedFiles() const {
    return database_->use([](ListDbOperator &database) {
        library::Names folders(database, "folder", "folder");
        library::Statement rows(database, "SELECT folderid, url, size, time_modified FROM songinfo"
                                          " WHERE type = 1");
        QHash<QString, StoredFile> files;
        while (rows.step())
            files.insert(folders[rows.int64(0)] + u'/' + rows.text(1), {rows.int64(2), rows.int64(3)});
        return std::optional(files);
    });
}

bool ListManager::replaceSongsOfFiles(const QList<MediaItemPtr> &songs) {
    const bool written = database_->change([&](ListDbOperator &database) {
        library::SongWriter writer(database, ListDbOperator::OwnFolders);
        SongMarks marks(database);
        QString file;
        for (const auto &song : songs) {
            if (const auto path = song->contentOfURL(); path != file)
                marks.add(file = path);
            writer.replaceSongInfo(*song, true);
        }
        marks.removeSongs();
        return true;
    });
    if (written)
        postAsynNotificationToMainThreadWithChanges(KListMayBeChangeLists | KListMayBeChangeSongs,
                                                    ListChangeSubtype::SongsWritten);
    return written;
}

bool ListManager::moveSongFiles(const QMap<QString, QString> &paths) {
    const bool moved = database_->change([&](ListDbOperator &database) {
        QHash<QString, int> folders; // the table has no index for their paths
        const auto rowOf = [&](const QString &folder) {
            int &row = folders[folder];
            return row ? row : row = database.getFolderIdWithValue(folder, ListDbOperator::OwnFolders);
        };
        for (const auto &[oldPath, newPath] : paths.asKeyValueRange()) {
            const StoredPath from(oldPath), to(newPath);
            // A song without a title is called by its file's name: the file is to be read again.
            if (database.moveSongs(rowOf(from.folder), from.name, rowOf(to.folder), to.name))
                database.run("UPDATE songinfo SET time_modified = 0 WHERE folderid = ? AND url = ?",
                             rowOf(to.folder), to.name);
        }
        return true;
    });
    if (moved)
        postAsynNotificationToMainThreadWithChanges(KListMayBeChangeLists | KListMayBeChangeSongs);
    return moved;
}

bool ListManager::removeSongsOfMissingFiles(const QStringList &paths) {
    if (!QFileInfo(Home::documents()).isDir())
        return false;
    QStringList gone;
    for (const auto &path : paths)
        if (isGone(Home::path() + path))
            gone.append(path);
    const bool removed = database_->change([&](ListDbOperator &database) {
        SongMarks marks(database);
        for (const auto &path : gone)
            marks.add(path);
        marks.removeSongs();
        return true;
    });
    if (removed && !gone.isEmpty())
        postAsynNotificationToMainThreadWithChanges(KListMayBeChangeLists | KListMayBeChangeSongs,
                                                    ListChangeSubtype::SongsWritten);
    return removed;
}

bool ListManager::synchronizeFolders(const QSet<QString> &paths) {
    static const QByteArray known =
        QByteArrayLiteral("SELECT id, folder, NOT EXISTS (SELECT 1 FROM songinfo WHERE folderid = folder.id)"
                          " FROM folder WHERE appid = 1 AND id NOT IN ") +
        ListDbOperator::FixedFolders;
    QSet<QString> missing = paths;
    QList<int> left;
    const bool isRead = database_->use([&](ListDbOperator &database) {
        missing.remove(*database.text("SELECT folder FROM folder WHERE id = 2100000"));
        for (library::Statement rows(database, known); rows.step();)
            if (!missing.remove(rows.text(1)) && rows.integer(2))
                left.append(rows.integer(0));
        return true;
    });
    if (!isRead || (missing.isEmpty() && left.isEmpty()))
        return false;
    const bool changed = database_->change([&](ListDbOperator &database) {
        for (const auto &path : std::as_const(missing))
            database.getFolderIdWithValue(path, ListDbOperator::OwnFolders);
        for (const int folder : std::as_const(left))
            database.run("DELETE FROM folder WHERE id = ?", folder);
        return true;
    });
    if (changed)
        postAsynNotificationToMainThreadWithChanges(KListMayBeChangeLists, ListChangeSubtype::Created);
    return changed;
}
