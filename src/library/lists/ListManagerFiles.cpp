/*
 * Keeps the stored songs in step with the files on the disk, without touching a file. Most changes
 * run through changeSongsOfFiles, which gives the work a Shelf within one database change and
 * announces it afterwards. Songs leave in two stages: SongMarks sets songvalid to 0, writing a
 * file anew is meant to cover the songs that it still has, and shelf.take then removes what is
 * still marked. So replaceSongsOfFiles has to be followed by removeSongsOfMissingFiles. Long work
 * is cut into steps, each a change of its own, so an interrupted run leaves finished steps behind.
 */
#include "foundation/files/Directories.h"
#include "library/database/Connections.h"
#include "library/database/Shelf.h"
#include "library/database/SongWriter.h"
#include "library/lists/ListManager.h"
#include "library/lists/SongQuery.h"
#include "platform/core/Home.h"

#include <QFileInfo>

using library::StoredFile;
using library::StoredPath;

namespace {

// The result is dereferenced without a check, so the NewestSong expression has to give a value in
// each case.
int newestSong(const ListDbOperator &database) {
    return static_cast<int>(*database.integer(QByteArray("SELECT ") + ListDbOperator::NewestSong));
}

// An update has files read once more that are as they were. Nothing for others.
std::optional<qint64> bitrateBeforeUpdate(const ListDbOperator &database, const ConcreteMediaItem &song) {
    // A negated time_modified marks a file that is to be read again although it hasn't changed.
    // With 700 on the disk, only a row with -700 and the same size matches; a row with 700, or one
    // of another size, gives nothing.
    const StoredPath place(song.contentOfURL());
    return database.integer(
        "SELECT bitrate FROM songinfo WHERE url = ? AND size = ? AND time_modified = -? AND type = 1"
        " AND folderid IN (SELECT id FROM folder WHERE folder = ? AND appid = 1)",
        place.name, song.size(), databaseTime(song.timeModified()), place.folder);
}

// With each of a file's songs. Where their writing was interrupted, the file is read once more.
void note(StoredFile &stored, bool isFirst, const StoredFile &file, bool isValid) {
    // The first song sets the value and each further one has to agree with it. A single invalid or
    // differing song empties it, and since isFirst is false from then on, later songs are compared
    // with the empty value instead of starting afresh.
    stored = isValid && (isFirst || stored.isStill(file)) ? file : StoredFile();
}

// What the library has of single files.
class StoredSongs {
public:
    // The statement is prepared once and bound again for each path. The LEFT JOIN keeps songs
    // without a row in song_sound; their time of change is null and becomes nullopt below.
    explicit StoredSongs(const ListDbOperator &database)
        : songs_(database, "SELECT size, time_modified, changed, songvalid FROM songinfo"
                           " LEFT JOIN song_sound USING(id) WHERE url = ? AND type = 1"
                           " AND folderid IN (SELECT id FROM folder WHERE folder = ? AND appid = 1)") {}

    StoredFile of(const QString &path) {
        const StoredPath place(path);
        // Stays empty when the library has no song of that path.
        StoredFile stored;
        bool isFirst = true;
        for (songs_.bind(place.name, place.folder); songs_.step(); isFirst = false)
            note(stored, isFirst,
                 {songs_.int64(0), songs_.int64(1),
                  songs_.isNull(2) ? std::nullopt : std::optional(songs_.int64(2))},
                 songs_.integer(3) > 0);
        return stored;
    }

private:
    library::Statement songs_;
};

// Marks the songs of files: those that aren't written anew leave the library with the next call of
// ListManager::removeSongsOfMissingFiles.
class SongMarks {
public:
    // They stay as they are when a pass was cut off: with the song that was the newest one then.
    SongMarks(ListDbOperator &database, int newest)
        : newest_(newest),
          mark_(database, "UPDATE songinfo SET songvalid = 0, newestsong = ? WHERE songvalid > 0 AND url = ?"
                          " AND folderid IN (SELECT id FROM folder WHERE folder = ? AND appid = 1)") {}

