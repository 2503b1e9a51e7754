// What the online song list does besides playing: downloads, favourites, and the automatic offline copy.
#include "account/RaUser.h"
#include "account/favourites/ListCollector.h"
#include "account/favourites/SongsCollector.h"
#include "downloads/OfflineStorage.h"
#include "foundation/network/GeneralParameter.h"
#include "library-screens/rows/SongContentView.h"
#include "library-screens/rows/SongMarks.h"
#include "library/lists/ListNotification.h"
#include "online-screens/lists/DownloadQualityPopup.h"
#include "online-screens/lists/OMSongAccessoryOperation.h"
#include "online-screens/lists/OMSongsController.h"
#include "online-screens/video/MVPlayerController.h"
#include "online/OnlineMusicManager.h"
#include "pictures/ImageCaches.h"
#include "platform/core/Bundle.h"
#include "screen-framework/ControllerUtility.h"
#include "themes/ThemeManage.h"
#include "ui-kit/alerts/Questions.h"
#include "ui-kit/alerts/RaActivityIndicator.h"
#include "ui-kit/alerts/RaToast.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"
#include "ui-kit/helpers/ViewRotation.h"

// Keeps rows, header and heart up to date when something changes elsewhere. A change in the
// collected lists also goes through the header, because the auto-download switch exists only for a
// collected list.
void OMSongsController::observeCollections() {
    const auto collectionChanged = [this] {
        configTableHeaderView();
        if (canCollectList())
            setHeaderRightImage(listLoveImage());
        refreshRows();
    };
    observations_.push_back(Notices::ListCollectionChanged.observe(collectionChanged));
    observations_.push_back(Notices::SongsCollectionChanged.observe([this] { refreshRows(); }));
    observations_.push_back(Notices::KNotificationListNotify.observe([this] { refreshRows(); }));
    observations_.push_back(Notices::OfflinedCollectionChanged.observe([this] { refreshRows(); }));
    // Pages that arrived over a cellular network were not copied then, so a change of network puts
    // forward all songs loaded so far.
    observations_.push_back(Notices::NetChanged.observe([this] { startAutoDownWhenWifi(songsArray_); }));
}

// One song

void OMSongsController::giveRowActions(OnlineSongContentView_iPad &row, int index) {
    // The song as the row shows it, whatever becomes of the list meanwhile.
    const auto song = songsArray_.at(index);
    row.downloadAction = {weak(this),
                          [this, song, &row](SongContentView &) {
                              // The button's place is converted to the view's coordinates at the
                              // moment of the tap, as the row may have scrolled since it was
                              // configured.
                              make<DownloadQualityPopup>(song, onlineList()->title, false)
                                  ->offer(row.convertRect(row.downloadButtonFrame(), view().get()), *view());
                          }};
    // Needs no owner to watch over it: the action uses nothing but its own copy of the song.
    row.mvAction = {Unowned, [song](SongContentView &) { MVPlayerController::watchVideoOf(song); }};
    row.addToListAction = {
        weak(this), [this, song](SongContentView &) { ensuredAccessoryOperation().showContextMenu(song); }};
    row.collectedAction = {weak(this), [this, song](SongContentView &) { inverseCollected(song); }};
}

void OMSongsController::longPressed(UIGestureRecognizer &press) {
    // The recogniser reports later states of the same press as well; without this the menu would
    // be opened again.
    if (press.state() != GestureState::Began)
        return;
    // Both the row's rectangle and the finger are in the table's coordinates, so scrolling makes
    // no difference. A press on a singer or beside the rows does nothing.
    for (const auto path : tableView()->visibleRows())
        if (path.section == songSection() &&
            tableView()->rectForRow(path).contains(press.locationIn(*tableView())))
            return ensuredAccessoryOperation().showContextMenu(songsArray_.at(path.row));
}

OMSongAccessoryOperation &OMSongsController::ensuredAccessoryOperation() {
    if (!songAccessoryOperation_)
        songAccessoryOperation_ = OMSongAccessoryOperation::overRoot();
    // Set on every use, because searchAnew can change the title while the same menu object is
    // kept.
    songAccessoryOperation_->originalForStat = onlineList()->title;
    return *songAccessoryOperation_;
}

// Collecting happens at once, uncollecting after a question. The answer may come late, so only the
// id is kept and setSongCollected looks the song up again.
void OMSongsController::inverseCollected(const OnlineMusicInfoModel &song) {
    if (!SongsCollector::sharedSongsCollector().isIncludeOnlineSongID(song.song_id))
        return setSongCollected(song.song_id, true);
    askToUncollect(song.song_name, {weak(this), [this, id = song.song_id] { setSongCollected(id, false); }});
}

// Works on a copy with the new count, and touches the list only after the collector has accepted
// it. A song that has left the list meanwhile is passed over.
void OMSongsController::setSongCollected(int songId, bool collected) {
    const auto shown = std::ranges::find(songsArray_, songId, &OnlineMusicInfoModel::song_id);
    if (shown == songsArray_.end())
        return;
    OnlineMusicInfoModel song = *shown;
    // Counted in 64 bits and then clamped: 0 less one stays 0, and INT_MAX plus one stays INT_MAX
    // without overflowing.
    song.pick_count =
        static_cast<int>(std::clamp<qint64>(qint64{song.pick_count} + (collected ? 1 : -1), 0, INT_MAX));
    const auto item = std::make_shared<MediaItem>(song, false);
    auto &collector = SongsCollector::sharedSongsCollector();
    if (!(collected ? collector.collectSongWithMediaItem(item) : collector.uncollectSongWithMediaItem(item)))
        return;
    // Goes through the whole list, as the song may stand in it more than once. The animation runs
    // only on rows in sight.
    for (int index = 0; index < itemCount(); ++index) {
        if (songsArray_[index].song_id != songId)
            continue;
        songsArray_[index].pick_count = song.pick_count;
        if (const auto *row = rowAt(index))
            SongMarks::showCollectedAnimation(*row, *view(), collected);
    }
    refreshRows();
}

