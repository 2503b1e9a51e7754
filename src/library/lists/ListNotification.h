#pragma once

#include <QString>

// Posted on the main thread after each change to the library, unless a synchronisation mutes it. The user
// info says what may have changed; whoever shows any of it reads it again.
inline const QString KNotificationListNotify = QStringLiteral("KNotificationListNotify");

inline const QString KListUserInfoKeyMayBeChange = QStringLiteral("MayBeChange"); // bits of ListChange
inline const QString KListUserInfoKeyMayBeChangeSubtype =
    QStringLiteral("MayBeChangeSubtype"); // ListChangeSubtype
// The list (ListPtr) or the song (MediaItemPtr) concerned; missing when there is none.
inline const QString KListUserInfoKeyWhatMayBeChangeRelateObject =
    QStringLiteral("KListUserInfoKeyWhatMayBeChangeRelateObject");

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
};
