#include "pictures/SongPicture.h"

#include "library/records/MediaItem.h"
#include "library/tags/EmbeddedPicture.h"
#include "pictures/PictureInfoCacheItem.h"
#include "platform/ui/drawing/ImageDecoding.h"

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
