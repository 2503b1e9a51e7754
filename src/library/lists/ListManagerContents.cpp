#include "library/LibraryServices.h"
#include "library/database/Connections.h"
#include "library/lists/ListManager.h"
#include "library/lists/SongQuery.h"

#include <QDateTime>
#include <array>

using library::Statement;

namespace {

// By the numbers of GroupBy and OrderBy.
constexpr std::array groupColumns = {
    "songinfo.spelling", "songinfo.spelling", "artist.spelling",   "album.spelling",
    "urlspell",          "time_added",        "insertedTime DESC", ""};
constexpr std::array orderColumns = {"songinfo.spelling",
                                     "songinfo.spelling",
                                     "artist.spelling",
                                     "album.spelling",
                                     "track",
                                     "urlspell",
                                     "time_added",
                                     "insertedTime DESC",
                                     ""};

QByteArray orderClause(GroupBy group, OrderBy order) {
    const QByteArray first = groupColumns[size_t(group)];
    const QByteArray second = orderColumns[size_t(order)];
    if (first.isEmpty() && second.isEmpty())
        return {};
    return " ORDER BY " + first + (first.isEmpty() || second.isEmpty() ? "" : ", ") + second;
}

// A query of songs while it is put together: its text holds fixed parts only, everything else is bound.
class SongList {
public:
    explicit SongList(const ListTypeNormal &list) : list_(list) {}

    SongList &where(const char *condition, const QVariantList &values = {}) {
        conditions_ += QByteArray(" AND ") + condition;
        values_ += values;
        return *this;
    }

    // The songs, each in the section of its value in the section column; numbers go to the last section.
    ListDataPtr read(const library::Database &database, const QByteArray &sectionColumn,
                     const QByteArray &order) {
        constexpr int section = library::SongReader::columnCount;
        filter();
        QByteArray source = " FROM songinfo";
        if (conditions_.contains("listid"))
            source += " JOIN songinlist ON songid = songinfo.id";
        for (const QByteArray table : {"artist", "album"})
            if (order.contains(table + '.'))
                source += " JOIN " + table + " ON " + table + "_id = " + table + ".id";
        Statement rows(database, QByteArrayLiteral("SELECT ") + library::SongReader::columns + ", " +
                                     sectionColumn + source + " WHERE 1" + conditions_ + order);
        library::SongReader reader(database);
        const auto data = std::make_shared<ListData>();
        for (rows.bindList(values_); rows.step();) {
            const QByteArrayView text = rows.isText(section) ? rows.utf8(section) : QByteArrayView();
            const QChar first = text.isEmpty() ? QChar() : QChar::fromLatin1(text.front());
            if (MediaItemPtr song = reader.songOf(rows))
                data->addObject({std::move(song), nullptr}, QStringView(&first, 1));
        }
        return data;
    }

private:
    void filter() {
        const bool isFolder = list_.kind == ListKind::Folder || list_.kind == ListKind::DocumentsFolder ||
                              list_.kind == ListKind::WebMusic;
        if (list_.hasOnlyLocal && !isFolder)
            where("type <> 2");
        if (list_.searchText.isEmpty())
            return;
        QString text = list_.searchText;
        for (const QChar special : {u'\\', u'%', u'_'})
            text.replace(special, QString(u'\\') + special);
        const QString pattern = u'%' + text + u'%';
        where("songinfo.id IN (SELECT id FROM songinfo WHERE spelling LIKE ? ESCAPE '\\' UNION ALL"
              " SELECT songinfo.id FROM songinfo JOIN artist ON artist_id = artist.id"
              " WHERE artist.spelling LIKE ? ESCAPE '\\')",
              {pattern, pattern});
    }

