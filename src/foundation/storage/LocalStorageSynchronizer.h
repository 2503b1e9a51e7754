#pragma once

#include <QString>

// Keeps a copy of what the online home page stores in the web engine, whose files may be cleared any time.
namespace LocalStorageSynchronizer {

// Once at the start, before any page is shown: whichever of the file and its copy is missing comes back from
// the other, and both from the preset that comes with the program. An existing file is never replaced.
void synchroniseLocalStorage();

[[nodiscard]] QString activeLocalStorageFileName(); // null without an online home page
[[nodiscard]] QString backLocalStorageFileName();

// Texts of the program's own beside the copy.
void setExternalStorageData(const QString &text, const QString &key, bool append);
[[nodiscard]] QString externalStorageDataForKey(const QString &key); // null when there is none

} // namespace LocalStorageSynchronizer
