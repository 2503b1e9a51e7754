#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "library/database/StoredPath.h"
#include "library/lists/APPIdentifierItem.h"
#include "library/lists/ListData.h"
#include "library/lists/ListNotification.h"
#include "library/lists/ListTypeNormal.h"
#include "library/records/ConcreteMediaItem.h"
#include "platform/core/Deferred.h"
#include "platform/core/DispatchQueue.h"

#include <QHash>
#include <QMap>
#include <QSet>
#include <QVariantMap>
#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>

class ListDbOperator;
namespace library {
class Connections;
class Shelf;
class SongLists;
} // namespace library

// The system's own lists, by the number that callers know them by.
enum class PermanentList {
    AllSong = 0,
    AllArtist = 1,
    AllAlbum = 2,
    Favorite = 3,
    WebMusic = 4,
    DocumentsFolder = 5,
    UserCreatedFolder = 6,
    RecentAdd = 7,
    RecentPlay = 8,
    AllGenre = 9,
};

// What puts a song into its section...
enum class GroupBy {
    Title = 0,
    Artist = 2,
    Album = 3,
    FileName = 4,
    TimeAdded = 5,
    TimeInserted = 6,
    None = 7
};
// ... and what orders songs within one grouping value.
enum class OrderBy {
    Title = 0,
    Artist = 2,
    Album = 3,
    Track = 4,
    FileName = 5,
    TimeAdded = 6,
    TimeInserted = 7,
    None = 8,
};

// The one way to the song library: its songs, the lists they are in, and what hangs on a song.
//
// Any thread may call; each call has a connection of its own and is done whole or not at all. Reading answers
// nothing, and writing false, when the database can't be used.
// Lists given to a change are brought up to date.
class ListManager : public RaBaseSingleton<ListManager> {
public:
    static ListManager &sharedListManager() { return shared(); }

    // A library in a file of that name in the data folder.
    explicit ListManager(const QString &databaseName = QStringLiteral("ratb"));
    ~ListManager();

    // At the start: opens the file and brings it to the newest schema. Whoever meets a damage in it, now or
    // later, has it looked at and mended beside all other work.
    bool ensureDBExecutable();
    // Until that is over, the library seems to be empty.
    [[nodiscard]] bool isBeingRescued() const noexcept { return willMend_ && isDBExecutable_; }
    // How that went: whether the file can be read, and how many songs a damaged one still had, which
    // is told once.
    [[nodiscard]] bool isDBExecutable() const noexcept { return isDBExecutable_; }
    std::optional<int> takeRescuedSongs();
    // How often it has refused something since: another program held it, or the disk was full.
    [[nodiscard]] int failures() const noexcept;
    // What somebody reads here; nothing if it has refused something meanwhile. Who acts on what is missing
    // asks this way, since a library that can't be read only seems to be empty.
    template <class Read>
    [[nodiscard]] auto unlessRefused(Read read) const {
        const int before = failures();
        auto answer = std::optional(read());
        if (failures() != before)
            answer.reset();
        return answer;
    }
    // When the program ends: this leaves the database as a single file.
    void closeIdleConnections();

    // For many changes in a row: they are quicker until the answer is given up.
    [[nodiscard]] std::shared_ptr<void> manyChanges();

    // Mutes the notification of changes; muted until the first synchronisation has finished.
    void setNeedNotify(bool notify) noexcept { needNotify_ = notify; }
    [[nodiscard]] bool needNotify() const noexcept { return needNotify_; }
    void postAsynNotificationToMainThreadWithChanges(unsigned changes,
                                                     ListChangeSubtype subtype = ListChangeSubtype::None,
                                                     const QVariant &object = {}) const;

    // Which lists there are.

    [[nodiscard]] QList<ListPtr> mediaLists() const;  // the rows of the list screen
    [[nodiscard]] QList<ListPtr> customLists() const; // the user's own, by name
    [[nodiscard]] ListPtr permanentListByPermanentListType(PermanentList type) const;
    [[nodiscard]] ListPtr userdefinedListByListName(const QString &name) const;
    [[nodiscard]] ListPtr onlineListWithType(int type, int onlineId) const;
    [[nodiscard]] ListPtr newestListTypeNormal(const ListTypeNormal &list) const; // the same, read again
    [[nodiscard]] static ListPtr mediaList(ListKind kind, const QString &name, const QList<ListPtr> &lists);
    [[nodiscard]] bool hasList(const ListTypeNormal &list) const;
    [[nodiscard]] bool listExist(const QString &name) const;
    [[nodiscard]] qint64 iPodListIdentifierByListName(const QString &name) const;