    const ListTypeNormal &list_;
    QByteArray conditions_;
    QVariantList values_;
};

// Lists of lists: id, name, amount, sort key and, for albums, the song whose artwork stands for them.
ListDataPtr listsOf(const library::Database &database, ListKind kind, const char *query) {
    Statement rows(database, query);
    const auto data = std::make_shared<ListData>();
    while (rows.step()) {
        const auto list =
            std::make_shared<ListTypeNormal>(rows.integer(0), rows.text(1), rows.integer(2), 0, kind);
        if (kind == ListKind::Album)
            list->representativeItemPersistentID = rows.int64(4);
        data->addObject({nullptr, list}, rows.text(3));
    }
    return data;
}

// The last 30 days.
QVariantList recently() {
    constexpr qint64 days30 = 2592000;
    const qint64 now = databaseTime(QDateTime::currentDateTime());
    return {now - days30, now};
}

ListDataPtr contentsOf(const library::Database &database, const ListTypeNormal &list, GroupBy group,
                       OrderBy order) {
    const QByteArray section = group == GroupBy::None ? "0" : groupColumns[size_t(group)];
    const QByteArray sorted = orderClause(group, order);
    SongList songs(list);
    switch (list.kind) {
    case ListKind::Normal:
    case ListKind::UserCollected:
    case ListKind::Favorite:
        return songs.where("listid = ?", {list.listid}).read(database, "listid", sorted);
    case ListKind::Album:
        return songs.where("album_id = ?", {list.listid}).read(database, "track", " ORDER BY track");
    case ListKind::Folder:
    case ListKind::DocumentsFolder:
        return songs.where("folderid = ?", {list.listid}).read(database, "urlspell", " ORDER BY urlspell");
    case ListKind::WebMusic:
        return songs.where("folderid = ?", {list.listid})
            .where("persistent_id <> 0")
            .read(database, "'kkk'", " ORDER BY time_added DESC"); // all in one section
    case ListKind::RecentAdd:
        return songs.where("time_added BETWEEN ? AND ?", recently())
            .read(database, "time_added", " ORDER BY time_added DESC, songinfo.id DESC");
    case ListKind::RecentPlay:
        return songs.where("time_lastplay BETWEEN ? AND ?", recently())
            .read(database, "time_added", " ORDER BY time_lastplay DESC");
    case ListKind::AllArtist:
        return listsOf(database, ListKind::Artist,
                       "SELECT id, artist, amount, spelling FROM v_artist_info ORDER BY spelling");
    case ListKind::AllAlbum:
        return listsOf(database, ListKind::Album,
                       "SELECT id, album, amount, album_spell, persistent_id FROM v_album_info"
                       " WHERE id IN (SELECT album_id FROM songinfo WHERE type <> 2) ORDER BY album_spell");
    case ListKind::AllGenre:
        return listsOf(database, ListKind::Genre,
                       "SELECT id, genre, amount, spelling FROM v_genre_info"
                       " WHERE id IN (SELECT genre_id FROM songinfo WHERE type <> 2) ORDER BY spelling");
    case ListKind::UserCreatedFolder:
        return listsOf(database, ListKind::Folder,
                       "SELECT id, folder, amount, spelling FROM v_folder_info"
                       " WHERE id NOT IN (1999998, 1999999, 2100000) ORDER BY spelling");
    default:
        break;
    }

    // These know no time of joining the list.
    if (group == GroupBy::TimeInserted || order == OrderBy::TimeInserted)
        return nullptr;
    switch (list.kind) {
    case ListKind::AllSong:
        return songs.read(database, section, sorted);
    case ListKind::Artist:
        return songs.where("songinfo.artist_id = ?", {list.listid}).read(database, section, sorted);
    case ListKind::Genre:
        return songs.where("genre_id = ?", {list.listid}).read(database, section, sorted);
    default:
        return nullptr;
    }
}

} // namespace

ListDataPtr ListManager::listDataOfMediaList(const ListTypeNormal &list, GroupBy group, OrderBy order) const {
    return database_->use([&](ListDbOperator &database) { return contentsOf(database, list, group, order); });
}

ListDataPtr ListManager::listDataOfAllSongs(const ListTypeNormal &list) const {
    switch (const int sort = libraryServices().sortIdOfListAllSongs();
            sort ? AllSongsSort(sort) : AllSongsSort::Title) {
    case AllSongsSort::Title:
        return listDataOfMediaList(list, GroupBy::Title, OrderBy::Title);
    case AllSongsSort::Artist:
        return listDataOfMediaList(list, GroupBy::Artist, OrderBy::Title);
    case AllSongsSort::Album:
        return listDataOfMediaList(list, GroupBy::Album, OrderBy::Track);
    case AllSongsSort::TimeAdded:
        return listDataOfMediaList(list, GroupBy::None, OrderBy::TimeAdded);
    }
    return nullptr;
}

namespace {

ListDataPtr contentsOfPermanentList(PermanentList type) {
    const ListManager &manager = ListManager::sharedListManager();
    const ListPtr list = manager.permanentListByPermanentListType(type);
    const ListDataPtr data = list ? manager.listDataOfMediaList(*list) : nullptr;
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
    const QList<MediaItemPtr> songs = contentsOfPermanentList(PermanentList::AllSong)->iPodSongs();
    return songs.isEmpty() ? QString() : songs.last()->absoluteUrl().toString();
}
