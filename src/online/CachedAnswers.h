#pragma once

#include "online/OnlineNotices.h"
#include "playback/PlaybackServices.h"

// The answers as OnlineMusicCache holds them: under which key, in which form, and which of them on the disk.
// What isn't worth keeping is passed over.
namespace CachedAnswers {

constexpr int ChartsId = 281; // the one list of lists that is kept on the disk, and asked for anew each time

[[nodiscard]] QString keyOf(const OnlineRequest &request);

void keepPlaza(const PlazaAnswer &answer);
void keepLists(const ListsAnswer &answer);
void keepListSongs(const SongsAnswer &answer);
void keepVideos(const VideosAnswer &answer);
void keepHotWords(const QList<OnlineHotwordsModel> &words);
void keepUrlList(const OnlineMusicInfoModel &song, int songId);

[[nodiscard]] std::optional<PlazaAnswer> plaza();
[[nodiscard]] std::optional<ListsAnswer> lists(const OnlineRequest &request);
[[nodiscard]] std::optional<SongsAnswer> listSongs(const OnlineRequest &request);
[[nodiscard]] std::optional<SongsAnswer> listSongsOfAnyDay(const OnlineRequest &request);
[[nodiscard]] std::optional<VideosAnswer> videos(const OnlineRequest &request);
[[nodiscard]] QList<OnlineHotwordsModel> hotWords();
[[nodiscard]] std::optional<UrlListAnswer> urlList(int songId);

} // namespace CachedAnswers
