/*
 * Fetches music videos page by page and opens the tapped one in the player. send() asks, and the
 * answer comes back as a notice that adds to videos_.
 */
#include "online-screens/video/OMMVListController.h"

#include "online-screens/lists/OnlinePictureCell.h"
#include "online-screens/video/MVPlayerController.h"
#include "online/OnlineMusicManager.h"

void OMMVListController::viewDidLoad() {
    OnlineListController::viewDidLoad();
    tableView()->setRowHeight(75);
    observations_.push_back(Notices::OMMessage_GetMVListByListId.observe([this](VideosAnswer answer) {
        answer.allpage = answer.allpage.value_or(INT_MAX); // untold: until a page is empty
        takePage(answer, videos_);
    }));
    // Comes after the observer is in place, so that no answer is missed.
    startLoading();
}

void OMMVListController::send(const OnlineRequest &request) {
    OnlineMusicManager::getInstance().requestMVListById(request.tag, request.page);
}

void OMMVListController::finishLoad(bool succeeded) {
    // Videos without an address go before the base class finishes the load, so didSelect() finds
    // one in each row.
    videos_.removeIf(
        [](const MVItemModel &video) { return video.url_low.isEmpty() && video.url_high.isEmpty(); });
    OnlineListController::finishLoad(succeeded);
}

CellPtr OMMVListController::cellForRow(UITableView &table, IndexPath path) {
    const auto cell = table.dequeue<OnlinePictureCell>();
    cell->showVideo(videos_[path.row]);
    return cell;
}

void OMMVListController::didSelect(UITableView &table, IndexPath path) {
    table.deselectRow(path, true);
    const MVItemModel &video = videos_[path.row];
    // The high quality is preferred. Only one address is passed, hence index 0.
    MVPlayerController::watch({video.url_high.isEmpty() ? video.url_low : video.url_high}, 0, video.mv_name);
}