// The whole list

// Also the pages that haven't been shown: they come first.
void OMSongsController::downloadSongList() {
    if (!hasMore()) {
        endBatch();
        return ensuredAccessoryOperation().popupDownloadBatchList(songsArray_);
    }
    // The flag is set on the first round, so the indicator is shown once and not again for each
    // page.
    if (!std::exchange(isBatchDue_, true))
        RaActivityIndicator::showWithText(Bundle::text("loading"));
    willPullToLoadMore();
}

void OMSongsController::endBatch() {
    if (std::exchange(isBatchDue_, false))
        RaActivityIndicator::dismiss();
}

// Also carries a waiting batch on: success leads back to downloadSongList, while a failed page
// ends the batch with a message and downloads nothing.
void OMSongsController::finishLoad(bool succeeded) {
    OnlineListController::finishLoad(succeeded);
    if (!isBatchDue_)
        return;
    if (succeeded)
        return downloadSongList();
    endBatch();
    RaToast::showWithText(Bundle::text("Network not available"));
}

bool OMSongsController::canCollectList() const {
    // The exact class is compared, so screens derived from this one have no heart in the bar, even
    // for a type of list that could be collected.
    return typeid(*this) == typeid(OMSongsController) && ListCollector::canBeCollected(onlineList()->type);
}

bool OMSongsController::showAutoDownloadSwitch() const {
    return ListCollector::defaultCollector().hasCollectSongsCollection(*onlineList());
}

UIImage OMSongsController::listLoveImage() const {
    const auto theme = currentTheme();
    return ListCollector::defaultCollector().hasCollectSongsCollection(*onlineList())
               ? theme->topBarPanel().inLoveImage()
               : theme->topBarPanel().unLoveImage();
}

// Without a login only the login screen opens and the list stays as it was. Nothing is redrawn
// here: the heart and the header follow from the ListCollectionChanged notice.
void OMSongsController::rightButtonClicked(UIButton &) {
    auto &collector = ListCollector::defaultCollector();
    if (!RaUser::currentActiveUser().isLoggedIn()) {
        ControllerUtility::popLoginController();
    } else if (collector.hasCollectSongsCollection(*onlineList())) {
        showAlert({}, Bundle::text("确定不再收藏本歌单？已经离线的歌曲文件也会删除"), Bundle::text("取消"),
                  {Bundle::text("确定")},
                  {weak(this),
                   [this](int button) {
                       // The other button cancels and leaves the list collected.
                       if (button == 1)
                           ListCollector::defaultCollector().uncollectSongsCollection(*onlineList());
                   }});
    } else {
        collector.collectSongsCollection(*onlineList());
        OnlineMusicManager::getInstance().saveSongListTypeToDisk(*onlineList());
    }
}

// The automatic offline copy

bool OMSongsController::autoDownWhenWifi() const {
    return showAutoDownloadSwitch() &&
           ListCollector::defaultCollector().hasTurnedOnAutoDownload(*onlineList());
}

void OMSongsController::onlineSongListAutodownSwitch(bool on) {
    RaToast::showWithText(
        Bundle::text(on ? "Enabled auto-download on Wi-Fi" : "Disabled auto-download feature"), *view());
    if (on)
        ListCollector::defaultCollector().turnOnAutoDownload(*onlineList());
    else
        stopAutoDownload();
    refreshRows();
}

// Takes one new page from takeSongs or the whole list after a change of network. It can be called
// freely, since it does nothing for an empty page, a list without the automatic copy or a cellular
// connection.
void OMSongsController::startAutoDownWhenWifi(const QList<OnlineMusicInfoModel> &songs) {
    if (!songs.isEmpty() && autoDownWhenWifi() && !GeneralParameter::sharedParameter().isCellular())
        OfflineStorage::sharedStorage().startAutoDownload(songs, *onlineList());
}

// The collector's setting keeps later pages from starting the copy again; the storage is told
// separately to stop what it has begun.
void OMSongsController::stopAutoDownload() {
    ListCollector::defaultCollector().turnOffAutodownload(*onlineList());
    OfflineStorage::sharedStorage().stopAutoDownload(*onlineList());
}

void OMSongsController::showFileStatus(OnlineSongContentView_iPad &row, int songId) const {
    const auto state = OfflineStorage::sharedStorage().stateOfOnlineSongId(songId);
    const bool isCopying = autoDownWhenWifi();
    // A stored file is shown for any list, but a download still on its way only where the
    // automatic copy is on. A song with no file yet gets the waiting mark there and no mark
    // elsewhere.
    if (state == OfflineState::Stored || (isCopying && state != OfflineState::None))
        return SongMarks::showFileStatusOfOnlineSong(row, songId);
    // The picture may still be turning from an earlier state of the row, so it is stopped before
    // the image is replaced.
    stopRoatate(row.fileStatusImageView());
    row.setFileStatusImage(isCopying ? SongMarks::icons().cellWaingForDownloadImage : UIImage());
}
