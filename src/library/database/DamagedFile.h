#pragma once

#include "library/database/Database.h"

namespace library {

// The first pages of a database say where each table begins: without them nothing of it can be found. So that
// is also written into a small file beside it, when it has changed.
void noteSchema(const Database &database, const QString &path);

// A damaged database in memory, with all pages that can be read. Each is asked for once, since a bad disk
// takes seconds over each one that it has lost.
[[nodiscard]] Database readDamagedFile(const QString &path);

} // namespace library