    // Only songs that are still valid are touched. One marked with 40 as the newest song keeps
    // that number if a later pass marks the file again with 55, so songs 41 to 55 still count as
    // having come after it.
    void add(const QString &path) {
        const StoredPath place(path);
        mark_.bind(newest_, place.name, place.folder).run();
    }

private:
    const int newest_;
    library::Statement mark_;
};

// A change to many songs, some at a time: nobody else waits long for the library. It ends with a failure.
template <class Song>
bool inSteps(std::span<const Song> songs, const std::function<bool(std::span<const Song>)> &change) {
    // 600 songs go as 250, 250 and 100. Steps that succeeded before a failure stay done, so
    // callers must be able to start again from a half-finished state. Without songs the change
    // isn't called and the answer is true.
    constexpr std::size_t Some = 250;
    for (; !songs.empty(); songs = songs.subspan(std::min(Some, songs.size())))
        if (!change(songs.first(std::min(Some, songs.size()))))
            return false;
    return true;
}

} // namespace

bool ListManager::changeSongsOfFiles(const std::function<bool(ListDbOperator &, library::Shelf &)> &work) {
    const bool changed = database_->change([&](ListDbOperator &database) {
        library::Shelf shelf(database);
        return work(database, shelf);
    });
    // False stands for a failure as well as for work that found nothing to change; neither is
    // announced.
    if (!changed)
        return false;
    postAsynNotificationToMainThreadWithChanges(KListMayBeChangeLists | KListMayBeChangeSongs,
                                                ListChangeSubtype::SongsWritten);
    return true;
}

std::optional<bool> ListManager::followDocumentsLink() {
    // Songs that secondRows finds are joined before anything else, even when the link turns out to
    // be unchanged.
    const auto seconds =
        database_->use([](ListDbOperator &database) { return library::Shelf::secondRows(database); });
    if (!seconds.empty())
        changeSongsOfFiles([&](ListDbOperator &, library::Shelf &shelf) {
            shelf.join(seconds);
            return true;
        });
    const QFileInfo documents(Home::documents());
    // An ordinary folder counts as an empty target, so replacing a link by a real folder is
    // noticed as a change too.
    const QString target = documents.isSymLink() ? documents.symLinkTarget() : QString();
    const auto hasChanged = database_->use(
        [&](ListDbOperator &database) { return std::optional(library::shelf::target(database) != target); });
    // Catches two cases and hands them on as they are: false when the target is the same, nothing
    // when the library couldn't be read.
    if (hasChanged != true)
        return hasChanged;
    library::DiskAnswers disk;
    std::optional<std::vector<int>> others;
    // The query runs while the database is in use, disk.ask() only after that, so no connection
    // waits for the disk. As long as ask() answers true, the query is repeated with the same disk
    // object.
    do
        others = database_->use([&](ListDbOperator &database) {
            return std::optional(library::Shelf::songsNotIn(target, database, disk));
        });
    while (disk.ask());
    const auto take = [this](std::span<const int> songs) {
        return changeSongsOfFiles([&](ListDbOperator &, library::Shelf &shelf) {
            shelf.take(songs);
            return true;
        });
    };
    // The new target is stored last, after all steps have succeeded. If one fails or the program
    // ends in between, the stored target still differs and the next call does the rest.
    const bool followed = others && inSteps<int>(*others, take) &&
                          changeSongsOfFiles([&](ListDbOperator &, library::Shelf &shelf) {
                              shelf.changeTarget(target);
                              return true;
                          });
    return followed ? std::optional(true) : std::nullopt;
}

