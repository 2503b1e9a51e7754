#pragma once

#include "library/lists/ListTypeNormal.h"
#include "library/records/MediaItem.h"

// Between the player and a list on the screen. The list carries the text that is searched for in it.
namespace ListPlayback {

[[nodiscard]] bool isQueueFrom(const ListTypeNormal &list);
[[nodiscard]] std::optional<int> playingSongId(const ListTypeNormal &list); // only while the queue is from it

// A tap on a song: the shown ones become the queue and it plays; the playing one pauses or goes on.
void play(const MediaItemPtr &song, const ListTypeNormal &list, const QList<MediaItemPtr> &shown);

// Looking something up leaves the queue alone. Once the text is erased, a queue of what was found is the
// whole list again.
void endSearch(const ListTypeNormal &list, const QList<MediaItemPtr> &all);
void followSort(const ListTypeNormal &list); // the queue keeps its songs, in their new order

} // namespace ListPlayback
