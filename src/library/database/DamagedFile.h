#pragma once

#include "library/database/Database.h"

#include <optional>

namespace library {

// The first pages of a database say where each table begins: without them nothing of it can be found. So that
// is also written into a small file beside it, when it has changed.
void noteSchema(const Database &database, const QString &path);

// What can still be read of a damaged database and its log, in memory; nothing when it isn't damaged after
// all. Each page is asked for once, since a bad disk takes seconds over each one that it has lost. Nobody may
// write the file meanwhile.
[[nodiscard]] std::optional<Database> readDamagedFile(const QString &path);

} // namespace library
