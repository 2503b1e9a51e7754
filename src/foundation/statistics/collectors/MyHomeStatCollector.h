#pragma once

#include "foundation/statistics/collectors/SingleStatCollector.h"

// The user's home page and what is reached from it.
namespace MyHomeStatCollector {

constexpr SingleStatCollector::Page showPageMyHome{"my", "home"};
constexpr SingleStatCollector::Page showPageLocalMusic{"my", "local_songs"};
constexpr SingleStatCollector::Page showPageFavoriteSongs{"my", "favorite_song"};
constexpr SingleStatCollector::Page showPageFavoriteSongLists{"my", "favorite_songlist"};
constexpr SingleStatCollector::Page showPageDownload{"my", "download"};
constexpr SingleStatCollector::Page showPageMusicCircle{"my", "music_circle"};

constexpr SingleStatCollector::Event startWifiOnly{"my", "switch", "wifi", 1};
constexpr SingleStatCollector::Event stopWifiOnly{"my", "switch", "wifi", -1};

constexpr SingleStatCollector::Event replaceBackgroundWithPhotoFromLibrary{"my", "change", "background", 2};
constexpr SingleStatCollector::Event replaceBackgroundWithPhotoByCamera{"my", "change", "background", 3};
inline void replaceBackgroundWithInbuildRes(const QString &name) {
    SingleStatCollector::collect("my", "change", "background", {.optValue = 1, .message = name});
}

} // namespace MyHomeStatCollector
