#pragma once

#include "library/records/MediaItem.h"

class UIView;

// Opens the share picker from a song's menu. The playing song goes with a picture of the now-playing screen,
// any other with one of the view.
void shareSongFromMenu(const MediaItemPtr &song, bool isPlaying, const std::shared_ptr<UIView> &view);
