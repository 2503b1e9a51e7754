/*
 * Gives the library a callback that carries a picture record over to another identifier and, if
 * that changed the picture, has the song's thumbnail cleared on the main thread.
 */
#include "pictures/JoinPictures.h"

#include "library/LibraryServices.h"
#include "pictures/PictureManager.h"

void joinPictures() {
    libraryServices().keepPicture = [](const QString &before, const QString &after, bool isLent) {
        const auto forget = [after] {
            PictureManager::shared().thumbnails().clearThumbnailOfMediaItem(after, {});
        };
        if (PictureInfoOfSong::follow(before, after, isLent))
            RunLoop::onMain({Unowned, forget});
    };
}
