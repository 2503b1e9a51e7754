#pragma once

#include "library/records/MediaItem.h"
#include "lyrics/LyricCloudItem.h"
#include "lyrics/LyricData.h"
#include "platform/core/Notice.h"

enum class LyricAction {
    Clear = 0, // the song shows none
    SearchResults = 1,
    NothingFound = 2,
    SearchFailed = 3,
    DownloadFailed = 4,
    Ready = 5,
};

struct LyricNotify {
    MediaItemPtr mediaItem; // may be null with Clear; may be a song that no longer plays
    LyricAction action;
    LyricDataPtr unformattedData = {};   // with Ready
    QList<LyricCloudItem> xmlLyric = {}; // with SearchResults

    // Else the song keeps the lyric that it shows.
    [[nodiscard]] bool changesLyric() const {
        return action == LyricAction::Ready || action == LyricAction::Clear;
    }
};

// What LyricManager posts, on the main thread.
namespace Notices {
inline constexpr Notice<LyricNotify> NotificationLyricNotify{u"NotificationLyricNotify"};
} // namespace Notices
