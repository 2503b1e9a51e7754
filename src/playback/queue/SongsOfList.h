#pragma once

#include "library/lists/ListData.h"
#include "library/lists/ListTypeNormal.h"
#include "library/records/MediaItem.h"

// The songs of a list of the library, in the order in which they are shown and played. The readers are for
// any thread.
[[nodiscard]] std::function<ListDataPtr()> readerOfList(const ListTypeNormal &list);
[[nodiscard]] std::function<QList<MediaItemPtr>()> readerOfSongs(const ListTypeNormal &list);
[[nodiscard]] QList<MediaItemPtr> songsOfList(const ListTypeNormal &list);

[[nodiscard]] bool isSameList(const ListTypeNormal &one, const ListTypeNormal &other);

struct ListWithSongs {
    ListPtr list;
    QList<MediaItemPtr> songs;
};
[[nodiscard]] ListWithSongs allSongs();
[[nodiscard]] ListPtr listOfEffectSong(); // which was chosen for its effect and plays alone

// Where the user was when the program ended: the list with its songs, or all songs when it has none any more,
// and the song with its time, which is set as the start of its next play.
struct LastPlayed : ListWithSongs {
    MediaItemPtr song; // null when it has left the library
};
[[nodiscard]] LastPlayed lastPlayedList(); // without a list when none was ever played
