#pragma once

#include "library/records/MediaItem.h"
#include "pictures/BoundedImageCache.h"
#include "platform/core/DispatchQueue.h"

// Small pictures of songs, artists and albums for the lists. They are made in the background whenever a
// song's picture changes, and kept on the disk and, up to a bound, in memory. Main thread.
class ThumbnailManager {
public:
    static constexpr int SongSide = 60;    // points
    static constexpr int ArtistSide = 100; // of albums too

    explicit ThumbnailManager(Deferred<> thumbnailUpdated);

    // The default thumbnail where there is none.
    [[nodiscard]] UIImage thumbnailForMediaItem(const QString &identifier);
    [[nodiscard]] UIImage thumbnailForArtist(const QString &artist);
    [[nodiscard]] UIImage thumbnailForAlbum(qint64 persistentId) const; // from the device's media library
    [[nodiscard]] UIImage defaultThumbnail() const { return defaultThumbnail_; }
    void setDefaultThumbnail(const UIImage &image) { defaultThumbnail_ = image; }

    // From a picture's path or a marker. "No picture" takes the song's
    // thumbnail away and leaves the artist's.
    void updateThumbnail(const QString &path, const MediaItemPtr &song);

    // From memory; the files stay.
    void clearThumbnailOfMediaItem(const QString &identifier, const QString &artist);
    void clearThumbnailsOfSong(bool songs, bool artists);

private:
    UIImage thumbnail(BoundedImageCache &cache, const QString &file, int side);

    Deferred<> thumbnailUpdated_;
    UIImage defaultThumbnail_;
    BoundedImageCache songs_{4 * 1024 * 1024}; // by their files
    BoundedImageCache artists_{16 * 1024 * 1024};
    DispatchQueue queue_ = DispatchQueue::serial("thumbnails"); // so that the later change wins
    Lifetime lifetime_;
};
