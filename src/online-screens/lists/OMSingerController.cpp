/*
 * Lists the singers of one category, loaded in pages, and opens a singer's songs on a tap. send()
 * asks for a page, and the notice observed in viewDidLoad() hands the answer to takePage() with
 * singers_, the list that the rows index.
 */
#include "online-screens/lists/OMSingerController.h"

#include "online-screens/lists/OMSongsController.h"
#include "online-screens/lists/OnlinePictureCell.h"
#include "online/OnlineMusicManager.h"

void OMSingerController::viewDidLoad() {
    OnlineListController::viewDidLoad();
    tableView()->setRowHeight(OnlinePictureCell::UsualHeight);
    // Observed before startLoading(), so that no answer can come too early.
    observations_.push_back(Notices::OMMessage_GetSingerListByType.observe(
        [this](const ListsAnswer &answer) { takePage(answer, singers_); }));
    startLoading();
}

void OMSingerController::send(const OnlineRequest &request) {
    OnlineMusicManager::getInstance().requestSingerListByType(request.tag, request.page);
}

CellPtr OMSingerController::cellForRow(UITableView &table, IndexPath path) {
    const auto cell = table.dequeue<OnlinePictureCell>();
    cell->showSinger(*singers_[path.row]);
    return cell;
}

void OMSingerController::didSelect(UITableView &table, IndexPath path) {
    table.deselectRow(path, true);
    push(make<OMSongsController>(singers_[path.row]));
}
