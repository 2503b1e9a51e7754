/*
 * Brings the user's list in the library and the ids at the service together, and stores fresh
 * addresses for songs. A fresh pull enters at reloadIds, which marks a merge as due; mergeIfDue
 * starts one as soon as nothing stands in its way, and merged takes its outcome. The mark outlives
 * a call that comes too early, so mergeIfDue can be called whenever a condition may have changed.
 * At most one merge runs at a time, and an incomplete one is tried again after a minute.
 */
#include "account/AccountServices.h"
#include "account/RaUser.h"
#include "account/favourites/FavouritesMerge.h"
#include "account/favourites/FavouritesSync.h"
#include "account/favourites/ListCollector.h"
#include "account/favourites/RaUserFavourites.h"
#include "account/favourites/SongsCollector.h"
#include "downloads/OfflineStorage.h"
#include "foundation/network/GeneralParameter.h"
#include "library/lists/ListManager.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "platform/core/Bundle.h"
#include "playback/queue/SongsOfList.h"

namespace {

constexpr qsizetype MostIdsInRequest = 100;
constexpr auto AfterFailure = std::chrono::minutes(1);

void storeAddresses(const QList<OnlineMusicInfoModel> &songs, bool onlyDownloads) {
    for (const auto &song : songs)
        if (onlyDownloads)
            ListManager::sharedListManager().updateDownloadURLs(song.url_info, song.song_id);
        else
            SongsCollector::updateOnlineMusicInfo(song);
    // Posted once after the whole batch, and handed to the main thread because this runs on a
    // background queue.
    if (!songs.isEmpty())
        ListManager::sharedListManager().postAsynNotificationToMainThreadWithChanges(KListMayBeChangeSongs);
}

} // namespace

void SongsCollector::reloadIds(bool areOther) {
    // The waiting changes are checked against the new ids before the merge is given them, and are
    // written only if that altered them.
    if (pending_.compare(RaUser::currentActiveUser().favourites().favSongs()))
        save();
    if (areOther) {
        RaUser::currentActiveUser().saveUserInfo();
        postNotificationUpdated();
    }
    // Due even when the service's ids are unchanged, since the library may still differ from them.
    isMergeDue_ = true;
    mergeIfDue();
}

void SongsCollector::updateNewIds() {
    // Songs the catalogue lacked are given another chance when the favourites are shown.
    unknownIds_.clear();
    // A merge that waits for its minute after a failure starts now, without waiting for the pull.
    mergeIfDue();
    FavouritesSync::shared().pull();
}

void SongsCollector::mergeIfDue() {
    const bool isLibraryRead =
        SongsSynchronizationManager::sharedSynchronizedManager().synchronizedStatus() !=
        SynchronizedStatus::Running;
    // Returning here leaves isMergeDue_ as it is, so the end of the library's reading or of the
    // running merge can take it up.
    if (!isMergeDue_ || merge_ || !isLibraryRead || userId_ == 0 || !list_)
        return;
    // Cleared before the start, so that a pull during the merge can set it again and isn't lost.
    isMergeDue_ = false;
    mergeAgain_.cancel();
    merge_ = std::make_unique<FavouritesMerge>(*list_, RaUser::currentActiveUser().favourites());
    merge_->unknownIds = unknownIds_;
    merge_->foundNewIds = {user_, [this](const QList<int> &ids) { willFetch(ids); }};
    merge_->ended = {user_, [this](FavouritesMerge::Outcome outcome) { merged(outcome); }};
    merge_->start(pending_.adds(), pending_.removes());
}

void SongsCollector::willFetch(const QList<int> &newIds) {
    // A few songs come unnoticed.
    if (newIds.size() > MostIdsInRequest) {
        showsSyncStatus_ = true;
        accountServices().showActivity(Bundle::text("同步中..."));
    }
}

void SongsCollector::merged(FavouritesMerge::Outcome outcome) {
    // Copied first, because endMerge destroys the merge that holds them.
    unknownIds_ = merge_->unknownIds;
    endMerge();
    if (outcome.hasChanged)
        postNotificationUpdated();
    if (outcome.hasChanged || isDownloadDue_)
        startAutoDownload();
    // Does nothing unless a pull has set the mark since this merge began.
    if (outcome.isComplete)
        return mergeIfDue(); // a pull may have come meanwhile
    isMergeDue_ = true;
    // loadUser and the next merge cancel this timer, so it doesn't fire for a user who has left.
    mergeAgain_ = RunLoop::after(AfterFailure, [this] { mergeIfDue(); });
}

OnlineListInfoModel SongsCollector::asOnlineList() {
    OnlineListInfoModel list;
    list.type = OnlineListType::Favourites;
    list.list_id = listId();
    list.title = Bundle::text("Favorite Songs");
    return list;
}

void SongsCollector::startAutoDownload() {
    const auto list = currentFavList();
    const auto copied = asOnlineList();
    // On a cellular network nothing is begun and the mark stays, so the next merge to end tries
    // again even if it changed nothing.
    isDownloadDue_ = GeneralParameter::sharedParameter().isCellular();
    if (!isDownloadDue_ && list && ListCollector::defaultCollector().hasTurnedOnAutoDownload(copied))
        OfflineStorage::sharedStorage().startAutoDownload(songsOfList(*list), copied);
}

void SongsCollector::endMerge() {
    merge_.reset();
    // Hides the activity only if willFetch has shown it, so that one shown by somebody else stays.
    if (std::exchange(showsSyncStatus_, false))
        accountServices().hideActivity();
}

void SongsCollector::updateURLsWithOnlineSongIds(const QList<int> &onlineSongIds, bool onlyUpdateDownload) {
    // Bound to lifetime_ and not to user_: addresses belong to the songs, so they are still worth
    // storing after the user has changed.
    const RaUserFavourites::SongInfos store(
        lifetime_, [onlyUpdateDownload](bool, const QList<OnlineMusicInfoModel> &songs) {
            DispatchQueue::global().async(
                [songs, onlyUpdateDownload] { storeAddresses(songs, onlyUpdateDownload); });
        });
    // 250 ids go out as 100, 100 and 50, each answer being stored on its own. An empty list sends
    // nothing.
    for (qsizetype first = 0; first < onlineSongIds.size(); first += MostIdsInRequest)
        RaUser::currentActiveUser().favourites().fetchSongInfos(onlineSongIds.mid(first, MostIdsInRequest),
                                                                store);
}

void SongsCollector::updateDownloadURL() {
    if (userId_ == 0 || !list_)
        return;
    const QSet<qint64> ids = ListManager::sharedListManager().persistentIDInList(*list_);
    // One request at most: the ids come from a set, so with more than 100 favourites it isn't
    // fixed which ones are refreshed.
    updateURLsWithOnlineSongIds(QList<int>(ids.begin(), ids.end()).mid(0, MostIdsInRequest), true);
}

void SongsCollector::updateOnlineMusicInfo(const OnlineMusicInfoModel &song) {
    // A song that comes without any address would only lose its old ones.
    if (song.audition_list.isEmpty() && song.url_info.isEmpty())
        return;
    ListManager::sharedListManager().updateAuditionURL(
        MediaItem(song, false).getDefaultAuditionUrl().toString(), song.audition_list, song.url_info,
        song.mv_list, song.getMaxBitrate(), song.pick_count, song.song_id);
}
