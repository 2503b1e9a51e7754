#pragma once

#include "screen-framework/NBaseListController.h"
#include "shell/settings/RecommendAppItem.h"
#include "ui-kit/scrolling/RaContentLoadView.h"

class HttpRequest;
class Query;

// Other applications that the service recommends; a tap opens one's page. The last list shows at once, and
// stays when no new one can be had.
class RecommendController : public NBaseListController, public RaContentNetworkStateDelegate {
public:
    RecommendController() { themeInsensitive = true; }

    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;

    int numberOfRows(UITableView &, int) override { return static_cast<int>(list_.items.size()); }
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &table, IndexPath path) override;
    void didTapToRefresh(RaContentLoadView &) override { requestForRecommandSoftware(); }

private:
    void requestForRecommandSoftware();
    void showList(const QList<RecommendAppItem> &fetched);
    void recommendAdClick(Query click);

    RecommendCache list_;
    std::shared_ptr<HttpRequest> listRequest_;
    std::shared_ptr<HttpRequest> clickRequest_;
    Observation foreground_;
};