    // What is in a list.

    // Null when the kind of list has no songs in the library, or the grouping doesn't fit it.
    [[nodiscard]] ListDataPtr listDataOfMediaList(const ListTypeNormal &list, GroupBy group = GroupBy::Title,
                                                  OrderBy order = OrderBy::Title) const;
    [[nodiscard]] ListDataPtr listDataOfAllSongs(const ListTypeNormal &list) const; // in the stored sort

    // Changes to lists.

    ListPtr addMediaList(const QString &name, qint64 persistentId = 0, int userId = 0);
    bool deleteMediaList(const ListPtr &list);
    bool renameMediaList(const ListPtr &list, const QString &name);
    bool setIdentifier(qint64 identifier, const QString &listName);

    // Folders by their path below the application's home.
    bool addFolder(const QString &path);
    bool addFolders(const QStringList &paths);
    bool renameFolder(const ListPtr &folder, const QString &newPath);
    bool deleteFolder(const ListPtr &folder); // with its songs; no file is touched
    bool deleteFolderByName(const QString &path);

    // Songs in lists: own lists, favourites and those of an account.

    // A song that the library doesn't know yet joins it. The dates, when given, are one for each song.
    bool addMediaItem(const QList<MediaItemPtr> &songs, const ListPtr &list,
                      const QList<QDateTime> &insertedTimes = {});
    bool addMediaItemWithPersistentIDs(const QList<qint64> &persistentIds, const ListPtr &list);
    bool addMediaItemWithId(int songId, const ListPtr &list);
    // Songs of another list keep the dates at which they joined that.
    bool addMediaItemWithIDs(const QList<int> &songIds, const ListPtr &list,
                             const ListTypeNormal *other = nullptr);

    // An online song that no other list holds leaves the library.
    bool removeMediaItem(const MediaItemPtr &song, const ListPtr &list);
    bool removeMediaItems(const QList<MediaItemPtr> &songs, const ListPtr &list);
    bool removeMediaItemWithId(int songId, const ListPtr &list);
    bool removeMediaItemWithIds(const QList<int> &songIds, const ListPtr &list);
    // Online songs by their ids there. A file that only stands for one of them keeps its own place in the
    // list.
    bool removeOnlineSongs(const QList<int> &onlineIds, const ListPtr &list);
    bool clearMediaList(const ListPtr &list);

    bool copyMediaItemsFromList(const ListTypeNormal &source, const ListTypeNormal &target);
    bool copyGlobalFavoriteToList(const ListTypeNormal &target);

    // Offline copies of online lists.

    ListPtr addOnlineList(const QString &title, int onlineId, int type);
    bool addOnlineMediaItems(const QList<int> &onlineSongIds, const ListTypeNormal &list);
    // The cached files that no other offline list has; songs in lists stay, online.
    bool removeOnlineMediaItemsInList(const ListTypeNormal &list);
    bool clearUserCache();

    // Finding songs.

    [[nodiscard]] MediaItemPtr mediaItemWithSongId(int songId) const;
    [[nodiscard]] MediaItemPtr mediaItemShownAs(int songId) const; // or the one that stands for it
    [[nodiscard]] QList<MediaItemPtr> mediaItemsWithPersistentId(qint64 persistentId) const;
    [[nodiscard]] MediaItemPtr mediaItemsWithFilePath(const QString &path) const; // the first one of the file
    [[nodiscard]] QList<MediaItemPtr> songsOfFile(const QString &path) const;     // several with a cue sheet
    // By the id that an effect is bound to: a song id, or minus an online song's id.
    [[nodiscard]] MediaItemPtr mediaItemWithAudioEffectSongId(int bindingId) const;

    [[nodiscard]] bool hasLocalMediaItemWithPersistentID(qint64 persistentId) const;
    [[nodiscard]] bool isSongIDInAnyList(int songId) const;
    [[nodiscard]] bool isMediaItem(const MediaItem &song, const ListTypeNormal &list) const;
    [[nodiscard]] bool isMediaItemWithId(int songId, const ListTypeNormal &list) const;
    [[nodiscard]] bool isMediaItemWithPersistentId(qint64 persistentId, const ListTypeNormal &list) const;

