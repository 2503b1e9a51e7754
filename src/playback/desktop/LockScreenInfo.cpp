/*
 * Turns each call into notices: song and line go in one, an image in a second after it, and an
 * empty info stands for the reset.
 */
#include "playback/desktop/LockScreenInfo.h"

void AppUtil::setLockScreenInfoWithMediaItem(const MediaItemPtr &song, const QString &lyric,
                                             const QImage &image) {
    Notices::LockScreenInfoSet.post({song, lyric});
    setLockScreenInfoWithImage(image);
}

void AppUtil::setLockScreenInfoWithImage(const QImage &image) {
    if (!image.isNull())
        Notices::LockScreenImageSet.post(image);
}

void AppUtil::resetLockScreenInfo() {
    Notices::LockScreenInfoSet.post({});
}
