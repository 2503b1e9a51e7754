/*
 * A paged list whose entries are themselves online lists, one for each singer. The id of the
 * category's list goes into each request as its tag, which send() passes on as the singer type.
 */
#pragma once

#include "online-screens/lists/OnlineListController.h"
#include "platform/core/Bundle.h"

// The singers of a category; a row opens that singer's songs.
class OMSingerController : public OnlineListController {
public:
    using OnlineListController::OnlineListController;

    void viewDidLoad() override;
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &table, IndexPath path) override;

protected:
    int itemCount() const override { return static_cast<int>(singers_.size()); }
    std::optional<OnlineRequest> requestForPage(int page) const override {
        return OnlineRequest{RequestType::SingerList, onlineList()->list_id, page};
    }
    void send(const OnlineRequest &request) override;
    QString emptyTip() const override { return Bundle::text("未找到歌手"); }
    // Counts the singers loaded so far, so the number can grow with further pages.
    QString totalTip() const override { return Bundle::text("共%1歌手").arg(itemCount()); }

private:
    QList<OnlineListPtr> singers_;
};
