#pragma once

#include "online/ListPages.h"
#include "online/OnlineNotices.h"
#include "screen-framework/NBaseListController.h"
#include "ui-kit/scrolling/RaContentLoadView.h"
#include "ui-kit/scrolling/RaPullState.h"

class UILabel;

// A table that the music service fills page by page. It waits for one request at a time and heeds no other
// answer, so no page comes twice or into the wrong list; every load ends, and a failed one can be tried
// again. A subclass says what to ask, gives the answers to takePage, and calls startLoading once it can.
class OnlineListController : public NBaseListController,
                             public RaPullStateDelegate,
                             public RaContentNetworkStateDelegate {
public:
    explicit OnlineListController(OnlineListPtr list) : onlineList_(std::move(list)) {}

    const OnlineListPtr &onlineList() const { return onlineList_; }
    bool isLoading() const { return awaited_ && awaited_->page == 1; } // its first page
    bool hasMore() const { return itemCount() > 0 && pages_.hasMore(); }

    void viewDidLoad() override;
    // A request is cancelled when the screen goes, and made again when it comes back.
    void viewWillAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;
    void reloadViewWhenThemeChanged() override;
    NavigationItemPtr navigationBarDescription() override;

    int numberOfRows(UITableView &, int) override { return itemCount(); }
    void willPullToLoadMore() override;
    void didTapToRefresh(RaContentLoadView &) override { startLoading(); }
    void didChoseContinueIgnoreWIFIWarning(RaContentLoadView &, bool goesOn) override;

protected:
    virtual int itemCount() const = 0;
    // As it comes back with its answer; none when there is nothing to ask.
    virtual std::optional<OnlineRequest> requestForPage(int page) const = 0;
    virtual void send(const OnlineRequest &request) = 0;
    virtual QString emptyTip() const;
    virtual QString totalTip() const { return {}; } // under the last row

    virtual void startLoading() { loadPage(1); }
    void loadPage(int page); // in place of what is awaited; the rows stay until it comes
    int nextPage() const { return hasMore() ? pages_.next() : 0; }
    bool awaits(const OnlineRequest &request) const { return awaited_ == request; }

    // False when the answer is another's, or a failure. A first page replaces the items.
    template <class Model>
    bool takePage(const OnlineAnswer<Model> &answer, QList<Model> &items) {
        if (!awaits(answer.userinfo))
            return false;
        if (answer.succeeded) {
            const int page = answer.userinfo.page;
            items = page == 1 ? answer.data : items + answer.data;
            pages_.take(page, answer.data.isEmpty(), answer.allpage);
        }
        finishLoad(answer.succeeded);
        return answer.succeeded;
    }
    virtual void finishLoad(bool succeeded); // shows the rows, the overlay and the foot as they are now
    virtual void reloadTable() { tableView()->reloadData(); }

    void setNeedSetContentInset() override;
    void setupLoadStateViewFrame(); // below the table's header, while that is seen

    std::vector<Observation> observations_;

private:
    void interrupt();
    void showLoadState(LoadState state);
    void showFootTip(const QString &tip);

    OnlineListPtr onlineList_;
    std::optional<OnlineRequest> awaited_;
    bool isInterrupted_ = false; // what is awaited has been cancelled
    ListPages pages_;
    std::shared_ptr<UILabel> footTip_;
};
