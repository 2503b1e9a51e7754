#pragma once

#include "library/lists/ListTypeNormal.h"
#include "library/records/MediaItem.h"

// The songs of a list of the library, in the order in which they are shown and played.
[[nodiscard]] QList<MediaItemPtr> songsOfList(const ListTypeNormal &list);
[[nodiscard]] std::function<QList<MediaItemPtr>()>
readerOfSongs(const ListTypeNormal &list); // for any thread

struct ListWithSongs {
    ListPtr list;
    QList<MediaItemPtr> songs;
};

// Where the user was when the program ended: the list with its songs, and the song with its time, which is
// set as the start of its next play. Nothing when the list or the song has gone.
struct LastPlayed : ListWithSongs {
    MediaItemPtr song;
};
[[nodiscard]] std::optional<LastPlayed> lastPlayed();