std::optional<library::StoredFiles> ListManager::storedFiles() const {
    return database_->use([](ListDbOperator &database) {
        library::Names folders(database, "folder", "folder");
        library::Statement rows(database,
                                "SELECT id, folderid, url, size, time_modified, songvalid FROM songinfo"
                                " WHERE type = 1 ORDER BY id");
        // Beside it in the same order, which is faster than to look each one up.
        library::Statement sounds(database, "SELECT id, changed FROM song_sound ORDER BY id");
        // Both statements are sorted by id and are walked together. With songs 3, 5 and 8 and
        // sounds 3 and 8, song 5 moves the sounds on to 8 and finds no match; that row is kept and
        // then fits song 8. Without either ORDER BY, sounds would be missed.
        bool hasSounds = sounds.step();
        library::StoredFiles files;
        while (rows.step()) {
            while (hasSounds && sounds.int64(0) < rows.int64(0))
                hasSounds = sounds.step();
            const bool isNoted = hasSounds && sounds.int64(0) == rows.int64(0);
            const StoredFile file{rows.int64(3), rows.int64(4),
                                  isNoted ? std::optional(sounds.int64(1)) : std::nullopt};
            // The size has to be taken before files[...] below, which inserts a path that is new.
            // If the map has grown, this is the first song of its file; otherwise it is another
            // track, which has to agree with those before.
            const qsizetype count = files.size();
            StoredFile &stored = files[folders[rows.int64(1)] + u'/' + rows.text(2)];
            note(stored, files.size() > count, file, rows.integer(5) > 0);
        }
        return std::optional(files);
    });
}

bool ListManager::takeBackSongsOfFiles(const library::StoredFiles &files) {
    // The places are found in one reading, then given back in steps, each with its own change and
    // notification.
    const auto places = database_->use(
        [&](ListDbOperator &database) { return library::Shelf::placesOfPresent(database, files); });
    (void)inSteps<library::Shelf::Place>(places, [this](const auto some) {
        return changeSongsOfFiles([&](ListDbOperator &, library::Shelf &shelf) {
            shelf.giveBack(some);
            return true;
        });
    });
    return !places.empty();
}

bool ListManager::renameFiles(const QHash<QString, QString> &newPaths) {
    return changeSongsOfFiles([&](ListDbOperator &database, library::Shelf &shelf) {
        SongMarks marks(database, newestSong(database));
        for (const auto &[oldPath, newPath] : newPaths.asKeyValueRange()) {
            const StoredPath before(oldPath), now(newPath);
            const int folder = database.getFolderIdWithValue(now.folder, ListDbOperator::OwnFolders);
            // When the new name is already stored, the songs under the old one are marked instead
            // of moved, so the file doesn't get its songs twice. Otherwise the rows keep their ids
            // and only their place changes. min(0, -time_modified) turns 700 into -700, and a
            // second renaming before the file is read turns -700 into 0, so the time never gets
            // positive again by this.
            if (database.exists("SELECT 1 FROM songinfo WHERE folderid = ? AND url = ?", folder, now.name))
                marks.add(oldPath); // an older version took it for two files
            else                    // it is read again, since the name may be a song's title
                database.run("UPDATE songinfo SET folderid = ?, url = ?, urlspell = ?,"
                             " time_modified = min(0, -time_modified) WHERE url = ? AND folderid IN"
                             " (SELECT id FROM folder WHERE folder = ? AND appid = 1)",
                             folder, now.name, fileNameSortKey(now.name), before.name, before.folder);
        }
        // Takes what was marked above and also what an earlier, unfinished pass has left marked.
        shelf.take("songvalid <= 0 AND type = 1");
        return true;
    });
}

