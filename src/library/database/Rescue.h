#pragma once

#include "library/database/Database.h"

namespace library {

// Whether all of it can be read and fits together.
[[nodiscard]] bool isSound(const Database &library);

// Beside the library lies a whole copy of it, which this makes anew when it is an hour old. On a full disk,
// the older one stays; also where a damage is met on the way, which throws a DatabaseError.
void keepCopy(const Database &library, const QString &path);

// Where there is a copy, there was a library.
[[nodiscard]] bool isLost(const QString &path);

// All that can still be read of one library, in an empty one of the same version.
void takeAll(Database &from, Database &to);

// Makes a library of all that the copy of a damaged one has, and all that can still be read of itself.
// Answers its file, which is whole and on the disk. Nobody may write the damaged one meanwhile. On a full
// disk, or one that lets nothing be read, this throws a DatabaseError.
[[nodiscard]] QString rescueLibrary(const QString &path);
// The damaged file stays beside it.
void replaceLibrary(const QString &path, const QString &rescued);

// What older versions have left there.
void tidyUp(const QString &path);

} // namespace library
