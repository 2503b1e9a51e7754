#pragma once

#include "platform/ui/scrolling/UITableView.h"
#include "screen-framework/NRaBaseViewController.h"
#include "shell/frames/MasterRow.h"

class UIButton;
class UserAvatarView;

// The pad's left column: the user's avatar, the button that opens the side bar's menu, and the rows that
// choose what the detail area shows.
class MasterViewController : public UIViewController, public UITableViewDelegate {
public:
    Deferred<MasterRow> didSelectDetailView; // after a tap, on the selected row too
    MasterRow selectedRow() const { return selectedRow_; }
    void setSelectedRow(MasterRow row); // tells nobody
    void viewDidLayoutForRotate(bool isLandscape);

    // In popovers beside the column.
    void showLoginController();
    void showFeedBackController();

    void viewDidLoad() override;
    int numberOfRows(UITableView &, int) override { return rowCount_; }
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &, IndexPath path) override;

private:
    void registerMasterObserver();
    void layoutSubViews();
    void loadThemeElements();
    void reloadRows();
    void showDownloadMark(bool shows);
    void enableTalentShow();
    void tapOnAvatar();
    void popController(const ScreenPtr &screen, const UIView &anchor);

    ViewPtr head_; // above the rows
    std::shared_ptr<UserAvatarView> userAvatarImage_;
    std::shared_ptr<UILabel> nicknameLabel_;
    std::shared_ptr<UIButton> settingButton_;
    std::shared_ptr<UITableView> entryTableView_;
    std::vector<Observation> observations_;
    MasterRow selectedRow_ = MasterRow::Online;
    int rowCount_ = 0;
    bool hasNewDownload_ = false;
    bool isLandscape_ = true;
};
