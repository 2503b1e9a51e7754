#pragma once

#include "account/favourites/FavouritesMerge.h"
#include "account/favourites/PendingChanges.h"
#include "foundation/base/RaBaseSingleton.h"
#include "library/records/MediaItem.h"
#include "online/models/OnlineListInfoModel.h"
#include "playback/PlaybackServices.h" // Notices::SongsCollectionChanged

// Where a song becomes a favourite, or stops being one: every heart goes through here. The library changes at
// once: the device's own favourites while nobody is logged in, else the user's list, whose online songs are
// kept in step with the service. An online song has one heart, whatever files there are of it. Main thread.
class SongsCollector : public RaBaseSingleton<SongsCollector> {
public:
    static SongsCollector &sharedSongsCollector() { return shared(); }

    // Many songs at once. What the service has to hear of them is noted already; the library's part can take
    // a while and is the caller's to run, on any thread. Should it fail, takeBack tells the user.
    struct BegunChange {
        std::function<bool(const QList<MediaItemPtr> &songs)> changeLibrary;
        Deferred<> takeBack;
    };
    // Nothing when it can't be written to the disk: the user has been told.
    [[nodiscard]] std::optional<BegunChange> beginChange(Change change, const QList<MediaItemPtr> &songs);

    // False when nothing has changed, for the same reason.
    // The library tells of these two, with KNotificationListNotify...
    bool collectSongWithMediaItem(const MediaItemPtr &song) { return changeSong(Change::Add, song); }
    bool uncollectSongWithMediaItem(const MediaItemPtr &song) { return changeSong(Change::Remove, song); }
    // ... and of these, by online id, SongsCollectionChanged tells too.
    bool collectSongWithSongId(int onlineSongId) { return changeSongWithId(Change::Add, onlineSongId); }
    bool uncollectSongWithID(int onlineSongId) { return changeSongWithId(Change::Remove, onlineSongId); }
    bool uncollectSong(const OnlineMusicInfoModel &song) { return uncollectSongWithID(song.song_id); }

    [[nodiscard]] bool isIncludeMediaItem(const MediaItem &song) const;
    [[nodiscard]] bool isIncludeOnlineSongID(int onlineSongId) const;
    [[nodiscard]] bool isIncludeSongID(int songId) const; // by its row in the library
    [[nodiscard]] int itemCount() const;                  // with those that are only at the service so far

    // The lists as they are now. Any thread.
    [[nodiscard]] static ListPtr favList(); // the user's; null while nobody is logged in
    [[nodiscard]] static ListPtr globalFavList();
    [[nodiscard]] static ListPtr currentFavList(); // whichever of the two the hearts show
    [[nodiscard]] static ListPtr favListWithOnlineSong(int onlineSongId); // that one, if it has the song
    [[nodiscard]] static QString myUserFavoriteListName();
    [[nodiscard]] static constexpr int listId() { return 0; }

    // Takes over what has become a favourite of the device since the last time. A log-in offers it.
    void globalFavoriteSyncToUserFavorite();

    // Each change is on the disk at once, and is sent after some seconds or when the application goes into
    // the background: nobody needs to call these.
    bool save() const;
    void submit() { pending_.submit(); }
    void submitAll(const Deferred<> &done) { pending_.submitAll(done); }
    [[nodiscard]] const QList<int> &periodicCollectedSongIds() const { return pending_.adds(); }
    [[nodiscard]] const QList<int> &periodicUncollectedSongIds() const { return pending_.removes(); }

    // When the favourites are shown: asks the service for them. What a pull brings is merged at once; what
    // has failed is tried again now.
    void updateNewIds();
    [[nodiscard]] bool isMerging() const { return merge_ != nullptr; }

    // The favourites as a list that can be made offline; whether they are is set at ListCollector. Copies are
    // begun for all online songs that lack one, as long as there is Wi-Fi: after a merge by themselves.
    [[nodiscard]] static OnlineListInfoModel asOnlineList();
    void startAutoDownload();

    // Addresses grow old: these store fresh ones in the library.
    void updateURLsWithOnlineSongIds(const QList<int> &onlineSongIds, bool onlyUpdateDownload = false);
    void updateDownloadURL();
    static void updateOnlineMusicInfo(const OnlineMusicInfoModel &song);

private:
    friend RaBaseSingleton;
    SongsCollector();

    void loadUser();
    void findList();
    void userLogin();
    [[nodiscard]] std::optional<Deferred<>> noteChange(Change change, const QList<int> &onlineSongIds);
    bool changeFavourites(Change change, const QList<int> &onlineSongIds,
                          const std::function<bool()> &changeLibrary);
    bool changeSong(Change change, const MediaItemPtr &song);
    bool changeSongWithId(Change change, int onlineSongId);
    [[nodiscard]] QString archivePath() const;
    static void postNotificationUpdated();

    // With the service's list: SongsCollectorMerge.cpp.
    void reloadIds(bool areOther);
    void mergeIfDue();
    void willFetch(const QList<int> &newIds);
    void merged(FavouritesMerge::Outcome outcome);
    void endMerge();

    qint64 userId_ = 0;
    ListPtr list_; // the hearts' list, to look songs up in: its count goes stale
    PendingChanges<int> pending_;
    QDateTime copied_; // when the user last took over the device's favourites
    std::unique_ptr<FavouritesMerge> merge_;
    bool isMergeDue_ = false; // from a pull until a merge has succeeded
    Timer mergeAgain_;
    QSet<int> unknownIds_; // favourites that the catalogue lacks
    bool showsSyncStatus_ = false;
    bool isDownloadDue_ = false; // there may be favourites without their offline copy
    std::vector<Observation> observations_;
    Lifetime user_;
    Lifetime lifetime_;
};
