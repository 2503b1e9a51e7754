#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "lyrics/LyricFetcher.h"
#include "lyrics/LyricNotices.h"

// Finds the lyric of a song, on the disk or at the service. Every outcome leaves as NotificationLyricNotify.
// Main thread.
class LyricManager : public RaBaseSingleton<LyricManager>, private LyricFetcherDelegate {
public:
    static LyricManager &sharedLyricManager() { return shared(); }

    // Ends in Ready or Clear, unless the next one is loaded first. Without a file a search may follow, if
    // there is a service and the settings allow. A file that the user puts there later brings another Ready.
    void loadLyric(const MediaItemPtr &song);
    // The user wants none for this song, now and later.
    void hideLyric(const MediaItemPtr &song);
    // The user's own file counts again, or whatever there is on the disk.
    void showOwnLyric(const MediaItemPtr &song);

    // Without title and artist: for the song's own, and the first result is downloaded.
    void searchLyric(const QString &title, const QString &artist, const MediaItemPtr &song);
    void searchLyricWithFileName(const QString &fileName, const MediaItemPtr &song); // what the user typed
    void downloadLyric(int row, const QList<LyricCloudItem> &results, const MediaItemPtr &song);

private:
    friend RaBaseSingleton;
    LyricManager();

    void findFile(const MediaItemPtr &song, std::function<void(const QString &)> found);
    void lookAgain(const MediaItemPtr &song);
    void parseLyricFile(const QString &path, const MediaItemPtr &song, LyricAction whenUnreadable);
    void read(const QString &path, const MediaItemPtr &song, std::function<void(const LyricDataPtr &)> done);
    void show(const MediaItemPtr &song, const LyricDataPtr &lyric);
    void lyricSearchFinished(const MediaItemPtr &song,
                             const std::optional<QList<LyricCloudItem>> &results) override;
    void lyricDownloadFinished(const MediaItemPtr &song, const QString &path) override;

    LyricFetcher fetcher_{*this};
    Lifetime lifetime_;
    Lifetime loading_;   // until another song's is loaded, or the user wants none
    LyricDataPtr lyric_; // that was loaded last
    Observation files_;
};
