#pragma once

#include "library/database/ListDbOperator.h"
#include "library/records/MediaItem.h"

// Reading songs: every query of songs selects these columns of v_songinfo and reads each row the same way.
namespace library {

inline const QByteArray songColumns =
    "v_songinfo.id, type, title, artist, album, persistent_id, url, duration,"
    " beginpos, size, embedpic, bitrate, rating, realBitrate, track,"
    " downloadURLList, MVURLList, auditionURLList";
constexpr int songColumnCount = 18; // a query's own columns come after these

[[nodiscard]] MediaItemPtr songOfRow(const Statement &row);

// The songs for which the condition on v_songinfo holds.
template <class... Values>
QList<MediaItemPtr> songsWhere(const Database &database, const char *condition, const Values &...values) {
    Statement rows(database, "SELECT " + songColumns + " FROM v_songinfo WHERE " + condition);
    QList<MediaItemPtr> songs;
    for (rows.bind(values...); rows.step();)
        songs.append(songOfRow(rows));
    return songs;
}

// The songs of a file, by its stored path.
[[nodiscard]] QList<MediaItemPtr> songsOfFile(const Database &database, const QString &path);

// The row of a song that may not come from this library: by its online id, or by its own id or its place.
[[nodiscard]] std::optional<int> findSong(Database &database, const MediaItem &song);

} // namespace library
