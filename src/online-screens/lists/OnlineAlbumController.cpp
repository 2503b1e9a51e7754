/*
 * Asks the music service for albums by text, page by page, and shows each as a picture row that
 * opens its songs. A search clears the rows and calls startLoading; the base class then calls
 * requestForPage and send. The answer comes back through the observer set in viewDidLoad, and
 * takePage fills albums_ from it.
 */
#include "online-screens/lists/OnlineAlbumController.h"

#include "foundation/statistics/collectors/SingleStatCollector.h"
#include "online-screens/lists/OMSongsController.h"
#include "online-screens/lists/OnlinePictureCell.h"
#include "online/OnlineMusicManager.h"

void OnlineAlbumController::viewDidLoad() {
    OnlineListController::viewDidLoad();
    tableView()->setRowHeight(OnlinePictureCell::UsualHeight);
    observations_.push_back(Notices::OMMessage_GetSearchAlbumResult.observe(
        [this](const AlbumsAnswer &answer) { takePage(answer, albums_); }));
}

void OnlineAlbumController::initViewInfos() {
    OnlineListController::initViewInfos();
    // Loads the view first, since the search needs the observer and the foot label that
    // viewDidLoad makes.
    view();
    searchWithTitle(onlineList()->title);
    SingleStatCollector::showPage(QStringLiteral("album"), statModule());
}

void OnlineAlbumController::searchWithTitle(const QString &text) {
    if (text.isEmpty())
        return;
    onlineList()->title = text;
    // The new title is kept even so, and initViewInfos searches for it later.
    if (!viewInfoLoaded())
        return;
    albums_.clear();
    reloadTable();
    startLoading();
}

std::optional<OnlineRequest> OnlineAlbumController::requestForPage(int page) const {
    // takePage compares this with the request that comes back, so a title changed meanwhile makes
    // no difference.
    return OnlineRequest{
        .requestType = RequestType::AlbumSearch, .tag = page, .page = page, .search = onlineList()->title};
}

void OnlineAlbumController::send(const OnlineRequest &request) {
    OnlineMusicManager::getInstance().searchAlbum(request.search, request.page);
}

CellPtr OnlineAlbumController::cellForRow(UITableView &table, IndexPath path) {
    const auto cell = table.dequeue<OnlinePictureCell>();
    cell->showAlbum(*albums_[path.row]);
    return cell;
}

void OnlineAlbumController::didSelect(UITableView &table, IndexPath path) {
    table.deselectRow(path, true);
    push(make<OMSongsController>(albums_[path.row]));
}
