/*
 * Changes which songs a list holds. Most methods wrap their work in a function and pass it to
 * changeSongsOfList, which checks the list, runs the work and counts the songs in one change, then
 * updates the list object and notifies the main thread. The helpers join and leave write single
 * entries to songinlist, while songs that wait on the shelf go through library::Shelf. The two
 * copy methods at the end bypass this path: they send no notification and leave the itemCount of
 * the lists as it was.
 */
#include "library/database/Connections.h"
#include "library/database/Loans.h"
#include "library/database/Shelf.h"
#include "library/database/SongWriter.h"
#include "library/lists/ListManager.h"
#include "library/lists/SongQuery.h"
#include "platform/core/RunLoop.h"

namespace {

// The id is passed apart from the list because the list may have received its row only in this
// same change, and its listid is not updated until the change is over. Without a time the entry
// gets the present one.
void join(ListDbOperator &database, const ListTypeNormal &list, int listId, int songId,
          std::optional<qint64> time = {}) {
    // Stands before the test for favorites, so it is also called when that test ends the function
    // early.
    library::Loans::keepInList(database, songId, listId);
    // An online song has one heart, whichever of its files it is given to.
    if (isListOfFavorites(list) &&
        database.exists("SELECT 1 FROM songinfo song JOIN songinfo file USING(persistent_id)"
                        " JOIN songinlist ON songid = file.id WHERE song.id = ? AND persistent_id > 0"
                        " AND song.type <> 0 AND file.type <> 0 AND listid = ?",
                        songId, listId))
        return;
    // OR IGNORE passes over a song that is already in the list, which so keeps its first
    // insertedTime.
    database.run("INSERT OR IGNORE INTO songinlist(songid, listid, insertedTime) VALUES(?, ?, ?)", songId,
                 listId, time.value_or(databaseTime(RunLoop::date())));
}

void leave(ListDbOperator &database, int listId, int songId) {
    database.run("DELETE FROM songinlist WHERE songid = ? AND listid = ?", songId, listId);
}

// Empty when the song is not in the list, and join then falls back to the present time.
std::optional<qint64> timeInList(const ListDbOperator &database, const ListTypeNormal &list, int songId) {
    return database.integer("SELECT insertedTime FROM songinlist WHERE listid = ? AND songid = ?",
                            list.listid, songId);
}

// Gives the id under which the list can be written, making a row when there is none. The database
// picks the id of a new row, so callers have to go on with the returned value and not with
// list.listid.
int rowOf(ListDbOperator &database, const ListTypeNormal &list) {
    if (database.exists("SELECT 1 FROM listname WHERE id = ?", list.listid))
        return list.listid;
    // Only a UserCollected list stores its userID. The 0 of the others is what customLists and
    // mediaLists take as belonging to no account.
    database.run("INSERT INTO listname(list, persistent_id, user_id) VALUES(?, ?, ?)", list.listName,
                 list.persistentId.value_or(0), list.kind == ListKind::UserCollected ? list.userID : 0);
    return static_cast<int>(database.lastInsertedId());
}

// All copied entries get the present time, not the one they had in the source. Inserting them by
// ascending id keeps the order of the source. The target's listid is used as it stands, without
// rowOf, so its row should exist beforehand.
void copyMissingSongs(ListDbOperator &database, const ListTypeNormal &source, const ListTypeNormal &target) {
    database.run("INSERT OR IGNORE INTO songinlist(songid, listid, insertedTime)"
                 " SELECT songid, ?, ? FROM songinlist WHERE listid = ? ORDER BY id",
                 target.listid, databaseTime(RunLoop::date()), source.listid);
}

} // namespace

