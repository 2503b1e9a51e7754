#include "library-screens/songs/NFavoriteSongsController.h"

#include "account/favourites/ListCollector.h"
#include "account/favourites/SongsCollector.h"
#include "downloads/OfflineStorage.h"
#include "foundation/network/GeneralParameter.h"
#include "library/records/OnlineMusicInfoModel.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "playback/queue/SongsOfList.h"
#include "screen-framework/SharedScreens.h"
#include "ui-kit/alerts/RaToast.h"

namespace {

ListPtr favoritesToShow(bool onlyLocal) {
    auto list = SongsCollector::currentFavList();
    if (list)
        list->hasOnlyLocal = onlyLocal;
    return list;
}

} // namespace

NFavoriteSongsController::NFavoriteSongsController(bool onlyLocal)
    : NSongsController(favoritesToShow(onlyLocal)), onlyLocal_(onlyLocal) {
    onlineList_.list_id = SongsCollector::listId();
    onlineList_.count = SongsCollector::shared().itemCount();
    onlineList_.type = OnlineListType::Favourites;
    onlineList_.title = Bundle::text("Favorite Songs");
}

bool NFavoriteSongsController::hasOnlineRows() const {
    return !onlyLocal_ && ServiceAddress::isSet(Service::Songs);
}

NavigationItemPtr NFavoriteSongsController::navigationBarDescription() {
    return defaultNavigationDescription(onlineList_.title);
}

void NFavoriteSongsController::viewDidLoad() {
    NSongsController::viewDidLoad();
    if (hasOnlineRows())
        addAutoDownloadSwitch();
    offlineCopies_ = Notices::OfflinedCollectionChanged.observe(
        [this](const OfflineChange &change) { offlinedCollectionChanged(change); });
}

void NFavoriteSongsController::viewDidAppear(bool animated) {
    NSongsController::viewDidAppear(animated);
    if (onlyLocal_ || std::exchange(hasAppeared_, true))
        return;
    SongsCollector::shared().updateNewIds();
    checkAutoDownload();
}

void NFavoriteSongsController::addAutoDownloadSwitch() {
    auto &table = *tableView();
    const auto row = sharedScreens().autoDownloadHeader(
        table.bounds().width(), ListCollector::defaultCollector().hasTurnedOnAutoDownload(onlineList_),
        {weak(this), [this](bool on) { autoDownloadSwitched(on); }});
    if (!row)
        return;
    const auto above = table.headerView()->frame();
    const auto header = make<UIView>(above.adjusted(0, 0, 0, row->frame().height()));
    row->setFrame({0, above.height(), above.width(), row->frame().height()});
    row->setAutoresizing(Flexible::Width);
    header->addSubview(row);
    table.setHeaderView(header);
}

void NFavoriteSongsController::autoDownloadSwitched(bool on) {
    RaToast::showWithText(
        Bundle::text(on ? "Enabled auto-download on Wi-Fi" : "Disabled auto-download feature"));
    if (on) {
        ListCollector::defaultCollector().turnOnAutoDownload(onlineList_);
        return checkAutoDownload();
    }
    ListCollector::defaultCollector().turnOffAutodownload(onlineList_);
    OfflineStorage::sharedStorage().stopAutoDownload(onlineList_);
    reloadRows();
}

void NFavoriteSongsController::checkAutoDownload() {
    if (!ListCollector::defaultCollector().hasTurnedOnAutoDownload(onlineList_) ||
        !GeneralParameter::shared().isWiFi())
        return;
    OfflineStorage::sharedStorage().startAutoDownload(songsOfList(*wholeList()), onlineList_);
    reloadRows();
}

void NFavoriteSongsController::offlinedCollectionChanged(const OfflineChange &change) {
    const bool isElsewhere = change.onlineSongId != 0 && !sections().findByOnlineSongId(change.onlineSongId);
    if (change.state == OfflineState::Stored && (onlyLocal_ || !isElsewhere))
        reloadSoon();
    else if (!onlyLocal_ && !isElsewhere)
        reloadRows();
}

void NFavoriteSongsController::editMenuPopup(const MediaItemPtr &song) {
    if (const auto online = OnlineMusicInfoModel::onlineMusicInfoWithMediaItem(*song))
        sharedScreens().onlineSongMenu(*online);
    else
        NSongsController::editMenuPopup(song);
}
