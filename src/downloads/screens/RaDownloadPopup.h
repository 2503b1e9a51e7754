#pragma once

#include "ui-kit/menus/RaPopup.h"

#include <set>

class UIButton;

// Songs to tick for a download, over a bar that ticks them all and confirms. It has no title, and stays open
// until whoever gets the ticked items dismisses it.
class RaDownloadPopup : public RaPopup {
public:
    RaDownloadPopup() : RaPopup(Style::Custom) {}
    void init() override;

    Deferred<RaDownloadPopup &, const std::vector<RaPopupDescription> &> shouldDownloadItems; // in row order

    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    double heightForHeader(UITableView &, int) override { return 0; }
    bool shouldSelect(UITableView &, IndexPath) override { return false; } // only the boxes react

protected:
    void layoutCustom() override;

private:
    void addFootView();
    void didTapCheckbox(int row);
    void didTapAllSelect();
    void didTapDownloadAll();
    void showFlags();
    bool areAllTicked() const { return !ticked_.empty() && ticked_.size() == data().size(); }

    MenuColors palette_ = MenuColors::current();
    std::set<int> ticked_;
    std::shared_ptr<UITableView> tableView_;
    std::shared_ptr<UIButton> allBox_;
};
