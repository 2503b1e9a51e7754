#pragma once

#include "platform/ui/scrolling/UITableView.h"
#include "screen-framework/NRaBaseViewController.h"

class UserAvatarView;

// The menu of Wi-Fi transfer, sound effects, sleep timer, settings and about. On the phone it lies behind the
// main frame, under the user's avatar; on the pad it is the first screen of a popover.
class SideBarViewController : public NRaBaseViewController, public UITableViewDelegate {
public:
    void loadView() override;
    void viewDidLoad() override;
    void viewDidLayoutSubviews() override;
    void viewWillAppear(bool animated) override;
    ViewPtr gestureTargetView() override { return tableView_; }

    int numberOfRows(UITableView &, int) override;
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &table, IndexPath path) override;

private:
    void addHeaderView();
    void showUser();
    void userSettingClicked();
    void open(const ScreenPtr &screen);

    ViewPtr headerView_;
    std::shared_ptr<UILabel> nameLabel_;
    std::shared_ptr<UITableView> tableView_;
    Observation markers_;
};