bool ListManager::replaceSongsOfFiles(const QList<MediaItemPtr> &songs, const library::StoredFiles &before) {
    return changeSongsOfFiles([&](ListDbOperator &database, library::Shelf &shelf) {
        library::SongWriter writer(database, ListDbOperator::OwnFolders);
        const int newest = newestSong(database);
        SongMarks marks(database, newest);
        StoredSongs stored(database);
        // Songs of one file have to stand next to each other in the list: a file's run ends at the
        // first song with another path. If the same path came again later, it would be treated as
        // a file of its own and marked once more.
        for (auto song = songs.cbegin(); song != songs.cend();) {
            const auto &first = static_cast<const ConcreteMediaItem &>(**song);
            const QString path = first.contentOfURL();
            // Compares the file as the caller knew it with what is stored now. On a difference,
            // all songs of this run are skipped and the stored ones stay unmarked. This has to
            // come before marks.add, which makes the songs invalid and would change what stored.of
            // answers.
            if (!before.value(path).isStill(stored.of(path))) {
                song = std::find_if(
                    song, songs.cend(), [&](const auto &next) { return next->contentOfURL() != path; });
                continue;
            }
            // Has to be read before the songs are written anew, since it looks for the old,
            // negated time. Without a match it is nothing, which means that the file has changed
            // or wasn't waiting to be read again.
            const auto bitrate = first.isPartOfFile() ? bitrateBeforeUpdate(database, first) : std::nullopt;
            marks.add(path);
            QList<int> written;
            for (; song != songs.cend() && (*song)->contentOfURL() == path; ++song)
                written.append(writer.replaceSongInfo(**song, true));
            // An empty bitrate isn't equal to 0, so this holds only for a matched file. The list
            // has at least one entry, because the loop starts at a song of this path.
            if (bitrate == 0)
                written.removeLast(); // it couldn't be seen while the file's length wasn't known
            // What remains are tracks of an unchanged file that got a new id just now. With 100 as
            // the newest song, 98, 101 and 102 become 101 and 102; with a stored bitrate of 0, 102
            // has gone before and only 101 is left. For a changed file nothing remains.
            written.removeIf([&](int track) { return !bitrate || track <= newest; });
            if (first.isPartOfFile())
                shelf.forgoDeletedTracks(path, written);
        }
        return true;
    });
}

int ListManager::newestSongId() const {
    return database_->use([](ListDbOperator &database) { return newestSong(database); });
}

bool ListManager::removeSongsOfMissingFiles(const QStringList &paths, std::optional<int> newestSongId) {
    // If Documents itself can't be reached, for instance because its link leads nowhere, every
    // file in it would look missing.
    if (!QFileInfo(Home::documents()).isDir())
        return false;
    // Held until the change is over, so that files being deleted at the moment aren't taken for
    // missing. The mutex isn't recursive: a thread that holds whileFilesGo() must not call this.
    const auto deletion = whileFilesGo();
    return changeSongsOfFiles([&](ListDbOperator &database, library::Shelf &shelf) {
        SongMarks marks(database, newestSongId.value_or(newestSong(database)));
        // The caller's list is only a suspicion; each path is looked up on the disk again before
        // its songs are marked.
        for (const auto &path : paths)
            if (database.disk.isGone(Home::path() + path))
                marks.add(path);
        // Also takes the songs that replaceSongsOfFiles has left marked, so a call without paths
        // has its use too. The answer decides whether anything is announced.
        return shelf.take("songvalid <= 0 AND type = 1");
    });
}

bool ListManager::findStandIns() {
    const auto hasSomeToDo = [this] {
        return database_->use(
            [](ListDbOperator &database) { return database.exists("SELECT 1 FROM shelved_lately"); });
    };
    const auto findSome = [](ListDbOperator &, library::Shelf &shelf) {
        shelf.findStandIns();
        return true;
    };
    bool hasChanged = false;
    // Each round is a change of its own, and others can use the library in between. The loop ends
    // when shelved_lately is empty or a change fails, so it counts on Shelf::findStandIns making
    // that set smaller. Rounds done before a failure still count as a change.
    while (hasSomeToDo() && changeSongsOfFiles(findSome))
        hasChanged = true;
    return hasChanged;
}

