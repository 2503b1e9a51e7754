#pragma once

#include "online/models/OnlineListInfoModel.h"
#include "playback/queue/SongsOfList.h"

// An online list in the player, and again after a restart: the library doesn't have it.
namespace OnlinePlayList {

// As the player takes it.
[[nodiscard]] ListWithSongs of(const QList<OnlineMusicInfoModel> &songs, const OnlineListInfoModel &info);

// Before the list is given to the player: it becomes the last one played, as soon as it is written.
void save(const QList<OnlineMusicInfoModel> &songs, const OnlineListInfoModel &info);
[[nodiscard]] ListWithSongs restore(); // without a list when none was saved

} // namespace OnlinePlayList
