#pragma once

#include "library/database/Shelf.h"
#include "library/records/MediaItem.h"

#include <QHash>
#include <QSet>

namespace library {

// Writes songs into the database, many in a row. A song that is there already keeps its row, and with it its
// lists: also when its file has changed, has moved or was away, and when it has been downloaded.
class SongWriter {
public:
    // Files below the application's home belong to the folders of the identity.
    SongWriter(ListDbOperator &database, int identity);

    // Answers the song's row. A file that hasn't changed since it was last written is only marked as seen,
    // unless the update is forced.
    int replaceSongInfo(const MediaItem &song, bool forceUpdate);

private:
    struct Place {
        int folder = 0;
        QString url; // in a folder, the file's name
    };
    struct Row {
        int id;
        bool isUpToDate;
        bool isOfAnotherFile = false; // which has replaced the song's own
    };

    Place placeOf(const MediaItem &song);
    std::optional<Row> find(const MediaItem &song, const Place &place);
    std::optional<Row> findAtPlace(const MediaItem &song, const Place &place);
    [[nodiscard]] bool isOfAnotherFile(const Statement &row, const Place &place) const;
    [[nodiscard]] MediaItemPtr withNamesOfService(int row, const MediaItem &song) const;
    int add(const MediaItem &song);
    void update(int row, const MediaItem &song, const Place &place);
    bool keepChoices(int row, const MediaItem &song) const;

    ListDbOperator &database_;
    const int identity_;
    QHash<QString, int> folders_;
    QHash<QString, int> artists_;
    QHash<QString, int> albums_;
    QHash<QString, int> genres_;
    QSet<int> written_;
    std::optional<Shelf> shelf_; // made for the first file

    Statement deviceSong_;
    Statement onlineSong_;
    Statement streamedSong_;
    Statement songsOfFile_;
    Statement markSeen_;
    Statement insert_;
    Statement joinLists_;
    Statement update_;
    Statement updateSound_;
};

} // namespace library
