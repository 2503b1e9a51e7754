#pragma once

#include "pictures/PictureNotices.h"
#include "platform/core/Deferred.h"

struct PictureDownload {
    MediaItemPtr mediaItem;
    PictureInfoOfSong pictureInfoOfSong;
    std::optional<bool> downloadSucceeded =
        {}; // nothing: several artists were found, and the user must choose
    PictureInfoCacheItem selectedItem = {};
};

class PictureFetcherDelegate {
public:
    virtual void pictureSearchFinished(const PictureSearching &result) = 0;
    virtual void pictureDownloadFinished(const PictureDownload &result) = 0;

protected:
    ~PictureFetcherDelegate() = default;
};

// Searches and downloads artists' pictures, one request at a time: only the newest is reported. Main thread.
class PictureFetcher {
public:
    explicit PictureFetcher(PictureFetcherDelegate &owner) : delegate_(owner) {}

    // Without artist and title it searches for the song's own, and takes the first picture if all are of one
    // artist. The results take the place of the record's entries; without a record, of the stored one's.
    void searchPictureWithArtist(const QString &artist, const QString &title, const MediaItemPtr &song,
                                 const std::optional<PictureInfoOfSong> &record, bool autoSearch);
    // Only a picture that can be decoded is stored.
    void downloadPictureWithCacheItem(const PictureInfoCacheItem &item, const MediaItemPtr &song,
                                      const PictureInfoOfSong &record);
    // A download still stores its file, but nobody hears of it.
    void cancelRequest() { request_ = {}; }

private:
    void searchAnswered(PictureSearching result);

    PictureFetcherDelegate &delegate_;
    Lifetime request_; // of the newest one
    Lifetime lifetime_;
};
