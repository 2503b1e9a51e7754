#pragma once

#include "library/database/Database.h"
#include "library/database/DiskAnswers.h"
#include "library/lists/APPIdentifierItem.h"

#include <QDateTime>

namespace library {

// What a change has done to songs that others may know by their ids: see the notices of these names.
struct SongNews {
    QList<std::pair<int, int>> haveNewIds;
    QList<std::pair<int, int>> areBack;
};

} // namespace library

// A connection to the song database, with the writes that the library's changes are made of. They all throw
// library::DatabaseError when the database fails, which undoes the caller's transaction.
class ListDbOperator : public library::Database {
public:
    // Makes the file when it is missing and brings it to the newest schema.
    explicit ListDbOperator(const QString &path, Access access = Access::Full);
    ListDbOperator(const ListDbOperator &) = delete;
    ListDbOperator &operator=(const ListDbOperator &) = delete;

    const QString dbFilePath;
    const bool isReadOnly;
    void releasePages(); // what it holds of the file in memory

    // Whether this connection has written anything since the last call but lists, what is in them and how
    // often songs were played.
    bool takeSongsWritten() noexcept { return std::exchange(hasWrittenSongs_, false); }
    library::SongNews news;    // of the present change
    library::DiskAnswers disk; // for it
    void countPlay(int song);
    // Changes with what other connections write.
    [[nodiscard]] qint64 versionOfOthers() const { return integer("PRAGMA data_version").value_or(0); }

    // The folders of an application belong to its identity: 1 is this one, whose folders are given below its
    // home; 0 stands for folders given by their whole path.
    static constexpr int AbsoluteFolders = 0;
    static constexpr int OwnFolders = 1;
    // The row of that bundle identifier, added or brought up to date.
    int getAppIdentifierId(const APPIdentifierItem &identity);

    // The rows of names; made when they are missing. An empty name has row 0.
    int artistId(const QString &name);
    int albumId(const QString &name, int artistId); // an album is known by its name alone
    int genreId(const QString &name);
    // The song whose artwork stands for the album.
    void setAlbumPersistentId(const QString &album, const QString &artist, qint64 persistentId);

    // The cache, the downloads and the Documents folder: lists know them by these ids, so their rows stay.
    static constexpr char FixedFolders[] = "(1999998, 1999999, 2100000)";
    int getFolderIdWithValue(const QString &path, int identity); // made when it is missing
    std::optional<int> findFolder(const QString &path, int identity);
    // These two go for all folders below it as well. Songs keep their lists when their folder is renamed, and
    // leave the library with it when it is deleted; no file is touched.
    void renameFolderName(const QString &newPath, const QString &oldPath, int identity);
    void deleteFolderByFolderName(const QString &path, int identity);
    void deleteInvalidFolders(); // those marked so, with their songs

    // The id of the newest song that there has ever been, for a statement. That song may be on the shelf:
    // once it is back, it must not pass for one that has come since.
    static constexpr char NewestSong[] = "(SELECT ifnull(max(seq), 0) FROM sqlite_sequence"
                                         " WHERE name = 'songinfo')";
    // Marks the songs for which the condition holds. Who is written anew before the marked ones go stays.
    void markSongs(const QByteArray &condition, const QVariantList &values = {});
    // Deletes the songs for which the condition on songinfo holds: those of the cache and of the device's
    // media library, for the user's own files wait on the shelf. One that the online service has too stays
    // while it is in a list, and is streamed from then on.
    void removeSongs(const QByteArray &condition, const QVariantList &values = {});
    bool streamSongsInLists(const QByteArray &condition, const QVariantList &values = {}); // that part alone

private:
    bool hasWrittenSongs_ = false;
};

// The database counts time in whole seconds since 2001; 0 is never.
[[nodiscard]] qint64 databaseTime(const QDateTime &time);
// What the songs of a folder are sorted by.
[[nodiscard]] QString fileNameSortKey(const QString &fileName);
