#pragma once

#include "platform/core/Notice.h"

#include <QList>
#include <QVariant>

enum ListChange : unsigned {
    KListMayBeChangeLists = 1,
    KListMayBeChangeSongsAdded = 2,   // to a list
    KListMayBeChangeSongsRemoved = 4, // from a list
    KListMayBeChangeListCleared = 8,
    KListMayBeChangeSongs = 16, // of the library
    KListMayBeChangeRenamed = 32,
    KListMayBeChangeAlbumIds = 64,
    KListMayBeChangePlayRecord = 128,
    KListMayBeChangeSongInfo = 256,
    KListMayBeChangeFolderDeleted = 512,
};

enum class ListChangeSubtype {
    ListDeleted = -1,
    None = 0,
    Created = 1,
    SongsWritten = 2,
    SynchronizationFinished = 3,
    FilesDeleted = 4, // by the user
};

// What may have changed; whoever shows any of it reads it again.
struct LibraryChange {
    unsigned mayBeChange = 0; // bits of ListChange
    ListChangeSubtype subtype = ListChangeSubtype::None;
    QVariant relateObject = {}; // the ListPtr, MediaItemPtr or persistent id concerned, if any
};

namespace Notices {
// On the main thread after each change to the library, unless a synchronisation mutes it.
inline constexpr Notice<LibraryChange> KNotificationListNotify{u"KNotificationListNotify"};
// On the main thread, before the change itself: whoever knows a song by the first id finds it under the
// second now, since its file is missing and another stands for it.
inline constexpr Notice<QList<std::pair<int, int>>> SongsHaveNewIds{u"SongsHaveNewIds"};
// Likewise: the first has stood for a missing song that is back, as the second. It stays what it is, but
// lists may have the second in its place.
inline constexpr Notice<QList<std::pair<int, int>>> SongsAreBack{u"SongsAreBack"};
// On the main thread: the file of the library seems to be damaged (ListManager::isBeingRescued).
inline constexpr Notice<> LibraryRescueBegins{u"LibraryRescueBegins"};
// Likewise: what could still be read of it is there again, which may be all.
inline constexpr Notice<> LibraryRescued{u"LibraryRescued"};
} // namespace Notices
