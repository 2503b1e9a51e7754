/*
 * Keeps a table in step with the user's part of the download queue. reloadTableView takes a new
 * list from the queue and redraws all rows, while updateProgress redraws the one row whose task
 * has moved on. Tasks that come, finish or are removed go through reloadSoon, which gathers them
 * into one reload. Taps, long presses and the delete mark find their task through requestInfos_
 * and hand it to the queue or to the menu.
 */
#include "downloads/screens/DownloadController.h"

#include "downloads/DownloadQueue.h"
#include "downloads/screens/DownloadAccessoryOperation.h"
#include "downloads/screens/DownloadSongContentView_iPad.h"
#include "downloads/screens/ShowDownloadStateSetting.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/text/Format.h"
#include "library-screens/menus/ListAccessoryOperation.h"
#include "library-screens/rows/SongTableViewCell.h"
#include "platform/core/Bundle.h"
#include "screen-framework/RightButtonAction.h"
#include "themes/ThemeManage.h"

namespace {

using DownloadTableCell = SongTableViewCell_iPad<DownloadSongContentView_iPad>;

DownloadQueue &downloadQueue() {
    return DownloadQueue::sharedDownloadQueue();
}

} // namespace

void DownloadController::viewDidLoad() {
    NBaseListController::viewDidLoad();
    tableView()->setRowHeight(60);
    taskCount_ = make<UILabel>({}, systemFont(14), colors().secondaryText, Alignment::Center);
    // The recognizer is given a weak reference to the controller along with the closure that uses
    // it.
    tableView()->addGestureRecognizer(
        make<UIGestureRecognizer>(UIGestureRecognizer::LongPress, weak(this),
                                  [this](UIGestureRecognizer &press) { longPressed(press); }));
    reloadTableView();

    // These two are observed from loading on, not just while the screen is shown, so the rows also
    // follow a setting that is changed elsewhere.
    for (const auto &setting :
         {Notices::SettingChangeToDownloadSongAlways, Notices::SettingChangeToStopDownloadSong})
        settings_.push_back(setting.observe([this] { reloadTableView(); }));
}

void DownloadController::viewWillAppear(bool animated) {
    NBaseListController::viewWillAppear(animated);
    // Nothing is followed while the screen is hidden, so the list may be out of date by now.
    reloadTableView();
    // Taken off before it is set, so that appearing twice in a row doesn't count on a
    // disappearance in between.
    downloadQueue().resetProgressDelegate(this, DownloadPriority::User);
    downloadQueue().setProgressDelegate(weak(this), DownloadPriority::User);
    newTasks_ = Notices::NewDownloadSongCount.observe([this] { reloadSoon(); });
}

void DownloadController::viewDidDisappear(bool animated) {
    NBaseListController::viewDidDisappear(animated);
    downloadQueue().resetProgressDelegate(this, DownloadPriority::User);
    // Assigning an empty observation lets go of the one made in viewWillAppear.
    newTasks_ = {};
}

void DownloadController::reloadViewWhenThemeChanged() {
    NBaseListController::reloadViewWhenThemeChanged();
    taskCount_->setTextColor(colors().secondaryText);
}

// The list is replaced only here, directly before reloadData, so the rows that the table asks for
// match the indexes of requestInfos_. Changing it elsewhere could make at() run past its end.
void DownloadController::reloadTableView() {
    // A reload that is still pending would only repeat this one.
    reloading_ = {};
    const auto former =
        std::exchange(requestInfos_, downloadQueue().getDownloadRequestInfo(DownloadPriority::User));
    tableView()->reloadData();
    // Rows are matched by the identity of their tasks, not by position. If the task in row 0 has
    // gone, former row 3 is found again as row 2, and the table can stay with what the user was
    // looking at.
    tableView()->followRows([&](int before, int now) { return former[before] == requestInfos_[now]; },
                            barInsets().top());
    taskCount_->setText(
        stringWithFormat(Bundle::text("Number Of Task"), {QString::number(requestInfos_.size())}));
    // Without rows it stands where the other lists have their count of none.
    if (const double height = requestInfos_.isEmpty() ? 200 : 48; taskCount_->frame().height() != height) {
        // The footer is taken out while its frame changes and then set again, so the table gets it
        // with the new height. This happens only when the list becomes empty or stops being so.
        tableView()->setFooterView(nullptr);
        taskCount_->setFrame({0, 0, tableView()->bounds().width(), height});
        tableView()->setFooterView(taskCount_);
    }
}