// The work receives the id to write to, which can differ from the listid the object had on entry.
// Lists that are neither Normal nor favorites are refused before the database is touched, and the
// result is then false.
bool ListManager::changeSongsOfList(const ListPtr &list, ListChange change,
                                    const std::function<void(ListDbOperator &, int)> &work) {
    const bool holdsSongs = list && (list->kind == ListKind::Normal || isListOfFavorites(*list));
    struct State {
        int id = 0;
        int count = 0;
        // Only the id decides. A count of 0 is a success too, as after clearing a list.
        explicit operator bool() const noexcept { return id > 0; }
    };
    const State state = !holdsSongs ? State() : database_->change([&](ListDbOperator &database) {
        // Adding is the only change that may create the row. Removing and clearing take the id as
        // it is.
        const int id = change == KListMayBeChangeSongsAdded ? rowOf(database, *list) : list->listid;
        work(database, id);
        // Counted after the work and within the same change, so the number fits what was just
        // written.
        const auto count = database.integer("SELECT count(*) FROM songinlist WHERE listid = ?", id);
        return State{id, static_cast<int>(count.value_or(0))};
    });
    if (!state)
        return false;
    // The object belongs to the caller as well, so it is touched only after the change has
    // succeeded. It must be up to date before the notification hands it on.
    list->listid = state.id;
    list->itemCount = state.count;
    postAsynNotificationToMainThreadWithChanges(KListMayBeChangeLists | change, ListChangeSubtype::None,
                                                QVariant::fromValue(list));
    return true;
}

bool ListManager::addMediaItem(const QList<MediaItemPtr> &songs, const ListPtr &list,
                               const QList<QDateTime> &insertedTimes) {
    // The times go with the songs by position, so there are either none or exactly as many as
    // songs.
    if (songs.isEmpty() || (!insertedTimes.isEmpty() && insertedTimes.size() != songs.size()))
        return false;
    bool songsAreNew = false;
    const auto addAll = [&](ListDbOperator &database, int listId) {
        library::SongWriter writer(database, ListDbOperator::OwnFolders);
        // Built for the first song that needs it and then used for the rest, so a call in which no
        // song waits does without it.
        std::optional<library::Shelf> shelf;
        for (qsizetype i = 0; i < songs.size(); ++i) {
            const qint64 time = databaseTime(insertedTimes.isEmpty() ? RunLoop::date() : insertedTimes[i]);
            if (const int missing = library::Shelf::waiting(database, *songs[i]); missing != 0) {
                (shelf ? *shelf : shelf.emplace(database)).addToList(missing, listId, time);
                songsAreNew = true;
                continue;
            }
            // A song the library already knows is only linked to the list. Just an unknown one is
            // written first, which gives it the id that join needs.
            std::optional<int> id = library::findSong(database, *songs[i]);
            if (!id) {
                id = writer.replaceSongInfo(*songs[i], false);
                songsAreNew = true;
            }
            join(database, *list, listId, *id, time);
        }
    };
    const bool added = changeSongsOfList(list, KListMayBeChangeSongsAdded, addAll);
    // Songs taken from the shelf or newly written concern more than the list, so a second
    // notification about the songs themselves follows the one from changeSongsOfList.
    if (added && songsAreNew)
        postAsynNotificationToMainThreadWithChanges(KListMayBeChangeSongs, ListChangeSubtype::SongsWritten);
    return added;
}

bool ListManager::addMediaItemWithPersistentIDs(const QList<qint64> &persistentIds, const ListPtr &list) {
    return !persistentIds.isEmpty() &&
           changeSongsOfList(
               list, KListMayBeChangeSongsAdded,
               [&](ListDbOperator &database, int listId) {
                   // Online ids without a song in songinfo are passed over. Of three ids with two
                   // known, two are added and the call still succeeds.
                   for (const qint64 persistentId : persistentIds)
                       if (const auto id = database.integer("SELECT id FROM songinfo WHERE persistent_id = ?",
                                                            persistentId))
                           join(database, *list, listId, static_cast<int>(*id));
               });
}

bool ListManager::addMediaItemWithId(int songId, const ListPtr &list) {
    return addMediaItemWithIDs({songId}, list);
}