    // With a time, those that have joined the list after it.
    [[nodiscard]] QList<int> songIDsInList(const ListTypeNormal &list, const QDateTime &since = {}) const;
    [[nodiscard]] QSet<qint64> persistentIDInList(const ListTypeNormal &list,
                                                  const QDateTime &since = {}) const;
    [[nodiscard]] QList<qint64> songPersistentIdsWithLocalFile() const;
    // By their online ids, as the library has them.
    [[nodiscard]] QMultiHash<int, QString> filesOfOnlineSongs() const;
    [[nodiscard]] QList<qint64> persistentIdsOfDownloads() const;
    [[nodiscard]] QString filePathOfMediaItemPersistentId(qint64 persistentId) const; // as stored
    [[nodiscard]] int queryBitrateOfMediaItem(const MediaItem &song) const;
    // Above 1: a cue sheet's tracks.
    [[nodiscard]] int amountOfMediaItemWithTheSamePath(const QString &path) const;
    // One of them, as its file was read last, also when the library has lost the others.
    [[nodiscard]] bool isTrackOfSheet(int songId) const;
    [[nodiscard]] int localSongsCount() const;
    [[nodiscard]] bool hasLocalSongs() const;
    [[nodiscard]] int songCountOfType(LocationType type) const; // -1 for online songs
    [[nodiscard]] QStringList identifierByArtist(const QString &artist) const;
    [[nodiscard]] QString artistByAlias(const QString &alias) const;

    // Adding, changing and deleting songs.

    // Answers the song's id, 0 when it could not be stored. With a list, the song joins it too. Of a file,
    // this holds whatever a pass has read there.
    int addNewMediaItem(const MediaItemPtr &song, const APPIdentifierItem *identity = nullptr,
                        const ListPtr &list = nullptr);
    // Many at once, in one step and with one notification: all of them or none.
    bool addNewMediaItems(const QList<MediaItemPtr> &songs, const APPIdentifierItem *identity = nullptr);
    bool updateSongInfo(const MediaItemPtr &song, const APPIdentifierItem *identity = nullptr);
    bool updateSongInfo(int songId, bool embeddedPictureExists);
    bool updateMediaItem(const MediaItemPtr &song); // it has been played

    // Deletes songs and their files. A file that several songs share goes with the last of them; a song that
    // the online service has too stays, online, while it is in a list. False when a file can't go: its songs
    // keep their places.
    bool deleteSongFileByMediaItemOrPath(const QList<MediaItemPtr> &songs);
    bool deleteSongFileByMediaItemOrPath(const QStringList &paths);
    // Files go before their songs. While somebody holds this, those aren't taken for missing.
    [[nodiscard]] std::unique_lock<std::mutex> whileFilesGo() { return std::unique_lock(deletion_); }

    // Keeping up with the disk: files below the application's home, by their path there. Nothing here
    // touches a file.

    // When Documents leads to another folder than before, the songs outside it leave the library, to come
    // back with their ids and lists when they are found again. Whether anything changed; nothing on a
    // failure.
    std::optional<bool> followDocumentsLink();

    // Nothing when the library can't be read.
    [[nodiscard]] std::optional<library::StoredFiles> storedFiles() const;
    // Songs that have left the library come back to it when their very file is among these. Whether any did.
    bool takeBackSongsOfFiles(const library::StoredFiles &files);
    // The same files are spelt another way now.
    bool renameFiles(const QHash<QString, QString> &newPaths);
    // All that these files hold now, one file after another. What else the library has of them leaves it with
    // the next call of removeSongsOfMissingFiles. A file that somebody has written since the library was as
    // given is left to him: he may know more of it than its tags say, or have read it later.
    bool replaceSongsOfFiles(const QList<MediaItemPtr> &songs, const library::StoredFiles &before);
    // Takes the songs of files that are really gone out of the library. They keep their lists, for the case
    // that they come back. Songs that came after the newest one given may be the same, encoded anew.
    bool removeSongsOfMissingFiles(const QStringList &paths, std::optional<int> newestSongId = std::nullopt);
    [[nodiscard]] int newestSongId() const;
    // Once all files have been read: each song that has lost its own gets another that stands for it until it
    // is back, if there is one like it. Whether the library has changed.
    bool findStandIns();
    struct Sound {
        qint64 mark;
        qint64 fileChanged; // as it is stored
    };
    // An older version hasn't noted how its files sound.
    bool noteSoundsOfFiles(const QHash<QString, Sound> &sounds);
    // These are all folders there are; others leave the library unless they hold songs. True when there was
    // something to change.
    bool synchronizeFolders(const QSet<QString> &paths);

