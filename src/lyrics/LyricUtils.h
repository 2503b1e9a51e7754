#pragma once

#include "foundation/settings/TypedSettings.h"
#include "lyrics/LyricCloudItem.h"

class MediaItem;

// Where lyric files are looked for and kept, and what is remembered of a song's search. Folders end in "/".
namespace LyricUtils {

[[nodiscard]] QString lyricDirectory(); // of the downloaded ones
[[nodiscard]] QString lyricCacheDirectory();
void ensureLyricPath();

// The lyric files that the song has: the user's own beside it and, as "artist - title" either way round, in
// Documents, then those in the lyric folder; TRC before LRC in each place.
[[nodiscard]] QStringList ownLyricFiles(const MediaItem &song);
[[nodiscard]] QStringList downloadedLyricFiles(const MediaItem &song);
// All of them, the one that counts first. Own ones over which the user has chosen a download come last.
[[nodiscard]] QStringList localLyricFiles(const MediaItem &song);
[[nodiscard]] QString localLyricFilePath(const MediaItem &song); // empty without one
[[nodiscard]] QString downloadedLyricFilePath(const MediaItem &song, bool trc);
// The song has other names now, or else a missing one lends its lyric. What the user has chosen comes before
// what was found by itself; on loan it replaces nothing.
void keepLyric(const MediaItem &before, const MediaItem &after, bool isLent);

// The results of a song's last search, and the one that was downloaded.
struct CloudCache {
    static constexpr int NoLyric = -1; // the user wants none for this song

    QList<LyricCloudItem> items;
    int index = 0;
    QStringList passedOver = {}; // own files of the user, who has chosen that one instead
    qint64 chosenAt = 0;         // by the user, in milliseconds; 0: it was found by itself
};
[[nodiscard]] QString lyricCacheFilePath(const QString &identifier);
bool cacheCloudItems(const CloudCache &cache, const QString &identifier);
[[nodiscard]] std::optional<CloudCache> itemsfromCloudCache(const QString &identifier); // damaged: nothing

[[nodiscard]] bool showLyricForIdentifier(const QString &identifier);
void setLyricShow(bool show, const QString &identifier); // true forgets the search too
void chooseOwnLyric(const QString &identifier);

[[nodiscard]] quint64 totalCacheSize();
void clearCaches();

inline constexpr DownloadModeSetting AutoDownload{"AutoDownloadLyric", DownloadMode::On};
[[nodiscard]] bool autoDownloadLyric(); // as far as the setting and the network go

} // namespace LyricUtils
