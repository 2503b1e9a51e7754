#pragma once

#include "library/records/MediaItem.h"
#include "platform/core/Deferred.h"

// What the bars, the queue and the now-playing screen all ask of the player and do with it.

[[nodiscard]] bool isSameSong(const MediaItemPtr &one,
                              const MediaItemPtr &other); // false when either is null
[[nodiscard]] bool isCurrentSong(const MediaItemPtr &song);

// Switches the settings and the player to the next repeat mode, and returns its name for the user.
QString advanceRepeatMode();

// Collects the song, or removes that very song from the favourites once the user has agreed.
void toggleFavourite(const MediaItemPtr &song, Deferred<bool /*collected*/> changed = {});
