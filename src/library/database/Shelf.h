#pragma once

#include "library/database/ListDbOperator.h"

// Songs are stored by their path below Documents, which is a link to whichever folder the user named last.
// When it leads elsewhere, the songs of the former folder wait on the shelf: extra tables that keep their
// rows, list memberships and picture choices, until a folder that holds their files is named again.
namespace library::shelf {

// The tables are made when they are first needed, so the schema keeps its version.
inline constexpr const char *Tables[] = {"documents_target", "shelved_file", "shelved_songinfo",
                                         "shelved_songinlist", "shelved_songpic"};
void createTables(Database &database);

// The folder that the stored paths are meant below; null for the home's own Documents.
[[nodiscard]] QString target(const Database &database);
// Inside a transaction.
void changeTarget(ListDbOperator &database, const QString &folder);

} // namespace library::shelf
