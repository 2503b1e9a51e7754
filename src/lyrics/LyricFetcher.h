#pragma once

#include "library/records/MediaItem.h"
#include "lyrics/LyricCloudItem.h"
#include "platform/core/Deferred.h"

class HttpRequest;

class LyricFetcherDelegate {
public:
    // Nothing: the search failed.
    virtual void lyricSearchFinished(const MediaItemPtr &song,
                                     const std::optional<QList<LyricCloudItem>> &results) = 0;
    // An empty path: the download failed.
    virtual void lyricDownloadFinished(const MediaItemPtr &song, const QString &path) = 0;

protected:
    ~LyricFetcherDelegate() = default;
};

// Searches and downloads lyrics, one request at a time: a new one drops the old without a word. Main thread.
class LyricFetcher {
public:
    explicit LyricFetcher(LyricFetcherDelegate &owner) : delegate_(owner) {}
    ~LyricFetcher() { cancelRequest(); }

    // Without title and artist it searches for the song's own and goes on to download the first result; when
    // it is doing so already, it just goes on. Nothing happens without any title.
    void searchLyric(const QString &title, const QString &artist, const QString &fileName,
                     const MediaItemPtr &song);
    // Only a lyric with timed lines is stored, and only then does it take the place of the song's old one.
    void downloadLyric(int row, const QList<LyricCloudItem> &results, const MediaItemPtr &song) {
        download(row, results, song, false);
    }
    void cancelRequest();

private:
    void download(int row, const QList<LyricCloudItem> &results, const MediaItemPtr &song, bool automatic);
    void fetch(const QUrl &url, const MediaItemPtr &automaticFor,
               std::function<void(const std::optional<QByteArray> &)> answered);

    LyricFetcherDelegate &delegate_;
    std::shared_ptr<HttpRequest> request_;
    MediaItemPtr automaticFor_; // while its search, or the download after it, is on its way
    Lifetime waiting_;
};
