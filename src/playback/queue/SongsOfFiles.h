#pragma once

#include "library/records/MediaItem.h"

// Songs for files that may lie outside the library, in their order. Each has an id that no song of the
// library has. The first one has its tags at once, so that it can sound, and the others get theirs soon.
[[nodiscard]] QList<MediaItemPtr> songsOfFiles(const QStringList &paths);
