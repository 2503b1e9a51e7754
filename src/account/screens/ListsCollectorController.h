#pragma once

#include "online/models/OnlineListInfoModel.h"
#include "screen-framework/NBaseListController.h"
#include "ui-kit/scrolling/RaContentLoadView.h"
#include "ui-kit/scrolling/RaPullState.h"

// The online song lists that the user has collected; while nobody is logged in, the way to do that. Every
// load shows all of them: the pages only decide what the foot says.
class ListsCollectorController : public NBaseListController,
                                 public RaPullStateDelegate,
                                 public RaContentNetworkStateDelegate {
public:
    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    void reloadViewWhenThemeChanged() override;

    int numberOfRows(UITableView &, int) override { return static_cast<int>(rowsInfo_.size()); }
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &table, IndexPath path) override;

    void willPullToLoadMore() override;
    void didTapToRefresh(RaContentLoadView &) override { followUser(); }
    void didChoseContinueIgnoreWIFIWarning(RaContentLoadView &, bool goesOn) override;
    void shouldLogin() override;

protected:
    void setNeedSetContentInset() override;

private:
    static constexpr int ListsPerPage = 10;

    void followUser(); // from the first page
    void loadCurPage();
    void showLists(bool succeeded, const QList<OnlineListPtr> &lists);
    void showNoLists(LoadState why);
    bool hasMorePages() const;

    QList<OnlineListPtr> rowsInfo_;
    std::shared_ptr<UILabel> count_;
    int curPageIdx_ = 0;
    Lifetime loading_;
    std::vector<Observation> observations_;
};
