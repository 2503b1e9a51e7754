#pragma once

#include "library/database/Database.h"

namespace library::shelf {

// The tables are no part of the schema, so it keeps its version. They are made, and brought up to date, with
// the first connection of a process.
void ensureTables(Database &database);

// An older version noted how like two songs are, always below this. It guessed where they had nothing but
// names in common, and took each track of a cue sheet for each other one.
inline constexpr int Judged = 16;
inline const QByteArray IsGuessed = // in queries
    "(likeness < 4 OR (likeness = 8 AND id IN (SELECT id FROM song_sound WHERE begin >= 0)))";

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
