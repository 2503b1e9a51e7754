#pragma once

#include "downloads/DownloadManager.h"
#include "screen-framework/NBaseListController.h"

class DownloadAccessoryOperation;
class DownloadSongContentView_iPad;
class ListAccessoryOperation;

// The user's downloads that are not done, each with its state or progress. A tap pauses or resumes one. It
// follows the queue only while it is shown.
class DownloadController : public NBaseListController, public DownloadManagerDelegate {
public:
    const QList<RequestInfoPtr> &requestInfos() const { return requestInfos_; }

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewDidDisappear(bool animated) override;
    void reloadViewWhenThemeChanged() override;
    NavigationItemPtr navigationBarDescription() override;
    void rightButtonClicked(UIButton &) override; // start, pause or delete them all

    int numberOfRows(UITableView &, int) override { return static_cast<int>(requestInfos_.size()); }
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &table, IndexPath path) override;

    void updateProgress(const RequestInfoPtr &task) override;

private:
    void reloadTableView();
    void reloadSoon();
    void longPressed(UIGestureRecognizer &press);

    QList<RequestInfoPtr> requestInfos_; // as the table has counted them
    std::shared_ptr<UILabel> taskCount_;
    std::shared_ptr<DownloadAccessoryOperation> cellAccessoryOperation_;
    std::shared_ptr<ListAccessoryOperation> listAccessoryOperation_;
    std::vector<Observation> settings_;
    Observation newTasks_; // while it is shown
    Timer reloading_;
};
