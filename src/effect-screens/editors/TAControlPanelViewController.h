#pragma once

#include "screen-framework/NBaseListController.h"

// The sound as it is now, in three rows that open their editors. At its foot it is reset, or saved as the
// playing song's own.
class TAControlPanelViewController : public NBaseListController {
public:
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void gestureEnd() override; // the table scrolls only where the rows have no room

    int numberOfSections(UITableView &) override { return 3; }
    int numberOfRows(UITableView &, int) override { return 1; }
    double heightForRow(UITableView &, IndexPath) override;
    double heightForHeader(UITableView &, int) override;
    ViewPtr viewForHeader(UITableView &, int) override { return make<UIView>({}); }
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &table, IndexPath path) override;

protected:
    QMarginsF tableInsets() const override { return barInsets(); }
    void setNeedSetContentInset() override;

private:
    double shareOfHeight() const; // for each row
    static void resetCurrentEffectButtonWasTapped();
    void saveCurrentEffectButtonWasTapped();

    bool hasFailedToShare_ = false; // saving the same effect again then tries once more
    std::vector<Observation> observations_;
};
