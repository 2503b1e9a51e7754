/*
 * Answers questions about songs without changing anything: which song belongs to an id, an online
 * id or a file, which lists hold it, and how many songs of a sort there are. Nearly every method
 * is a single query run through database_->use, with a miss given as null, an empty value, 0 or
 * -1. Song objects come from songsWhere and library::songsOfFile, and plain columns of ids from
 * the helper ids. Where a file is missing, the loan and shelved tables tell which song stands in
 * for it and which list entries wait.
 */
#include "foundation/text/SortKey.h"
#include "library/database/Connections.h"
#include "library/database/Loans.h"
#include "library/lists/ListManager.h"
#include "library/lists/SongQuery.h"
#include "platform/core/Home.h"

#include <algorithm>

using library::songsWhere;
using library::Statement;

namespace {

// Gathers the first column of all rows into any container that has a value_type and <<, so one
// loop fills both lists and sets. Values are bound once, in the order of the placeholders, before
// the first step.
template <class Collection, class... Values>
Collection ids(const library::Database &database, const char *query, const Values &...values) {
    Statement rows(database, query);
    Collection found;
    for (rows.bind(values...); rows.step();)
        found << typename Collection::value_type(rows.int64(0));
    return found;
}

// An invalid date means no lower limit. The smallest qint64 lets any real time pass the strict
// comparison in the queries.
qint64 secondOf(const QDateTime &since) {
    return since.isValid() ? databaseTime(since) : std::numeric_limits<qint64>::min();
}

MediaItemPtr firstOf(const QList<MediaItemPtr> &songs) {
    return songs.isEmpty() ? nullptr : songs.first();
}

} // namespace

MediaItemPtr ListManager::mediaItemWithSongId(int songId) const {
    return database_->use(
        [=](ListDbOperator &database) { return firstOf(songsWhere(database, "id = ?", songId)); });
}

// The song itself has precedence. Only when no row has this id is Loans asked which song it is
// shown as, and that id is then looked up in turn, so the result may still be null.
MediaItemPtr ListManager::mediaItemShownAs(int songId) const {
    const auto song = mediaItemWithSongId(songId);
    return song ? song : mediaItemWithSongId(database_->use([=](ListDbOperator &database) {
        return library::Loans::shownAs(database, songId);
    }));
}

QList<MediaItemPtr> ListManager::mediaItemsWithPersistentId(qint64 persistentId) const {
    return database_->use(
        [=](ListDbOperator &database) { return songsWhere(database, "persistent_id = ?", persistentId); });
}

// When several songs lie in one file, this is the one that begins first, because songsOfFile sorts
// them by position.
MediaItemPtr ListManager::mediaItemsWithFilePath(const QString &path) const {
    return firstOf(songsOfFile(path));
}

QList<MediaItemPtr> ListManager::songsOfFile(const QString &path) const {
    auto songs =
        database_->use([&](ListDbOperator &database) { return library::songsOfFile(database, path); });
    // Songs cut from one file come out in the order in which they lie in it. The sort is stable,
    // so songs with equal positions keep the order in which the database gave them.
    std::ranges::stable_sort(songs, {}, &MediaItem::beginPos);
    return songs;
}

// The sign tells two kinds of id apart: 42 is the song with id 42, while -7000 stands for the
// persistent id 7000.
MediaItemPtr ListManager::mediaItemWithAudioEffectSongId(int bindingId) const {
    if (bindingId > 0)
        return mediaItemWithSongId(bindingId);
    // Widened before the sign is turned, since the smallest int has no positive counterpart of its
    // own size.
    if (const auto song = firstOf(mediaItemsWithPersistentId(-static_cast<qint64>(bindingId))))
        return song;
    // No row has this online id, so a bare Online song that carries just the id is made up. This
    // branch therefore never returns null, whereas a positive id without a song does.
    const auto song = std::make_shared<MediaItem>();
    song->setLocationType(LocationType::Online);
    song->setPersistentID(-static_cast<qint64>(bindingId));
    return song;
}

bool ListManager::hasLocalMediaItemWithPersistentID(qint64 persistentId) const {
    return database_->use([=](ListDbOperator &database) {
        return database.exists("SELECT 1 FROM songinfo WHERE persistent_id = ? AND type <> 2", persistentId);
    });
}

bool ListManager::isSongIDInAnyList(int songId) const {
    return database_->use([=](ListDbOperator &database) {
        return database.exists("SELECT 1 FROM songinlist WHERE songid = ?", songId);
    });
}

bool ListManager::isMediaItem(const MediaItem &song, const ListTypeNormal &list) const {
    return isMediaItemWithId(song.songId(), list);
}

