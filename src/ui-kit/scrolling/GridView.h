#pragma once

#include "platform/ui/scrolling/UITableView.h"
#include "ui-kit/cells/GridViewCell.h"

// What a grid shows, and what becomes of it.
class GridViewDelegate {
public:
    virtual ~GridViewDelegate() = default;

    virtual int numberOfSectionsInGridView() { return 1; }
    virtual int numberOfColumns(GridView &) = 0;
    virtual int numberOfCells(GridView &, int section) = 0;
    virtual double widthOfCell() = 0;
    virtual double heightOfCellInSection(int section) = 0;
    virtual GridCellPtr gridCellAt(GridViewCellIndex index) = 0; // once for each place and reload; never null

    virtual QString titleForHeaderInSection(int) { return {}; }
    virtual double heightForHeaderInSection(int) { return 0; }
    virtual ViewPtr viewForHeaderInSection(GridView &, int) { return nullptr; } // null: a bar with the title
    virtual double heightForFooterInSection(GridView &, int) { return 0; }
    virtual ViewPtr viewForFooterInSection(GridView &, int) { return nullptr; }
    virtual QStringList sectionIndexTitlesForGridView() { return {}; }

    virtual void didCellSelected(GridView &, GridViewCellIndex index) = 0;
    virtual void didCellFlagSelected(GridView &, GridViewCellIndex) {} // after the tap itself
    virtual void cellLongPressedAtGridView(GridView &) {}              // it has changed the edit mode
    virtual bool shouldCellDelete(GridViewCellIndex) { return false; }
    virtual void scrollViewDidScroll(GridView &) {}
};

// Cells of one size in rows and columns, with the same gap between them and at both edges. It scrolls as a
// table does, and keeps the cell of each place until it reloads.
class GridView : public UIView, public UITableViewDelegate {
public:
    void init() override;
    void setDelegate(std::weak_ptr<GridViewDelegate> delegate) { delegate_ = std::move(delegate); }
    UITableView &tableView() { return *table_; }

    void reloadData();
    GridCellPtr gridCellAt(GridViewCellIndex index) const; // null for a place not shown since the reload
    void deleteCellAt(GridViewCellIndex index);            // if the delegate agrees
    void scrollToRow(int row);                             // of the first section, to the middle

    double lineSpace() const { return lineSpace_; }
    void setLineSpace(double space); // above each row; 0: as between the columns
    void setBounces(bool bounces) { table_->setBounces(bounces); }
    void setActiveTheme(const QBrush &background);

    // Where it is editable, a long press on a cell turns the edit mode on and off.
    bool editable() const { return editable_; }
    void setEditable(bool editable);
    bool isEditing() const { return isEditing_; }
    void setIsEditing(bool editing);

    void setFrame(const QRectF &frame) override;

    int numberOfSections(UITableView &) override;
    int numberOfRows(UITableView &, int section) override;
    double heightForRow(UITableView &, IndexPath path) override;
    CellPtr cellForRow(UITableView &, IndexPath path) override;
    QString titleForHeader(UITableView &, int section) override;
    double heightForHeader(UITableView &, int section) override;
    ViewPtr viewForHeader(UITableView &, int section) override;
    double heightForFooter(UITableView &, int section) override;
    ViewPtr viewForFooter(UITableView &, int section) override;
    QStringList indexTitles(UITableView &) override;
    bool shouldSelect(UITableView &, IndexPath) override { return false; }
    void didScroll(UIScrollView &) override;

private:
    friend class GridViewCell;
    void cellTapped(GridViewCellIndex index);
    void flagTapped(GridViewCellIndex index);
    void cellLongPressed();

    double columnGap(GridViewDelegate &source);
    double rowGap(GridViewDelegate &source);

    std::weak_ptr<GridViewDelegate> delegate_;
    std::shared_ptr<UITableView> table_;
    std::map<GridViewCellIndex, GridCellPtr> cells_;
    double lineSpace_ = 0;
    bool editable_ = false;
    bool isEditing_ = false;
};
