#pragma once

#include "library/records/MediaItem.h"
#include "platform/core/Notice.h"

// What the desktop's lock screen and media panel show beside the song's own facts; DesktopControls publishes
// it. The desktop moves the progress by itself while the player plays. Main thread.
namespace AppUtil {

// The line stands in the album's place. Without an image the song keeps its picture; without a song nothing
// is shown.
void setLockScreenInfoWithMediaItem(const MediaItemPtr &song, const QString &lyric = {},
                                    const QImage &image = {});
void setLockScreenInfoWithImage(const QImage &image); // for the song that is shown; null: nothing
void resetLockScreenInfo();

} // namespace AppUtil

struct LockScreenInfo {
    MediaItemPtr song;
    QString lyric;
};

namespace Notices {
inline constexpr Notice<LockScreenInfo> LockScreenInfoSet{u"LockScreenInfoSet"};
inline constexpr Notice<QImage> LockScreenImageSet{u"LockScreenImageSet"};
} // namespace Notices