// The numbered placeholders let both halves of the query share the two bound values. Isolated
// duplicates do not matter, as only the existence of a row is asked for.
bool ListManager::isMediaItemWithId(int songId, const ListTypeNormal &list) const {
    return database_->use([&](ListDbOperator &database) {
        // One that the player still shows may wait on the shelf.
        return database.exists(
            "SELECT 1 FROM songinlist WHERE listid = ?1 AND songid = ?2"
            " UNION ALL SELECT 1 FROM shelved_songinlist WHERE listid = ?1 AND songid = ?2",
            list.listid, songId);
    });
}

// Any file of the online song will do, and only songinlist is searched, not the shelf.
bool ListManager::isMediaItemWithPersistentId(qint64 persistentId, const ListTypeNormal &list) const {
    return database_->use([&](ListDbOperator &database) {
        return database.exists("SELECT 1 FROM songinfo JOIN songinlist ON songid = songinfo.id"
                               " WHERE persistent_id = ? AND listid = ?",
                               persistentId, list.listid);
    });
}

bool MediaItem::isFavorite() const {
    // Has to agree with the id of the Favorite entry in SystemLists. The other values of the
    // temporary list play no part, because the lookup reads nothing but listid.
    constexpr int Favorites = 1;
    return ListManager::sharedListManager().isMediaItemWithId(
        songId(), ListTypeNormal(ListKind::Favorite, Favorites, 0, 0));
}

// The limit itself is excluded: a song whose insertedTime equals the converted date is not
// returned.
QList<int> ListManager::songIDsInList(const ListTypeNormal &list, const QDateTime &since) const {
    return database_->use([&](ListDbOperator &database) {
        return ids<QList<int>>(database,
                               "SELECT songid FROM songinlist WHERE listid = ? AND insertedTime > ?",
                               list.listid, secondOf(since));
    });
}

// In the query, place follows loans through any number of steps. If 10 is lent to 20 and 20 to 30,
// it holds (10, 20), (20, 30) and also (10, 30), so song 30 is known to show song 10. UNION drops
// pairs already found, which ends the recursion even when loans form a circle. member holds the
// entries now in the list and lent the shelved ones, both limited by the same date.
QSet<qint64> ListManager::persistentIDInList(const ListTypeNormal &list, const QDateTime &since) const {
    // While a file is missing, another one shows its lists and its online id. What is on loan belongs to the
    // missing song, and the rest to the song itself, which has no online id or another one.
    static constexpr char query[] =
        "WITH RECURSIVE place(missing, song) AS (SELECT id, song FROM loan"
        " UNION SELECT missing, loan.song FROM place JOIN loan ON loan.id = place.song),"
        " member AS (SELECT id, songid FROM songinlist WHERE listid = ?1 AND insertedTime > ?2),"
        " lent AS (SELECT id, songid FROM shelved_songinlist WHERE listid = ?1 AND insertedTime > ?2)"
        " SELECT ifnull(own.persistent_id, songinfo.persistent_id) AS online_id"
        " FROM member JOIN songinfo ON songinfo.id = songid LEFT JOIN stand_in AS own ON own.id = songid"
        " WHERE online_id > 0 AND type <> 0 AND member.id NOT IN (SELECT id FROM lent)"
        " UNION SELECT persistent_id FROM lent JOIN shelved_songinfo AS missing ON missing.id = songid"
        " WHERE persistent_id > 0 AND type <> 0"
        " AND songid IN (SELECT missing FROM place WHERE song IN (SELECT songid FROM member))";
    // The first half yields the members whose entry is not on loan and prefers the online id kept
    // in stand_in to the one in songinfo. The second yields the online ids of missing songs that
    // are shown by some member of this list. An id found by both is returned once.
    return database_->use([&](ListDbOperator &database) {
        return ids<QSet<qint64>>(database, query, list.listid, secondOf(since));
    });
}

QList<qint64> ListManager::songPersistentIdsWithLocalFile() const {
    return database_->use([](ListDbOperator &database) {
        return ids<QList<qint64>>(
            database, "SELECT persistent_id FROM songinfo WHERE persistent_id > 0 AND type NOT IN (0, 2)");
    });
}

