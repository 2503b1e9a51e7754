#pragma once

#include "library/database/Database.h"
#include "library/database/StoredPath.h"
#include "library/records/MediaItem.h"

#include <QHash>
#include <QList>
#include <string_view>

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

    // The columns of songinfo that a record is made of. A new one is named here and read in songOf.
    static constexpr std::string_view Numbers[] = {
        "id",       "type",     "artist_id", "album_id", "persistent_id", "folderid",
        "duration", "beginpos", "size",      "embedpic", "bitrate",       "track"};
    static constexpr std::string_view Texts[] = {"title", "url"};
    static constexpr int ColumnCount = std::size(Numbers) + std::size(Texts);
    // What the query selects; its own columns may follow.
    [[nodiscard]] static const QByteArray &selection();
    // Where a row has such a column. A name that isn't there doesn't compile.
    [[nodiscard]] static consteval int number(std::string_view name) { return placeOf(name, Numbers); }
    [[nodiscard]] static consteval int text(std::string_view name) {
        return static_cast<int>(std::size(Numbers)) + placeOf(name, Texts);
    }

    // Null when the song belongs to a row that has gone.
    MediaItemPtr songOf(const Statement &row);
    // A hash of all that the record is made of. 0 for a song of the online service, which has more columns.
    size_t fingerprintOf(const Statement &row);

private:
    static consteval int placeOf(std::string_view name, const std::string_view *columns) {
        int place = 0;
        while (columns[place] != name)
            ++place;
        return place;
    }
    void addWhatIsOnline(MediaItem &song);

    Names artists_;
    Names albums_;
    Names folders_;
    Statement online_;
};

// The songs for which the condition on songinfo holds.
template <class... Values>
QList<MediaItemPtr> songsWhere(const Database &database, const char *condition, const Values &...values) {
    Statement rows(database, "SELECT " + SongReader::selection() + " FROM songinfo WHERE " + condition);
    SongReader reader(database);
    QList<MediaItemPtr> songs;
    for (rows.bind(values...); rows.step();)
        if (const auto song = reader.songOf(rows))
            songs.append(song);
    return songs;
}

// The songs of a file, by its stored path.
[[nodiscard]] QList<MediaItemPtr> songsOfFile(const Database &database, const QString &path);

// The row of a song that may not come from this library: by its online id, its own id or its place.
[[nodiscard]] std::optional<int> findSong(Database &database, const MediaItem &song);

} // namespace library