// When another list is given, each song keeps the time at which it was inserted there. Songs not
// in that list get the present time.
bool ListManager::addMediaItemWithIDs(const QList<int> &songIds, const ListPtr &list,
                                      const ListTypeNormal *other) {
    // A single -1 refuses the whole call: {5, -1, 9} adds nothing.
    return !songIds.isEmpty() && !songIds.contains(-1) &&
           changeSongsOfList(
               list, KListMayBeChangeSongsAdded,
               [&](ListDbOperator &database, int listId) {
                   for (const int id : songIds)
                       join(database, *list, listId, id,
                            other ? timeInList(database, *other, id) : std::nullopt);
               });
}

bool ListManager::removeMediaItem(const MediaItemPtr &song, const ListPtr &list) {
    return removeMediaItems({song}, list);
}

bool ListManager::removeMediaItems(const QList<MediaItemPtr> &songs, const ListPtr &list) {
    // The loop dereferences each song, so one null among them refuses the call before anything is
    // removed.
    return !songs.isEmpty() && !songs.contains(nullptr) &&
           changeSongsOfList(
               list, KListMayBeChangeSongsRemoved,
               [&](ListDbOperator &database, int listId) {
                   std::optional<library::Shelf> shelf;
                   for (const auto &song : songs) {
                       const int missing = library::Shelf::waiting(database, *song);
                       const int id = missing != 0 ? missing : library::findSong(database, *song).value_or(0);
                       leave(database, listId, id);
                       // Asked after leave, so that isUnlisted sees the list without this entry.
                       if (missing != 0 || library::Shelf::isUnlisted(database, id))
                           (shelf ? *shelf : shelf.emplace(database)).removeFromList(id, listId);
                   }
               });
}

bool ListManager::removeOnlineSongs(const QList<int> &onlineIds, const ListPtr &list) {
    return !onlineIds.isEmpty() && changeSongsOfList(
                                       list, KListMayBeChangeSongsRemoved,
                                       [&](ListDbOperator &database, int listId) {
                                           // Every id goes through the shelf here, so it is built
                                           // at once and not on demand as in removeMediaItems.
                                           library::Shelf shelf(database);
                                           for (const int id : onlineIds)
                                               shelf.removeOnlineSong(id, listId);
                                       });
}

bool ListManager::removeMediaItemWithId(int songId, const ListPtr &list) {
    return removeMediaItemWithIds({songId}, list);
}

// Takes the ids as they are and deletes their entries, without the lookups and the shelf that
// removeMediaItems uses.
bool ListManager::removeMediaItemWithIds(const QList<int> &songIds, const ListPtr &list) {
    return !songIds.isEmpty() && changeSongsOfList(
                                     list, KListMayBeChangeSongsRemoved,
                                     [&](ListDbOperator &database, int listId) {
                                         for (const int id : songIds)
                                             leave(database, listId, id);
                                     });
}

// UserCollected lists are refused here, since changeSongsOfList by itself lets through any list
// that isListOfFavorites accepts.
bool ListManager::clearMediaList(const ListPtr &list) {
    return list && list->kind != ListKind::UserCollected &&
           changeSongsOfList(
               list, KListMayBeChangeListCleared,
               [](ListDbOperator &database, int listId) {
                   database.run("DELETE FROM songinlist WHERE listid = ?", listId);
               });
}

bool ListManager::copyMediaItemsFromList(const ListTypeNormal &source, const ListTypeNormal &target) {
    return database_->change([&](ListDbOperator &database) {
        // An empty source counts as success. Otherwise at least one song has to be new to the
        // target: with five songs in the source, one new one gives true, and none gives false.
        if (!database.exists("SELECT 1 FROM songinlist WHERE listid = ?", source.listid))
            return true;
        copyMissingSongs(database, source, target);
        return database.changedRows() > 0;
    });
}

bool ListManager::copyGlobalFavoriteToList(const ListTypeNormal &target) {
    const auto favorites = permanentListByPermanentListType(PermanentList::Favorite);
    return favorites && database_->change([&](ListDbOperator &database) {
        copyMissingSongs(database, *favorites, target);
        return true; // also when the target has them all
    });
}