    // Synchronisation: what is given is all there is; anything else of the kind leaves the library.

    enum class Synchronize { Nothing = 0, MediaLibrary = 1, AbsoluteFolders = 2, Both = 3 };
    bool synchronizeSongs(const QList<MediaItemPtr> &songs, const QStringList &folders, Synchronize what,
                          bool forceUpdate);
    bool synchronizeSongs(const QList<MediaItemPtr> &songs, const QStringList &folders,
                          const APPIdentifierItem &identity, bool forceUpdate);

    struct AlbumArtwork {
        QString album;
        QString artist;
        qint64 persistentId; // of the song whose artwork stands for the album
    };
    bool setAlbumPersistentId(const QList<AlbumArtwork> &albums);

    // The applications whose folders are read, by bundle identifier.
    [[nodiscard]] QMap<QString, APPIdentifierItem> dicAppIdentifier() const;
    bool updateAppIdentifier(const APPIdentifierItem &identity);

    // What hangs on a song.

    bool addArtist(const QString &artist, const QString &alias);

    // Whether it stands for a missing song of that identifier.
    [[nodiscard]] bool standsFor(int songId, const QString &identifier) const;

    // "display", "displayEmbed" and, for a downloaded picture, "artist" and "picid"; empty without a choice.
    [[nodiscard]] QVariantMap pictureInfoWithMediaItem(const MediaItem &song) const;
    bool noDisplayPictureWithMediaItems(const QList<MediaItemPtr> &songs);
    bool displayEmbedPictureWithMediaItems(const QList<MediaItemPtr> &songs);
    struct PictureChoice {
        QString artist;
        QString picid;
    };
    bool setPictureInfo(const QList<PictureChoice> &pictures,
                        const QList<MediaItemPtr> &songs); // one for each song

    // Sound effects, by binding id as above. The last binding stands first.
    struct BoundEffect {
        int songId;
        QString effectData;
        std::optional<QString> title; // nothing when the library has no such song
        std::optional<QString> artist;
    };
    bool bindSong(int bindingId, const QString &effect);
    bool unbindSongEffect(int bindingId);
    [[nodiscard]] QString effectDataForSong(int bindingId) const; // null without one
    [[nodiscard]] QList<BoundEffect> allBindedData() const;

    // Addresses of an online song, by its online id.
    using UrlInfos = QList<OnlineMusicUrlInfoModel>;
    bool updateAuditionURL(const QString &url, qint64 persistentId);
    bool updateAuditionURLs(const UrlInfos &urls, qint64 persistentId);
    bool updateDownloadURLs(const UrlInfos &urls, qint64 persistentId);
    bool updateMVURLs(const UrlInfos &urls, qint64 persistentId);
    bool updateAuditionURL(const QString &url, const UrlInfos &audition, const UrlInfos &download,
                           const UrlInfos &mv, int realBitrate, int pickCount, qint64 persistentId);

private:
    // A change to the songs of a list, which gets its row first if it has none. Then the list is brought up
    // to date and the change announced.
    bool changeSongsOfList(const ListPtr &list, ListChange change,
                           const std::function<void(ListDbOperator &database, int listId)> &work);
    // A change to the songs of files, announced when it has changed any.
    bool changeSongsOfFiles(const std::function<bool(ListDbOperator &database, library::Shelf &shelf)> &work);
    bool updateUrls(const char *update, const UrlInfos &urls, qint64 persistentId);
    void setDBExecutable(bool isOpen);
    void mendSoon();
    void mend(Milliseconds since);

    Lifetime lifetime_;
    const DispatchQueue mending_ = DispatchQueue::serial(QStringLiteral("damaged library"));
    std::atomic<bool> willMend_ = false;
    const std::unique_ptr<library::Connections> database_;
    const std::unique_ptr<library::SongLists> songLists_;
    std::mutex deletion_;
    std::atomic<bool> needNotify_ = false;
    std::atomic<bool> isDBExecutable_ = true;
};

// The whole contents of a fixed list in one array.
namespace ListUtily {
[[nodiscard]] QList<MediaItemPtr> allSongCollection();
[[nodiscard]] QList<ListPtr> allArtistCollections();
[[nodiscard]] QList<ListPtr> allAlbumCollections();
[[nodiscard]] QList<ListPtr> allFolderCollections();
[[nodiscard]] QString lastiPodSongsUrlString(); // the address of the last song of the device's media library
} // namespace ListUtily
