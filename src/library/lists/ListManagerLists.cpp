/*
 * Reads, creates, renames and deletes the lists themselves, not the songs in them. Reads turn
 * database rows into ListTypeNormal objects, mostly through listOfRow, which takes its columns by
 * position: a query that feeds it must select id, list, amount, orderno and persistent_id in that
 * order. System lists are known by fixed ids in one table, used both to give a row its kind and to
 * find the row for a type. Adding, deleting and renaming go to the listname table and notify the
 * main thread once the change has succeeded.
 */
#include "foundation/text/SortKey.h"
#include "library/database/Connections.h"
#include "library/lists/ListManager.h"

#include <algorithm>
#include <array>

using library::Statement;

namespace {

// The system's lists on the list screen. Only their ids make them what they are:
// a user may name a list as he likes.
struct SystemList {
    // What permanentListByPermanentListType searches by, while kind is what the resulting list
    // object carries.
    PermanentList type;
    ListKind kind;
    // Must be unique in the table, since listOfRow stops at the first entry with the row's id.
    int id;
};
constexpr std::array SystemLists = {
    SystemList{PermanentList::AllSong, ListKind::AllSong, -100},
    SystemList{PermanentList::AllArtist, ListKind::AllArtist, -90},
    SystemList{PermanentList::AllAlbum, ListKind::AllAlbum, -80},
    SystemList{PermanentList::Favorite, ListKind::Favorite, 1},
    SystemList{PermanentList::WebMusic, ListKind::WebMusic, 1999999},
    SystemList{PermanentList::DocumentsFolder, ListKind::DocumentsFolder, 2100000},
    SystemList{PermanentList::UserCreatedFolder, ListKind::UserCreatedFolder, -664},
};

// Row of v_all_listfolder: id, list, amount, orderno, persistent_id.
ListPtr listOfRow(const Statement &row, ListKind kindWithPersistentId) {
    const int id = row.integer(0);
    const auto system = std::find_if(SystemLists.begin(), SystemLists.end(),
                                     [=](const SystemList &list) { return list.id == id; });
    // The stored name is not passed on for a system list. A row with id 1 becomes the Favorite
    // list whatever its list column says, while a row with id 57 goes on below and keeps its own
    // name.
    if (system != SystemLists.end())
        return std::make_shared<ListTypeNormal>(system->kind, id, row.integer(2), row.integer(3));
    const auto list = std::make_shared<ListTypeNormal>(id, row.text(1), row.integer(2), row.integer(3));
    // Zero counts as having no persistent id, and the list then keeps the kind its constructor
    // gave it.
    if (const qint64 persistentId = row.int64(4)) {
        list->kind = kindWithPersistentId;
        list->persistentId = persistentId;
    }
    return list;
}

// The condition becomes part of the SQL text, so it has to be a fixed fragment with exactly one
// placeholder, to which the value is bound. Only the first matching row is read, and null means
// there was none.
template <class Value>
ListPtr oneList(const library::Database &database, const char *condition, const Value &value) {
    Statement row(database, QByteArray("SELECT id, list, amount, orderno, persistent_id FROM v_all_listfolder"
                                       " WHERE ") +
                                condition);
    if (!row.bind(value).step())
        return nullptr;
    // With no user_id at hand, a persistent id alone makes the list UserCollected here. mediaLists
    // passes Normal instead and decides by user_id.
    return listOfRow(row, ListKind::UserCollected);
}

// An artist, album, folder or genre: id, name, amount.
ListPtr namedList(const library::Database &database, ListKind kind, const char *query, int id) {
    // Name and amount are read by position, so each query passed in has to keep the order id,
    // name, amount.
    Statement row(database, query);
    return row.bind(id).step() ? std::make_shared<ListTypeNormal>(id, row.text(1), row.integer(2), 0, kind)
                               : nullptr;
}

// The variant holds the shared pointer, so receivers of a notification get the caller's own list
// object and not a copy of it.
QVariant object(const ListPtr &list) {
    return QVariant::fromValue(list);
}

} // namespace

