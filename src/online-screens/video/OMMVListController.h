#pragma once

#include "online/OnlineNotices.h"
#include "screen-framework/NBaseListController.h"
#include "ui-kit/scrolling/RaContentLoadView.h"
#include "ui-kit/scrolling/RaPullState.h"

// The music videos of an online list, page by page.
class OMMVListController : public NBaseListController,
                           public RaPullStateDelegate,
                           public RaContentNetworkStateDelegate {
public:
    explicit OMMVListController(OnlineListPtr list) : onlineList_(std::move(list)) {}

    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override {
        return defaultNavigationDescription(onlineList_->title);
    }

    int numberOfRows(UITableView &, int) override { return static_cast<int>(videos_.size()); }
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &table, IndexPath path) override;

    void willPullToLoadMore() override { requestNextPage(); }
    void didTapToRefresh(RaContentLoadView &) override { requestNextPage(); }

private:
    void requestNextPage();
    [[nodiscard]] bool awaits(const OnlineRequest &request) const;
    void didGetMVList(const VideosAnswer &answer);
    void didFail(LoadState state);

    const OnlineListPtr onlineList_;
    QList<MVItemModel> videos_;
    int pagesShown_ = 0;
    bool isLoading_ = false;
    std::vector<Observation> answers_;
};
