#include "online/OnlinePlayList.h"

#include "online/models/ModelArchive.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/LastPlaybackLocation.h"

namespace {

ListPtr listOf(const OnlineListInfoModel &info, qsizetype count) {
    const auto list = std::make_shared<ListTypeNormal>(info.list_id, info.title, static_cast<int>(count), 0,
                                                       ListKind::OnlineMusic);
    list->onlinemusicType = info.type;
    return list;
}

} // namespace

ListWithSongs OnlinePlayList::of(const QList<OnlineMusicInfoModel> &songs, const OnlineListInfoModel &info) {
    ListWithSongs playable{listOf(info, songs.size()), {}};
    for (const OnlineMusicInfoModel &song : songs)
        playable.songs.append(std::make_shared<MediaItem>(song, true));
    return playable;
}

void OnlinePlayList::save(const QList<OnlineMusicInfoModel> &songs, const OnlineListInfoModel &info) {
    LastPlaybackLocation::sharedLastPlaybackLocation().saveCurrentOnlinePlayList(
        ModelArchive::records(songs), ModelArchive::record(std::make_shared<OnlineListInfoModel>(info)),
        *listOf(info, songs.size()), AuMusicPlayer::sharedMusicPlayer().playList().get());
}

ListWithSongs OnlinePlayList::restore() {
    const auto [songs, record] = LastPlaybackLocation::readOnlinePlayList();
    const auto info = ModelArchive::model<OnlineListPtr>(record);
    return info ? of(ModelArchive::models<OnlineMusicInfoModel>(songs), **info) : ListWithSongs();
}