QList<ListPtr> ListManager::mediaLists() const {
    return database_->use([](ListDbOperator &database) {
        // The sixth column is 1 for a list whose listname row has a user_id other than 0, and 0
        // for the rest, among them rows with no entry in listname.
        Statement rows(database, "SELECT id, list, amount, orderno, persistent_id,"
                                 " id IN (SELECT id FROM listname WHERE user_id <> 0) FROM v_all_listfolder"
                                 " ORDER BY listtype, orderno, afterLastCharStr(list, '/')");
        QList<ListPtr> lists;
        while (rows.step()) {
            lists.append(listOfRow(rows, ListKind::Normal));
            // Overrides the kind from listOfRow. A list that has a persistent id but a user_id of
            // 0 stays Normal.
            if (rows.integer(5))
                lists.last()->kind = ListKind::UserCollected;
        }
        return lists;
    });
}

QList<ListPtr> ListManager::customLists() const {
    return database_->use([](ListDbOperator &database) {
        // The lower bound leaves out the favorites, which have id 1, and the system lists with
        // negative ids. The test of user_id leaves out lists that belong to an account.
        Statement rows(database, "SELECT id, list, amount, orderno, persistent_id FROM v_all_custom_list"
                                 " WHERE id > 1 AND user_id = 0");
        // Different names can give the same sort key, and a plain map would then lose a list.
        // Iterating the map also hands the lists on in ascending order of their keys.
        QMultiMap<QString, ListPtr> bySortKey;
        while (rows.step())
            bySortKey.insert(transformToPinchedPinyin(rows.text(1)).toLower(),
                             listOfRow(rows, ListKind::Normal));
        ListData sorted; // as artists and albums are
        for (const auto &[key, list] : bySortKey.asKeyValueRange())
            sorted.addObject({nullptr, list}, key);
        return sorted.listCollection();
    });
}

ListPtr ListManager::permanentListByPermanentListType(PermanentList type) const {
    const auto list = std::find_if(SystemLists.begin(), SystemLists.end(),
                                   [=](const SystemList &system) { return system.type == type; });
    // Null is returned only for a type without an entry in the table. Where just the database row
    // is lacking, an object with the right kind and id and a count of 0 is made below.
    if (list == SystemLists.end())
        return nullptr;
    const ListPtr known =
        database_->use([=](ListDbOperator &database) { return oneList(database, "id = ?", list->id); });
    // Screens keep it, also when the library is only just being rescued.
    return known ? known : std::make_shared<ListTypeNormal>(list->kind, list->id, 0, 0);
}

ListPtr ListManager::userdefinedListByListName(const QString &name) const {
    return database_->use([&](ListDbOperator &database) { return oneList(database, "list = ?", name); });
}

// Reads the list anew by its id and leaves the argument as it is. The kind picks the view to
// search, so an id means something only together with the right kind: 12 as an Artist and 12 as an
// Album are different rows. Null tells that the row is gone.
ListPtr ListManager::newestListTypeNormal(const ListTypeNormal &list) const {
    return database_->use([&](ListDbOperator &database) -> ListPtr {
        switch (list.kind) {
        case ListKind::Artist:
            return namedList(database, list.kind, "SELECT id, artist, amount FROM v_artist_info WHERE id = ?",
                             list.listid);
        case ListKind::Album: {
            const auto album = namedList(
                database, list.kind, "SELECT id, album, amount FROM v_album_info WHERE id = ?", list.listid);
            // The view is not asked for a persistent id, so the album table supplies it in a
            // second query.
            if (album)
                album->representativeItemPersistentID =
                    database.integer("SELECT persistent_id FROM album WHERE id = ?", list.listid);
            return album;
        }
        case ListKind::Folder:
            return namedList(database, list.kind, "SELECT id, folder, amount FROM v_folder_info WHERE id = ?",
                             list.listid);
        case ListKind::Genre:
            return namedList(database, list.kind, "SELECT id, genre, amount FROM v_genre_info WHERE id = ?",
                             list.listid);
        default:
            return oneList(database, "id = ?", list.listid);
        }
    });
}

// Searches only the lists handed in, never the database, and the first match wins. Kinds must
// agree unless one side is UserCollected, which goes with any kind: a search for a Normal list
// "Rock" also finds a UserCollected list of that name.
ListPtr ListManager::mediaList(ListKind kind, const QString &name, const QList<ListPtr> &lists) {
    const auto found = std::find_if(lists.begin(), lists.end(), [&](const ListPtr &list) {
        const bool isOfAccount = kind == ListKind::UserCollected || list->kind == ListKind::UserCollected;
        return list->listName == name && (list->kind == kind || isOfAccount);
    });
    return found == lists.end() ? nullptr : *found;
}

