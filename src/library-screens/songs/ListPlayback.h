#pragma once

#include "library/lists/ListTypeNormal.h"
#include "library/records/MediaItem.h"

// Between the player and a list on the screen. The list carries the text that is searched for in it.
namespace ListPlayback {

[[nodiscard]] bool isQueueFrom(const ListTypeNormal &list);
[[nodiscard]] std::optional<int> playingSongId(const ListTypeNormal &list); // only while the queue is from it

// A tap on a song: the shown ones become the queue and it plays; the playing one pauses or goes on.
void play(const MediaItemPtr &song, const ListTypeNormal &list, const QList<MediaItemPtr> &shown);

// After a search or a sort: the queue follows, as long as its song is still shown.
void follow(const ListTypeNormal &list, const QList<MediaItemPtr> &shown);

} // namespace ListPlayback
