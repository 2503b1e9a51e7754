#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "pictures/ImageCaches.h"
#include "pictures/PictureFetcher.h"
#include "pictures/ThumbnailManager.h"

// Finds the picture of a song and applies the user's choice of another. What comes of it is posted, see
// PictureNotices.h. Main thread.
class PictureManager : public RaBaseSingleton<PictureManager>, private PictureFetcherDelegate {
public:
    static PictureManager &sharedPictureManager() { return shared(); }

    // In this order: the user's choice, the song's own picture, one of its artist on the disk, a search.
    void loadPictureWithMediaItem(const MediaItemPtr &song);
    // The same without the search. False when that is all that is left to try.
    bool loadLocalPicture(const MediaItemPtr &song);

    // What a path of PictureLoadingFinished stands for, decoded in the background to cover so many pixels;
    // null when there is nothing to show. Never inside this call, and in the order of the calls.
    void loadImage(const QString &path, const MediaItemPtr &song, QSize pixelsToCover,
                   Deferred<UIImage> done);
    // The artist's picture that the song has chosen, at once; null with a marker.
    [[nodiscard]] UIImage loadLocalImage(const MediaItemPtr &song);

    // Without a record these take the song's stored one.
    void changePictureWithCacheItem(const PictureInfoCacheItem &item, const MediaItemPtr &song,
                                    const std::optional<PictureInfoOfSong> &record = {});
    void searchPictureWithArtist(const QString &artist, const QString &title, const MediaItemPtr &song,
                                 const std::optional<PictureInfoOfSong> &record = {},
                                 bool autoSearch = false);
    void downloadPictureWithCacheItem(const PictureInfoCacheItem &item, const MediaItemPtr &song,
                                      const PictureInfoOfSong &record);

    // Every song shows its own picture, or none does; ends with ApplyAllEmbededPictures.
    void applyEmbededPictureToAllMediaItems(bool show);

    [[nodiscard]] static QUrl getArtistPictureUrl(int singerId); // empty without a service
    [[nodiscard]] ImageCaches &imageCaches() { return imageCaches_; }
    [[nodiscard]] ThumbnailManager &thumbnails() { return thumbnails_; }

private:
    friend RaBaseSingleton;
    PictureManager() = default;

    bool loadLocalPictureRandomlyWithArtist(const QString &artist, const MediaItemPtr &song,
                                            const PictureInfoOfSong &record);
    bool choose(const PictureInfoCacheItem &item, const MediaItemPtr &song, PictureInfoOfSong record,
                std::optional<bool> downloadSucceeded = {});
    void pictureSearchFinished(const PictureSearching &result) override;
    void pictureDownloadFinished(const PictureDownload &result) override;

    PictureFetcher fetcher_{*this};
    QString fetchingFor_; // the identifier of the song of the newest request
    ThumbnailManager thumbnails_{[] { Notices::ThumbnailUpdated.post(); }};
    ImageCaches imageCaches_;
    DispatchQueue decoding_ = DispatchQueue::serial("covers");
    DispatchQueue switching_ = DispatchQueue::serial("embedded pictures");
    Lifetime lifetime_;
};