// Once, however many tasks come or go together.
void DownloadController::reloadSoon() {
    // A timer that is already running will fetch the whole list anyway, so later calls add
    // nothing.
    if (!reloading_.isActive())
        reloading_ = RunLoop::after(
            {}, [this] { reloadTableView(); });
}

void DownloadController::updateProgress(const RequestInfoPtr &task) {
    // Such a task leaves the list, which changes the number of rows, so redrawing its cell would
    // not be enough.
    if (task->state == DownloadState::Finished || task->state == DownloadState::Removed)
        return reloadSoon();
    // The index is -1 for a task that the table doesn't have yet. That, like a row without a cell,
    // is passed over; cellForRow fills in the current state when the row is made.
    const int row = static_cast<int>(requestInfos_.indexOf(task));
    if (const auto cell =
            std::static_pointer_cast<DownloadTableCell>(row < 0 ? nullptr : tableView()->cellAt({0, row})))
        cell->content().showTask(*task);
}

CellPtr DownloadController::cellForRow(UITableView &table, IndexPath path) {
    const auto task = requestInfos_.at(path.row);
    // Cells are reused, so everything that depends on the row or the theme is set anew each time.
    const auto cell = table.dequeue<DownloadTableCell>();
    cell->setIndex(path.row + 1);
    cell->configWithTheme(currentTheme()->songListItemPanel());
    cell->content().setColors(colors());
    // The action holds the task and not its row, because rows may have shifted by the time the
    // mark is tapped.
    cell->content().deleteAction = {
        Unowned, [task](SongContentView &) { DownloadAccessoryOperation::deleteTask(task); }};
    cell->content().showTask(*task);
    return cell;
}

void DownloadController::didSelect(UITableView &table, IndexPath path) {
    table.deselectRow(path, true);
    const auto task = requestInfos_.at(path.row);
    if (!task->isUnderWay())
        showChangeDownloadSettingAlertView(); // the task goes on when the setting has been changed
    downloadQueue().requestOpration(task, DownloadPriority::User);
}

void DownloadController::longPressed(UIGestureRecognizer &press) {
    // The recognizer reports later stages of the same press too, and each would open the menu
    // again.
    if (press.state() != GestureState::Began)
        return;
    if (!cellAccessoryOperation_)
        cellAccessoryOperation_ = make<DownloadAccessoryOperation>(ListAccessoryOperation::rootCanvas(*this));
    // The press is measured in the table's own coordinates, as the row rectangles are, so
    // scrolling makes no difference. A press beside the rows opens nothing.
    for (const auto path : tableView()->visibleRows())
        if (tableView()->rectForRow(path).contains(press.locationIn(*tableView())))
            return cellAccessoryOperation_->showContextMenu(requestInfos_.at(path.row));
}

NavigationItemPtr DownloadController::navigationBarDescription() {
    const auto item = defaultNavigationDescription();
    item->setRightButtonItem(
        make<TVBarButtonItem>(currentTheme()->topBarPanel().editImage(), rightButtonAction(*this)));
    return item;
}

void DownloadController::rightButtonClicked(UIButton &) {
    if (!listAccessoryOperation_)
        listAccessoryOperation_ = make<ListAccessoryOperation>(ListAccessoryOperation::rootCanvas(*this));
    listAccessoryOperation_->showDownloadContextMenu();
}
