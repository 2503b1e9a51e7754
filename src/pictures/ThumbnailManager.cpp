/*
 * Makes thumbnails on a serial queue and serves them from memory, then from disk, then as the
 * default image. An update decodes the picture once, saves the song's and the artist's sizes, and
 * afterwards puts both into the memory caches and reports the change. File paths are the cache
 * keys, so updating, reading and clearing must build them with the same PictureUtil functions.
 */
#include "pictures/ThumbnailManager.h"

#include "pictures/ImageProcessing.h"
#include "pictures/PictureUtil.h"
#include "pictures/SongPicture.h"
#include "platform/ui/drawing/ImageDecoding.h"

#include <QFile>

namespace {

constexpr int Scale = 2; // of what is stored, whatever the window's is today

UIImage square(const QImage &pixels, int side) {
    return scaleImageToSize(UIImage(pixels, Scale), QSizeF(side, side));
}

struct Thumbnails {
    UIImage song;
    UIImage artist;
};

Thumbnails makeThumbnails(const QString &path, const MediaItem &song) {
    // 100 points at scale 2 make 200 pixels, enough for both sizes, so one decoding serves the
    // two.
    constexpr int Largest = ThumbnailManager::ArtistSide * Scale;
    const auto picture = decodeSongPicture(path, song, {Largest, Largest}).pixels();
    const auto songFile = PictureUtil::songThumbnailFile(song.identifier());
    if (picture.isNull()) {
        QFile::remove(songFile);
        return {};
    }
    // Clearing the caches may have removed the artists' folder since the manager was constructed.
    PictureUtil::ensurePictureDirectory();
    Thumbnails made{square(picture, ThumbnailManager::SongSide), {}};
    saveAsPath(made.song, songFile);
    if (!song.artist().isEmpty()) {
        made.artist = square(picture, ThumbnailManager::ArtistSide);
        saveAsPath(made.artist, PictureUtil::artistThumbnailFile(song.artist()));
    }
    return made;
}

} // namespace

ThumbnailManager::ThumbnailManager(Deferred<> thumbnailUpdated)
    : thumbnailUpdated_(std::move(thumbnailUpdated)) {
    PictureUtil::ensurePictureDirectory();
}

UIImage ThumbnailManager::thumbnailForMediaItem(const QString &identifier) {
    return thumbnail(songs_, PictureUtil::songThumbnailFile(identifier), SongSide);
}

UIImage ThumbnailManager::thumbnailForArtist(const QString &artist) {
    return thumbnail(artists_, PictureUtil::artistThumbnailFile(artist), ArtistSide);
}

UIImage ThumbnailManager::thumbnailForAlbum(qint64 persistentId) const {
    const auto artwork = MediaItem::artworkWithPersistentId(persistentId);
    return artwork.isNull() ? defaultThumbnail_ : square(artwork, ArtistSide);
}

UIImage ThumbnailManager::thumbnail(BoundedImageCache &cache, const QString &file, int side) {
    auto image = cache.find(file);
    // A null entry counts as missing, so the file is tried again.
    if (image.isNull()) {
        const auto pixels = decodeImageFile(file).pixels();
        // The scale follows from the stored width: 120 pixels for a side of 60 give 2.
        image = UIImage(pixels, static_cast<double>(pixels.width()) / side);
        cache.insert(file, image);
    }
    // The default is never put into the cache, so a new one from setDefaultThumbnail shows at the
    // next request.
    return image.isNull() ? defaultThumbnail_ : image;
}

void ThumbnailManager::updateThumbnail(const QString &path, const MediaItemPtr &song) {
    if (!song || path.isEmpty())
        return;
    const auto copy = std::make_shared<const MediaItem>(*song); // the main thread may change the record
    const auto remember = [this, copy](const Thumbnails &made) {
        songs_.insert(PictureUtil::songThumbnailFile(copy->identifier()), made.song);
        // Without a new artist image the remembered one stays, whereas a null song image does
        // replace the old.
        if (!made.artist.isNull())
            artists_.insert(PictureUtil::artistThumbnailFile(copy->artist()), made.artist);
        thumbnailUpdated_();
    };
    // The work holds only its own copies, but the follow-up uses this and is therefore tied to
    // lifetime_.
    queue_.async([path, copy] { return makeThumbnails(path, *copy); }, {lifetime_, remember});
}

void ThumbnailManager::clearThumbnailOfMediaItem(const QString &identifier, const QString &artist) {
    // A null image in place of the old one makes the next request read the file again.
    songs_.insert(PictureUtil::songThumbnailFile(identifier), {});
    artists_.insert(PictureUtil::artistThumbnailFile(artist), {});
}

void ThumbnailManager::clearThumbnailsOfSong(bool songs, bool artists) {
    if (songs)
        songs_.clear();
    if (artists)
        artists_.clear();
}
