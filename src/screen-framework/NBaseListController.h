#pragma once

#include "platform/ui/scrolling/UITableView.h"
#include "screen-framework/NBaseFrameController.h"

// A screen that is one table, in the skin's colours and clear of the bars. A subclass supplies the rows.
class NBaseListController : public NBaseFrameController, public UITableViewDelegate {
public:
    explicit NBaseListController(UITableView::Style style = UITableView::Plain) : tableViewStyle_(style) {}

    const std::shared_ptr<UITableView> &tableView() const { return tableView_; } // null before the view loads
    // Selects the row and, if asked, scrolls only as far as it takes to see it. Its cell, when it has one.
    CellPtr selectRow(IndexPath path, bool scroll);

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    void viewDidDisappear(bool animated) override;
    void setContentView(ViewPtr view) override;
    void reloadViewWhenThemeChanged() override;
    void gestureBegan() override;
    void gestureEnd() override;
    void titleLabelClicked() override;
    void setScrollViewSynchronizer(std::weak_ptr<TabBarScrollViewSynchronizer> synchronizer) override;
    void scrollScrolledViewTo(QPointF offset) override;

    int numberOfRows(UITableView &, int) override { return 0; }
    CellPtr cellForRow(UITableView &, IndexPath) override { return nullptr; }
    void didScroll(UIScrollView &view) override;

protected:
    virtual void initTableView();
    virtual QMarginsF tableInsets() const; // a subclass adds what its own views cover
    void setNeedSetContentInset() override;

private:
    void loadBaseListTheme();

    UITableView::Style tableViewStyle_;
    std::shared_ptr<UITableView> tableView_;
};
