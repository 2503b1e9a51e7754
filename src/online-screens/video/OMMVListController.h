/*
 * Gives the general online list what it needs for videos: the request, the row count, the cells
 * and the action on a tap.
 */
#pragma once

#include "online-screens/lists/OnlineListController.h"

// The music videos of an online list, page by page.
class OMMVListController : public OnlineListController {
public:
    using OnlineListController::OnlineListController;

    void viewDidLoad() override;
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &table, IndexPath path) override;

protected:
    int itemCount() const override { return static_cast<int>(videos_.size()); }
    // Doesn't refuse a page; the answers tell where the list ends.
    std::optional<OnlineRequest> requestForPage(int page) const override {
        return OnlineRequest{RequestType::MVList, onlineList()->list_id, page};
    }
    void send(const OnlineRequest &request) override;
    void finishLoad(bool succeeded) override;

private:
    // A row's number is its index here.
    QList<MVItemModel> videos_;
};
