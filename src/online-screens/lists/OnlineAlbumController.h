#pragma once

#include "online-screens/lists/OnlineListController.h"
#include "platform/core/Bundle.h"

// The albums that a search finds; the list's title is the text. As a page under a tab it asks only once it
// has been shown.
class OnlineAlbumController : public OnlineListController {
public:
    using OnlineListController::OnlineListController;

    void searchWithTitle(const QString &text); // an empty one changes nothing

    void viewDidLoad() override;
    void initViewInfos() override;
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &table, IndexPath path) override;

protected:
    int itemCount() const override { return static_cast<int>(albums_.size()); }
    std::optional<OnlineRequest> requestForPage(int page) const override;
    void send(const OnlineRequest &request) override;
    QString emptyTip() const override { return Bundle::text("未找到专辑"); }
    QString totalTip() const override { return Bundle::text("共%1张专辑").arg(itemCount()); }

private:
    QList<std::shared_ptr<OnlineAlbumInfoModel>> albums_;
};