// Only the id counts here. Name and kind of the argument are not compared.
bool ListManager::hasList(const ListTypeNormal &list) const {
    return database_->use([&](ListDbOperator &database) {
        return database.exists("SELECT 1 FROM listname WHERE id = ?", list.listid);
    });
}

bool ListManager::listExist(const QString &name) const {
    return database_->use([&](ListDbOperator &database) {
        return database.exists("SELECT 1 FROM listname WHERE list = ?", name);
    });
}

// A result of 0 means that no identifier is stored under this name.
qint64 ListManager::iPodListIdentifierByListName(const QString &name) const {
    return database_->use([&](ListDbOperator &database) {
        return database.integer("SELECT identifier FROM syslistidentifier WHERE listname = ?", name)
            .value_or(0);
    });
}

// Gives null, and sends no notification, when the name is null or already taken. The test and the
// insert share one change, so the name is checked against the same state the row is written to.
ListPtr ListManager::addMediaList(const QString &name, qint64 persistentId, int userId) {
    const auto list = database_->change([&](ListDbOperator &database) -> ListPtr {
        if (name.isNull() || database.exists("SELECT 1 FROM listname WHERE list = ?", name))
            return nullptr;
        database.run("INSERT INTO listname(list, persistent_id, user_id) VALUES(?, ?, ?)", name, persistentId,
                     userId);
        const auto id = database.lastInsertedId();
        // The INSERT names no orderno, so the value the database gave the new row is read back for
        // the object.
        const auto order = database.integer("SELECT orderno FROM listname WHERE id = ?", id);
        const auto added = std::make_shared<ListTypeNormal>(static_cast<int>(id), name, 0,
                                                            static_cast<int>(order.value_or(0)));
        // As in listOfRow, 0 stands for no persistent id and leaves the object's field alone.
        if (persistentId)
            added->persistentId = persistentId;
        return added;
    });
    if (list)
        postAsynNotificationToMainThreadWithChanges(KListMayBeChangeLists, ListChangeSubtype::Created);
    return list;
}

bool ListManager::deleteMediaList(const ListPtr &list) {
    // Lists of an account and system lists are turned away by their kind. The id test in the
    // statement protects row 1, the favorites, a second time, even from an object that claims to
    // be Normal.
    const bool deleted =
        list && list->kind == ListKind::Normal && database_->change([&](ListDbOperator &database) {
            database.run("DELETE FROM listname WHERE id = ? AND id > 1", list->listid);
            return true;
        });
    if (deleted)
        postAsynNotificationToMainThreadWithChanges(KListMayBeChangeLists, ListChangeSubtype::ListDeleted);
    return deleted;
}

bool ListManager::renameMediaList(const ListPtr &list, const QString &name) {
    const bool renamed =
        list && !name.isNull() && list->kind == ListKind::Normal &&
        database_->change([&](ListDbOperator &database) {
            // The list's own row is left out of the search, so a list may be given the name it
            // already has. Only another list with that name stops the change.
            if (database.exists("SELECT 1 FROM listname WHERE list = ? AND id <> ?", name, list->listid))
                return false;
            database.run("UPDATE listname SET list = ? WHERE id = ? AND id > 1", name, list->listid);
            return true;
        });
    if (renamed) {
        // Set before the notification, which carries this very object, so that receivers read the
        // new name.
        list->listName = name;
        postAsynNotificationToMainThreadWithChanges(KListMayBeChangeLists | KListMayBeChangeRenamed,
                                                    ListChangeSubtype::None, object(list));
    }
    return renamed;
}

// The identifier is filed under the list's name and not its id, which is how
// iPodListIdentifierByListName finds it again. No notification is sent.
bool ListManager::setIdentifier(qint64 identifier, const QString &listName) {
    return database_->change([&](ListDbOperator &database) {
        database.run("REPLACE INTO syslistidentifier(listname, identifier) VALUES(?, ?)", listName,
                     identifier);
        return true;
    });
}
