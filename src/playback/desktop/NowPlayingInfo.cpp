/*
 * Posts the song with its lyric first and the image after it; DesktopControls observes both, and
 * clears the desktop's song on an info without one.
 */
#include "playback/desktop/NowPlayingInfo.h"

void NowPlayingInfo::setLockScreenInfoWithMediaItem(const MediaItemPtr &song, const QString &lyric,
                                                    const QImage &image) {
    Notices::NowPlayingInfoSet.post({song, lyric});
    setLockScreenInfoWithImage(image);
}

void NowPlayingInfo::setLockScreenInfoWithImage(const QImage &image) {
    if (!image.isNull())
        Notices::NowPlayingImageSet.post(image);
}

void NowPlayingInfo::resetLockScreenInfo() {
    Notices::NowPlayingInfoSet.post({});
}
