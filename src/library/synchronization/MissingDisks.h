#pragma once

#include "library/synchronization/SongFiles.h"

namespace library {

// A disk that isn't mounted leaves a folder without its songs: they are out of reach, not gone. Answers those
// of the folders, by their paths below the application's home, that held songs on another disk than they
// stand on now. It remembers the disks for the next time.
[[nodiscard]] QStringList foldersOfMissingDisks(const QSet<QString> &folders, const SongFiles &files,
                                                const StoredFiles &stored);

} // namespace library
