#pragma once

#include "screen-framework/NBaseFrameController.h"
#include "ui-kit/scrolling/GridView.h"

// A screen that is one grid, clear of the bars. A subclass supplies columns, cells and their size, and
// answers the taps.
class BasegridController : public NBaseFrameController, public GridViewDelegate {
public:
    const std::shared_ptr<GridView> &gridView() const { return gridView_; } // null before the view loads
    void applayGridScheme() { gridView_->reloadData(); }

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewDidAppear(bool animated) override;
    void viewDidDisappear(bool animated) override;
    void reloadViewWhenThemeChanged() override;
    void gestureBegan() override;
    void gestureEnd() override;
    void titleLabelClicked() override;

    int numberOfColumns(GridView &) override { return 1; }
    int numberOfCells(GridView &, int) override { return 1; }
    double widthOfCell() override { return 150; }
    double heightOfCellInSection(int) override { return 150; }
    GridCellPtr gridCellAt(GridViewCellIndex) override; // a red placeholder
    void didCellSelected(GridView &, GridViewCellIndex) override {}

protected:
    virtual void loadBaseGridTheme() {} // when the view loads, and with each new skin; the cells stay
    void setNeedSetCanvasFrame() override;
    void setNeedSetContentInset() override;

private:
    std::shared_ptr<GridView> gridView_;
    bool gridSchemeApplied_ = false;
};
