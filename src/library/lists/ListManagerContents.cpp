/*
 * Reads what a list holds, as a ListData. There are two ways: a list of lists (artists, albums,
 * genres, folders) comes from one SQL query whose rows become ListTypeNormal objects, and whatever
 * that doesn't cover is left to songLists_. The stored sort of all songs is only a choice of
 * grouping and order on the same way. The functions of ListUtily at the end start from a fixed
 * list of the shared manager and flatten its contents, with an empty ListData in place of a null
 * answer.
 */
#include "library/database/Connections.h"
#include "library/lists/AllSongsOrder.h"
#include "library/lists/ListManager.h"
#include "library/lists/SongLists.h"

using library::Statement;

namespace {

// Lists of lists: id, name, amount, sort key and, for albums, the song whose artwork stands for them.
ListDataPtr listsOf(const library::Database &database, ListKind kind, const char *query) {
    // The columns are read by position, so a query has to give them as id, name, amount and sort
    // key, in the order in which the rows are to be shown.
    Statement rows(database, query);
    const auto data = std::make_shared<ListData>();
    while (rows.step()) {
        const auto list =
            std::make_shared<ListTypeNormal>(rows.integer(0), rows.text(1), rows.integer(2), 0, kind);
        // Only the album query selects a fifth column; for other kinds index 4 would lie outside
        // the row.
        if (kind == ListKind::Album)
            list->representativeItemPersistentID = rows.int64(4);
        data->addObject({nullptr, list}, rows.text(3));
    }
    return data;
}

// The lists in a list of lists; null for another kind.
ListDataPtr listsIn(const library::Database &database, ListKind kind) {
    switch (kind) {
    case ListKind::AllArtist:
        return listsOf(database, ListKind::Artist,
                       "SELECT id, artist, amount, spelling FROM v_artist_info"
                       " ORDER BY spelling COLLATE NOCASE");
    case ListKind::AllAlbum:
        // An album whose songs are all of type 2 is left out, and so is such a genre below.
        // Artists have no such condition here.
        return listsOf(database, ListKind::Album,
                       "SELECT id, album, amount, album_spell, persistent_id FROM v_album_info"
                       " WHERE id IN (SELECT album_id FROM songinfo WHERE type <> 2)"
                       " ORDER BY album_spell COLLATE NOCASE");
    case ListKind::AllGenre:
        return listsOf(database, ListKind::Genre,
                       "SELECT id, genre, amount, spelling FROM v_genre_info"
                       " WHERE id IN (SELECT genre_id FROM songinfo WHERE type <> 2)"
                       " ORDER BY spelling COLLATE NOCASE");
    case ListKind::UserCreatedFolder:
        return listsOf(database, ListKind::Folder,
                       "SELECT id, folder, amount, spelling FROM v_folder_info"
                       " WHERE id NOT IN (1999998, 1999999, 2100000) ORDER BY spelling COLLATE NOCASE");
    default:
        return nullptr;
    }
}

} // namespace

ListDataPtr ListManager::listDataOfMediaList(const ListTypeNormal &list, GroupBy group, OrderBy order) const {
    // Null from listsIn means that the kind isn't a list of lists. Only then do group and order
    // count; lists of lists keep the order of their query.
    const ListDataPtr lists =
        database_->use([&](ListDbOperator &database) { return listsIn(database, list.kind); });
    return lists ? lists : songLists_->contentsOf(list, group, order);
}

ListDataPtr ListManager::listDataOfAllSongs(const ListTypeNormal &list) const {
    switch (AllSongsOrder::stored().by) {
    case AllSongsSort::Title:
        return listDataOfMediaList(list, GroupBy::Title, OrderBy::Title);
    case AllSongsSort::Artist:
        return listDataOfMediaList(list, GroupBy::Artist, OrderBy::Title);
    case AllSongsSort::Album:
        return listDataOfMediaList(list, GroupBy::Album, OrderBy::Track);
    case AllSongsSort::TimeAdded:
        return listDataOfMediaList(list, GroupBy::None, OrderBy::TimeAdded);
    }
    // Reached only when the stored sort is none of the four above.
    return nullptr;
}

namespace {

ListDataPtr contentsOfPermanentList(PermanentList type) {
    const ListManager &manager = ListManager::sharedListManager();
    const auto list = manager.permanentListByPermanentListType(type);
    const auto data = list ? manager.listDataOfMediaList(*list) : nullptr;
    // Null becomes an empty ListData here, which is why the callers below can use the result
    // without a check.
    return data ? data : std::make_shared<ListData>();
}

} // namespace

QList<MediaItemPtr> ListUtily::allSongCollection() {
    return contentsOfPermanentList(PermanentList::AllSong)->mediaCollection();
}

QList<ListPtr> ListUtily::allArtistCollections() {
    return contentsOfPermanentList(PermanentList::AllArtist)->listCollection();
}

QList<ListPtr> ListUtily::allAlbumCollections() {
    return contentsOfPermanentList(PermanentList::AllAlbum)->listCollection();
}

QList<ListPtr> ListUtily::allFolderCollections() {
    return contentsOfPermanentList(PermanentList::UserCreatedFolder)->listCollection();
}

QString ListUtily::lastiPodSongsUrlString() {
    const auto songs = contentsOfPermanentList(PermanentList::AllSong)->iPodSongs();
    return songs.isEmpty() ? QString() : songs.last()->absoluteUrl().toString();
}
