/*
 * Shows the favourite songs and adds to the common song screen a switch for automatic downloads.
 * The base class reads and draws the list; this one decides whether its rows are online ones, and
 * whether a download or a login calls for a new read or just a redraw. With onlyLocal_ set, the
 * switch, the automatic download and the online rows all stay away.
 */
#include "library-screens/songs/NFavoriteSongsController.h"

#include "account/RaUser.h"
#include "account/favourites/ListCollector.h"
#include "account/favourites/SongsCollector.h"
#include "downloads/OfflineStorage.h"
#include "library-screens/songs/SongListHeaderBar.h"
#include "library/records/OnlineMusicInfoModel.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "screen-framework/SharedScreens.h"
#include "ui-kit/alerts/RaToast.h"

namespace {

ListPtr favoritesToShow(bool onlyLocal) {
    // Null is passed on: the base constructor then makes an empty list of its own, and followUser
    // keeps the one on the screen.
    auto list = SongsCollector::currentFavList();
    if (list)
        list->hasOnlyLocal = onlyLocal;
    return list;
}

} // namespace

NFavoriteSongsController::NFavoriteSongsController(bool onlyLocal)
    : NSongsController(favoritesToShow(onlyLocal)),
      onlyLocal_(onlyLocal),
      onlineList_(SongsCollector::asOnlineList()) {}

// The base asks this in viewDidLoad, after construction, and chooses the style of the rows by it.
bool NFavoriteSongsController::hasOnlineRows() const {
    return !onlyLocal_ && ServiceAddress::isSet(Service::Songs);
}

NavigationItemPtr NFavoriteSongsController::navigationBarDescription() {
    return defaultNavigationDescription(onlineList_.title);
}

void NFavoriteSongsController::viewDidLoad() {
    // The base has to go first, as it creates the table and sets the plain header that the switch
    // then replaces.
    NSongsController::viewDidLoad();
    showAutoDownloadSwitch();
    observations_.push_back(Notices::OfflinedCollectionChanged.observe(
        [this](const OfflineChange &change) { offlinedCollectionChanged(change); }));
    for (const auto &notice : {Notices::LoginSucceed, Notices::RaUserLogout})
        observations_.push_back(notice.observe([this] { followUser(); }));
}

// On the pad the user logs in and out beside this screen.
void NFavoriteSongsController::followUser() {
    if (const auto list = favoritesToShow(onlyLocal_))
        updateList(*list);
    // The header is built again so that the switch shows the setting as it is now, after the login
    // or logout.
    showAutoDownloadSwitch();
}

void NFavoriteSongsController::viewDidAppear(bool animated) {
    NSongsController::viewDidAppear(animated);
    if (onlyLocal_)
        return;
    SongsCollector::shared().updateNewIds();
    // New ids are fetched at each appearance, but the automatic download is started only at the
    // first; later the switch starts it.
    if (!std::exchange(hasAppeared_, true))
        checkAutoDownload();
}

void NFavoriteSongsController::showAutoDownloadSwitch() {
    if (!hasOnlineRows())
        return;
    auto &table = *tableView();
    const auto row = sharedScreens().autoDownloadHeader(
        table.bounds().width(), ListCollector::defaultCollector().hasTurnedOnAutoDownload(onlineList_),
        {weak(this), [this](bool on) { autoDownloadSwitched(on); }});
    // Without a row the plain header of the base stays, which already leaves room for the bar.
    if (!row)
        return;
    const QRectF above(0, 0, table.bounds().width(), SongListHeaderBar::Height);
    // The search bar lies over the top of the table, so the header is as high as bar and switch
    // together and the switch sits below the bar. topOfRow reads the header's height, which keeps
    // the row positions right with the taller header.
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
    SongsCollector::shared().startAutoDownload();
    reloadRows();
}

void NFavoriteSongsController::offlinedCollectionChanged(const OfflineChange &change) {
    // An id of 0 names no single song and is taken to concern this list.
    const bool isElsewhere = change.onlineSongId != 0 && !sections().findByOnlineSongId(change.onlineSongId);
    // A stored file calls for a new read. With local songs only, that holds even for a song not in
    // the list, since it may belong there now. Other states merely change the picture in a row, so
    // a redraw will do, and the local list ignores them.
    if (change.state == OfflineState::Stored && (onlyLocal_ || !isElsewhere))
        reloadSoon();
    else if (!onlyLocal_ && !isElsewhere)
        reloadRows();
}

void NFavoriteSongsController::editMenuPopup(const MediaItemPtr &song) {
    // A song without online data gets the menu for local songs.
    if (const auto online = OnlineMusicInfoModel::onlineMusicInfoWithMediaItem(*song))
        sharedScreens().onlineSongMenu(*online);
    else
        NSongsController::editMenuPopup(song);
}
