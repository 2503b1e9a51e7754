/*
 * Declares the screen that shows an online list's sub-lists, kept in lists_, and supplies the
 * request, the row count and the cells that its base class works with.
 */
#pragma once

#include "online-screens/lists/OnlineListController.h"

// The lists of a category, each as a banner with its title.
class OMSongListController : public OnlineListController {
public:
    using OnlineListController::OnlineListController;

    void viewDidLoad() override;
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &table, IndexPath path) override;

protected:
    int itemCount() const override { return static_cast<int>(lists_.size()); }
    // The page is ignored, as the sub-lists come in a single answer.
    std::optional<OnlineRequest> requestForPage(int) const override {
        return OnlineRequest{RequestType::SubLists, onlineList()->list_id};
    }
    void send(const OnlineRequest &request) override;

private:
    void didGetSongList(const ListsAnswer &answer);

    QList<OnlineListPtr> lists_;
};