bool ListManager::noteSoundsOfFiles(const QHash<QString, Sound> &sounds) {
    bool areBack = false;
    const bool areNoted = database_->change([&](ListDbOperator &database) {
        std::vector<int> songs;
        // Songs already noted are ignored and, since RETURNING gives only inserted rows, aren't
        // welcomed again. begin tells a whole file from a part: a single song at 0 gets -1, while
        // two tracks at 0 and 180 keep 0 and 180, the first because the file has more than one
        // song.
        library::Statement note(
            database, "INSERT OR IGNORE INTO song_sound(id, sound, begin, changed)"
                      " SELECT id, ?, CASE WHEN beginpos > 0 OR (SELECT count(*) FROM songinfo AS part"
                      " WHERE part.url = songinfo.url AND part.folderid = songinfo.folderid) > 1"
                      " THEN beginpos ELSE -1 END, ? FROM songinfo WHERE url = ? AND folderid IN"
                      " (SELECT id FROM folder WHERE folder = ? AND appid = 1) RETURNING id");
        for (const auto &[path, sound] : sounds.asKeyValueRange()) {
            const StoredPath place(path);
            // A mark of 0 is stored as null; the time of change is noted all the same.
            note.bind(sound.mark ? std::optional(sound.mark) : std::nullopt, sound.fileChanged, place.name,
                      place.folder);
            while (note.step())
                songs.push_back(note.integer(0));
        }
        // The statement is finished and all ids are collected before the shelf works on the same
        // database.
        note.reset();
        library::Shelf shelf(database);
        // welcome answers the id that the song has from now on. If that is another one, the pair
        // of new and former id goes into the news.
        for (const int song : songs)
            if (const int former = shelf.welcome(song); former != song)
                database.news.haveNewIds.append({song, former});
        areBack = !database.news.haveNewIds.isEmpty();
        return true;
    });
    // Noting sounds alone changes nothing that is shown, so it is announced only when songs have
    // got other ids.
    if (areNoted && areBack)
        postAsynNotificationToMainThreadWithChanges(KListMayBeChangeLists | KListMayBeChangeSongs,
                                                    ListChangeSubtype::SongsWritten);
    return areNoted;
}

bool ListManager::synchronizeFolders(const QSet<QString> &paths) {
    // The third column is 1 for a folder without songs.
    static const QByteArray known =
        QByteArrayLiteral("SELECT id, folder, NOT EXISTS (SELECT 1 FROM songinfo WHERE folderid = folder.id)"
                          " FROM folder WHERE appid = 1 AND id NOT IN ") +
        ListDbOperator::FixedFolders;
    QSet<QString> missing = paths;
    QList<int> left;
    const bool isRead = database_->use([&](ListDbOperator &database) {
        // This row's path is taken out on its own; left in, it would be treated as a new folder.
        missing.remove(*database.text("SELECT folder FROM folder WHERE id = 2100000"));
        // Given A and B, with B, an empty C and a D with songs stored, missing ends as A and left
        // as C. B is known, and D stays because of its songs.
        for (library::Statement rows(database, known); rows.step();)
            if (!missing.remove(rows.text(1)) && rows.integer(2))
                left.append(rows.integer(0));
        return true;
    });
    if (!isRead || (missing.isEmpty() && left.isEmpty()))
        return false;
    const bool changed = database_->change([&](ListDbOperator &database) {
        // Called for its effect of making the row; the id isn't needed.
        for (const auto &path : std::as_const(missing))
            database.getFolderIdWithValue(path, ListDbOperator::OwnFolders);
        // Whether the folder is empty is asked again within the DELETE, because a song may have
        // joined it since the reading above.
        for (const int folder : std::as_const(left))
            database.run("DELETE FROM folder WHERE id = ?1" // its songs would go with it
                         " AND NOT EXISTS (SELECT 1 FROM songinfo WHERE folderid = ?1)",
                         folder);
        return true;
    });
    if (changed)
        postAsynNotificationToMainThreadWithChanges(KListMayBeChangeLists, ListChangeSubtype::Created);
    return changed;
}
