#include "pictures/SongPicture.h"

#include "library/records/MediaItem.h"
#include "library/tags/EmbeddedPicture.h"
#include "pictures/ImageProcessing.h"
#include "pictures/PictureInfoCacheItem.h"

UIImage decodeSongPicture(const QString &path, const MediaItem &song, QSize pixelsToCover) {
    if (path == PictureMarker::None)
        return {};
    if (path != PictureMarker::Embedded)
        return decodeImageFile(path, pixelsToCover);
    if (song.isLocalFile())
        return decodeImage(embeddedPicture(song.absoluteUrl().toLocalFile()), pixelsToCover);
    return UIImage(song.artwork());
}
