#pragma once

#include "library/database/StoredPath.h"

#include <QSet>
#include <QStringList>

namespace library {

// A disk that isn't mounted leaves a folder without its songs: they are out of reach, not gone. Answers those
// of the folders, by their paths below the application's home, that stood on a disk where none is mounted
// now; new files may have arrived there. One that has all its songs without the disk is a folder like any
// other. It remembers the disks for the next time.
[[nodiscard]] QStringList foldersOfMissingDisks(const QSet<QString> &folders, const StoredFiles &stored);

} // namespace library
