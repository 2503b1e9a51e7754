#pragma once

#include "library/lists/ListTypeNormal.h"
#include "library/records/MediaItem.h"
#include "platform/core/Deferred.h"

// What the menus and dialogs do to the library and the disk.
namespace ListChanges {

using Songs = QList<MediaItemPtr>;

// These tell the user of a failure; done follows a success only. Files, which may be on a disk that is
// asleep, and many songs are dealt with in the background, under a progress indicator.
void addSongs(const Songs &songs, const ListTypeNormal &list, const Deferred<> &done = {});
void removeSongs(const Songs &songs, const ListTypeNormal &list, const Deferred<> &done = {});
void deleteFiles(const Songs &songs);
void deleteList(const ListTypeNormal &list); // an own list, or a folder with all that it holds

enum class Naming { Done, Taken, Invalid, Failed };
[[nodiscard]] Naming createList(const QString &name, ListPtr &created);
[[nodiscard]] Naming createFolder(const QString &name);
[[nodiscard]] Naming rename(const ListTypeNormal &list, const QString &name); // a folder stays in its parent
// The same for the two that make and rename folders.
void nameOnDisk(std::function<Naming()> work, std::function<void(Naming)> done);

void reportClick(const char *label);

} // namespace ListChanges
