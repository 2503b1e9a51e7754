/*
 * Turns taps on channel tiles into playback and keeps the tiles' marks in step with it.
 * awaitedChannel_ holds the one channel whose songs are being fetched: a tap sets it, and the
 * answer, another tap or leaving the screen clears it. Marks aren't stored here but worked out
 * from awaitedChannel_ and the player, so showMarks has to run after either changes.
 */
#include "online-screens/home/OMRadioController.h"

#include "foundation/statistics/collectors/SingleStatCollector.h"
#include "online/OnlineMusicManager.h"
#include "online/OnlinePlayList.h"
#include "platform/core/Bundle.h"
#include "playback/player/AuMusicPlayer.h"
#include "ui-kit/alerts/RaToast.h"

void OMRadioController::viewDidLoad() {
    OMSongGridController::viewDidLoad();
    observations_.push_back(Notices::OMMessage_GetFMRadioSongs.observe(
        [this](const SongsAnswer &answer) { didGetRadioSongs(answer); }));
    addPlayStateNotification();
}

void OMRadioController::viewWillDisappear(bool animated) {
    cancelChannel();
    OMSongGridController::viewWillDisappear(animated);
}

void OMRadioController::didSelectItem(UICollectionView &grid, IndexPath path) {
    grid.deselectItem(path, false);
    const int channelId = contentArray().at(path.row)->list_id;
    // Even a tap that only pauses or resumes gives up a channel that is still being fetched.
    cancelChannel();

    auto &player = AuMusicPlayer::sharedMusicPlayer();
    if (isInPlayer(channelId)) {
        const auto status = player.playbackStatus();
        if (status == PlaybackStatus::Playing)
            return player.pause();
        if (status == PlaybackStatus::Paused)
            return player.play();
        // The player is already busy with this channel. In a state not named here, the songs are
        // fetched again.
        if (status == PlaybackStatus::Opening)
            return;
    }

    // Set before the request, so that an answer that comes inside the call finds its channel
    // awaited.
    awaitedChannel_ = channelId;
    showMarks();
    OnlineMusicManager::getInstance().requestFMRadioSongs(channelId);
    if (!statOrigin.isEmpty())
        SingleStatCollector::requestListenSongFromOrigin(
            statOrigin, statModule(),
            {.message = QString::number(onlineList()->list_id), .message2 = onlineList()->title});
}

void OMRadioController::cancelChannel() {
    // Emptied before showMarks runs, or the tile would go on showing Loading.
    if (const auto channelId = std::exchange(awaitedChannel_, std::nullopt)) {
        OnlineMusicManager::getInstance().cancelRequest({RequestType::RadioSongs, *channelId});
        showMarks();
    }
}

void OMRadioController::didGetRadioSongs(const SongsAnswer &answer) {
    // An empty awaitedChannel_ equals no tag, so answers after a cancellation are dropped here
    // too.
    if (answer.userinfo.tag != awaitedChannel_)
        return;
    awaitedChannel_.reset();
    if (answer.data.isEmpty()) {
        RaToast::showWithText(Bundle::text(answer.succeeded ? "nothing loaded" : "Network not available"));
    } else {
        // Type and id are what isInPlayer later compares to recognise the channel.
        OnlineListInfoModel channel;
        channel.type = onlineList()->type;
        channel.list_id = answer.userinfo.tag;
        channel.title = onlineList()->title;
        OnlinePlayList::shared().play(answer.data, channel);
    }
    showMarks();
}

bool OMRadioController::isInPlayer(int channelId) const {
    const auto &list = AuMusicPlayer::sharedMusicPlayer().playList();
    return list && list->kind == ListKind::OnlineMusic && list->onlinemusicType == onlineList()->type &&
           list->listid == channelId;
}

ImageCollectionCell::Mark OMRadioController::markOfRow(int row) const {
    using enum ImageCollectionCell::Mark;
    const int channelId = contentArray().at(row)->list_id;
    // Waiting comes before the state of the player: a channel that is in the player but being
    // fetched anew shows Loading.
    if (channelId == awaitedChannel_)
        return Loading;
    if (!isInPlayer(channelId))
        return None;
    // A state other than Playing, Opening included, shows as Paused.
    return AuMusicPlayer::sharedMusicPlayer().playbackStatus() == PlaybackStatus::Playing ? Playing : Paused;
}

ItemPtr OMRadioController::cellForItem(UICollectionView &grid, IndexPath path) {
    const auto tile = OMSongGridController::cellForItem(grid, path);
    // Must follow the base call, whose content setter resets the mark to None.
    static_cast<ImageCollectionCell &>(*tile).setMark(markOfRow(path.row));
    return tile;
}

void OMRadioController::showMarks() {
    // Rows without a tile at present are skipped; cellForItem marks them when they get one.
    for (int row = 0; row < contentArray().size(); ++row)
        if (const auto tile = collectionView()->cellAt({0, row}))
            static_cast<ImageCollectionCell &>(*tile).setMark(markOfRow(row));
}
