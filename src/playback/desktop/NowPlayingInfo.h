#pragma once

#include "library/records/MediaItem.h"
#include "platform/core/Notice.h"

// What the desktop's lock screen and media panel show beside the song's own facts; DesktopControls publishes
// it. The desktop moves the progress by itself while the player plays. Main thread.
struct NowPlayingInfo {
    MediaItemPtr song;
    QString lyric; // stands in the album's place

    // Without an image the song keeps its picture; without a song nothing is shown.
    static void setLockScreenInfoWithMediaItem(const MediaItemPtr &song, const QString &lyric = {},
                                               const QImage &image = {});
    static void setLockScreenInfoWithImage(const QImage &image); // for the song that is shown; null: nothing
    static void resetLockScreenInfo();
};

namespace Notices {
inline constexpr Notice<NowPlayingInfo> NowPlayingInfoSet{u"NowPlayingInfoSet"};
inline constexpr Notice<QImage> NowPlayingImageSet{u"NowPlayingImageSet"};
} // namespace Notices