QMultiHash<int, QString> ListManager::filesOfOnlineSongs() const {
    return database_->use([](ListDbOperator &database) {
        library::Names folders(database, "folder", "folder");
        Statement rows(database, "SELECT persistent_id, type IN (1, 4), folderid, url FROM songinfo"
                                 " WHERE persistent_id > 0 AND type NOT IN (0, 2)");
        // One online song can have several files, so each key may hold more than one path.
        QMultiHash<int, QString> files;
        // For types 1 and 4 the folder is relative to the home directory. Home and folder are
        // joined without a separator, and only the file name gets one: "/home/me", "/Music" and
        // "a.mp3" give "/home/me/Music/a.mp3". For the other types the folder is used as it is.
        while (rows.step())
            files.insert(rows.integer(0), (rows.integer(1) ? Home::path() : QString()) +
                                              folders[rows.int64(2)] + u'/' + rows.text(3));
        return files;
    });
}

// Downloads are told by their folder, whose id is the same number as the id of WebMusic in
// SystemLists.
QList<qint64> ListManager::persistentIdsOfDownloads() const {
    return database_->use([](ListDbOperator &database) {
        return ids<QList<qint64>>(
            database, "SELECT persistent_id FROM songinfo WHERE persistent_id > 0 AND folderid = 1999999");
    });
}

QString ListManager::filePathOfMediaItemPersistentId(qint64 persistentId) const {
    return database_->use([=](ListDbOperator &database) {
        // Only ids above zero count as online ids, as in the queries above, so 0 must not find a
        // song that has none.
        return persistentId <= 0
                   ? QString()
                   : database
                         .text("SELECT url FROM v_songinfo WHERE persistent_id = ? AND type IN (1, 3, 4, 5)",
                               persistentId)
                         .value_or(QString());
    });
}

// Reads the stored bitrate by the song's id, not the one the object may carry, and gives 0 when
// there is no row.
int ListManager::queryBitrateOfMediaItem(const MediaItem &song) const {
    return database_->use([&](ListDbOperator &database) {
        return static_cast<int>(
            database.integer("SELECT bitrate FROM songinfo WHERE id = ?", song.songId()).value_or(0));
    });
}

int ListManager::amountOfMediaItemWithTheSamePath(const QString &path) const {
    return database_->use([&](ListDbOperator &database) {
        return static_cast<int>(library::songsOfFile(database, path).size());
    });
}

bool ListManager::isTrackOfSheet(int songId) const {
    // A track may start at the very beginning of its file, so a begin of 0 counts too. A song
    // without a row in song_sound is no track.
    return database_->use([=](ListDbOperator &database) {
        return database.exists("SELECT 1 FROM song_sound WHERE id = ? AND begin >= 0", songId);
    });
}

// Songs that are streamed have no folder, and indices alone can count both.
int ListManager::localSongsCount() const {
    // With 500 songs, 120 of them streamed and without a folder, the result is 380. A song of type
    // 2 that does have a folder is still counted as local.
    return database_->use([](ListDbOperator &database) {
        return static_cast<int>(
            database
                .integer("SELECT (SELECT count(*) FROM songinfo)"
                         " - (SELECT count(*) FROM songinfo WHERE folderid = 0 AND type = 2)")
                .value_or(0));
    });
}

bool ListManager::hasLocalSongs() const {
    return database_->use(
        [](ListDbOperator &database) { return database.exists("SELECT 1 FROM songinfo WHERE type <> 2"); });
}

int ListManager::songCountOfType(LocationType type) const {
    // Online songs and values outside the range of types are not counted. The -1 keeps them apart
    // from a type that merely has no songs, which gives 0.
    if (type == LocationType::Online || type < LocationType::MediaLibrary ||
        type > LocationType::CachedAbsolute)
        return -1;
    return static_cast<int>(database_
                                ->use([=](ListDbOperator &database) {
                                    return database.integer("SELECT count(*) FROM songinfo WHERE type = ?",
                                                            static_cast<int>(type));
                                })
                                .value_or(-1));
}

QStringList ListManager::identifierByArtist(const QString &artist) const {
    return database_->use([&](ListDbOperator &database) {
        QStringList identifiers;
        if (artist.isEmpty())
            return identifiers;
        // The name is converted before it is compared, so artists are found by their spelling and
        // not by the exact name. This works only as long as the spelling column is filled with the
        // same conversion.
        Statement rows(database, "SELECT identifier FROM songinfo JOIN artist ON artist_id = artist.id"
                                 " WHERE artist.spelling = ?");
        for (rows.bind(transformToPinchedPinyin(artist)); rows.step();)
            identifiers.append(rows.text(0));
        return identifiers;
    });
}

QString ListManager::artistByAlias(const QString &alias) const {
    return database_->use([&](ListDbOperator &database) {
        return database
            .text("SELECT artistname FROM artist_name JOIN artist_alias ON nameid = id WHERE artistalias = ?",
                  alias)
            .value_or(QString());
    });
}
