#pragma once

#include "library/lists/ListTypeNormal.h"
#include "library/records/MediaItem.h"
#include "platform/core/Deferred.h"

// The questions that come before a change to lists, folders and files, and the changes themselves. Each keeps
// what it names until it is answered, and says so when the change fails.
namespace ListDialogs {

// With songs, they go into the new list, and then done is called.
void showNewList(const QList<MediaItemPtr> &songs = {}, Deferred<> done = {});
void showNewFolder();

// Of an own list or a folder.
void showRename(const ListPtr &list);
void showDelete(const ListPtr &list);

// Songs of the device's media library are left out. The files go in the background, after confirmed.
void showDeleteFiles(const QList<MediaItemPtr> &songs, Deferred<> confirmed = {});
void showUncollect(const MediaItemPtr &song, Deferred<> done = {});
void showDeleteAllDownloads();

[[nodiscard]] QString defaultNewListName();
[[nodiscard]] QString defaultNewFolderName();

} // namespace ListDialogs
