#pragma once

#include "library/database/Database.h"
#include "library/database/StoredPath.h"
#include "library/records/MediaItem.h"

#include <QHash>
#include <QList>

// Reading songs out of the database.
namespace library {

// The names in one of the small tables. Each is read once, and all together when there are many to read.
class Names {
public:
    Names(const Database &database, const QByteArray &table, const QByteArray &column);
    const QString &operator[](qint64 id); // null without a row

private:
    static constexpr int FewNames = 50;

    Statement one_;
    Statement all_;
    QHash<qint64, QString> known_;
};

// Makes records of the rows of one query of songinfo. What many songs share, the names of artists and albums
// and the paths of folders, is read once for all of them in place of being joined to each.
class SongReader {
public:
    explicit SongReader(const Database &database);

    // What the query selects; its own columns may follow.
    static constexpr char Columns[] =
        "songinfo.id, type, title, songinfo.artist_id, album_id, songinfo.persistent_id, url, folderid,"
        " duration, beginpos, size, embedpic, bitrate, track";
    static constexpr int ColumnCount = 14;

    // Null when the song belongs to a row that has gone.
    MediaItemPtr songOf(const Statement &row);
    // A hash of all that the record is made of. 0 for a song of the online service, which has more columns.
    size_t fingerprintOf(const Statement &row);

private:
    void addWhatIsOnline(MediaItem &song);

    Names artists_;
    Names albums_;
    Names folders_;
    Statement online_;
};

// The songs for which the condition on songinfo holds.
template <class... Values>
QList<MediaItemPtr> songsWhere(const Database &database, const char *condition, const Values &...values) {
    Statement rows(database,
                   QByteArrayLiteral("SELECT ") + SongReader::Columns + " FROM songinfo WHERE " + condition);
    SongReader reader(database);
    QList<MediaItemPtr> songs;
    for (rows.bind(values...); rows.step();)
        if (const auto song = reader.songOf(rows))
            songs.append(song);
    return songs;
}

// The songs of a file, by its stored path.
[[nodiscard]] QList<MediaItemPtr> songsOfFile(const Database &database, const QString &path);

// The row of a song that may not come from this library: by its online id, its place or its own id.
[[nodiscard]] std::optional<int> findSong(Database &database, const MediaItem &song);

} // namespace library
