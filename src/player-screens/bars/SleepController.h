#pragma once

#include "screen-framework/NBaseListController.h"

// Sets the sleep timer: a list of durations under the running countdown. It can be pushed, presented, or be
// the root of a popover.
class SleepController : public NBaseListController {
public:
    SleepController() : NBaseListController(UITableView::Grouped) {}
    ~SleepController() override;

    void setCustomSleepTime(double seconds); // 0 stops the timer

    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;
    void reloadViewWhenThemeChanged() override;

    int numberOfRows(UITableView &, int) override;
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    double heightForHeader(UITableView &, int) override;
    ViewPtr viewForHeader(UITableView &, int) override;
    void didSelect(UITableView &table, IndexPath path) override;

private:
    void choose(int row, int seconds);
    void pickCustomTime();
    void checkSleepTime();
    void headerLabelTextConfig();
    void tick(int row);

    std::optional<int> userChooseTime_; // seconds
    int selectedIndex_ = 0;
    std::shared_ptr<UILabel> headerLabel_;
    std::vector<Observation> countdown_;
};
