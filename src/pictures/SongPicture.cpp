/*
 * Turns a picture's path or marker into an image, reading the song's tag for the embedded marker,
 * or its record's artwork when the song is no local file.
 */
#include "pictures/SongPicture.h"

#include "library/records/MediaItem.h"
#include "library/tags/EmbeddedPicture.h"
#include "pictures/PictureInfoCacheItem.h"
#include "platform/core/PictureLimit.h"
#include "platform/ui/drawing/ImageDecoding.h"

#include <QBuffer>
#include <QImageReader>

UIImage decodeSongPicture(const QString &path, const MediaItem &song, QSize pixelsToCover) {
    if (path == PictureMarker::None)
        return {};
    if (path != PictureMarker::Embedded)
        return UIImage(decodeImageFile(path, pixelsToCover).pixels());
    if (song.isLocalFile())
        return UIImage(
            decodeImage(embeddedPicture(song.absoluteUrl().toLocalFile()), pixelsToCover).pixels());
    return UIImage(song.artwork());
}

bool isOwnPictureTooLarge(const MediaItem &song) {
    if (!song.isLocalFile())
        return false;
    QBuffer buffer;
    buffer.setData(embeddedPicture(song.absoluteUrl().toLocalFile()));
    // QImageReader opens the buffer itself, and asking for the size alone avoids decoding a
    // picture that may be huge.
    return !isReadablePictureSize(QImageReader(&buffer).size());
}
