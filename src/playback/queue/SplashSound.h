#pragma once

#include "library/records/MediaItem.h"

// The splash's sound goes through the player, but is no music.
inline constexpr int SplashSoundId = -1;

[[nodiscard]] inline bool isSplashSound(const MediaItemPtr &item) {
    return item && item->songId() == SplashSoundId;
}
