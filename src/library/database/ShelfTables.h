#pragma once

#include "library/database/Database.h"

namespace library::shelf {

// The tables are no part of the schema, so it keeps its version. They are made with the first connection.
inline constexpr const char *Tables[] = {
    "documents_target", "shelved_file",   "shelved_songinfo", "shelved_songinlist",
    "shelved_songpic",  "shelved_lately", "song_sound",       "heir",
    "stand_in",         "deleted_song"};
void ensureTables(Database &database);

// Songs are stored by their path below Documents, which is a link to whichever folder the user named last:
// that folder, null for the home's own Documents.
[[nodiscard]] QString target(const Database &database);
inline const QByteArray MusicFolder =
    "ifnull((SELECT path FROM documents_target), '/Documents')"; // in queries

// What a title begins with, in queries: others may add guests and remarks. Indexes find songs by it.
inline QByteArray beginningOf(const QByteArray &title) {
    return "substr(" + title + ", 1, instr(replace(replace(replace(replace(lower(" + title +
           "), ' [', ' ('), ' - ', ' ( '), ' feat', ' (eat'), ' ft', ' (t') || ' (', ' (') - 1)";
}

} // namespace library::shelf
