/*
 * Shows a grid as a table in which each table row carries one row of cells. Counts, sizes and
 * cells come from the delegate, which is held weakly; without it the table has no sections. cells_
 * keeps the cell of each place until reloadData, while the table rows are recycled and get their
 * cells in cellForRow. Reloading table_ alone therefore places the same cells anew, and
 * GridView::reloadData asks the delegate for new ones.
 */
#include "ui-kit/scrolling/GridView.h"

#include <algorithm>

void GridView::init() {
    UIView::init();
    table_ = add<UITableView>(bounds());
    table_->setDelegate(weak(this));
    table_->setShowsSeparators(false);
    table_->setBackground({});
}

void GridView::setFrame(const QRectF &frame) {
    UIView::setFrame(frame);
    // Compared before the table gets its new frame. The gaps depend on the width, so a change of
    // height alone needs no reload.
    const bool gapsChange = table_->bounds().width() != bounds().width();
    table_->setFrame(bounds());
    if (gapsChange && !cells_.empty())
        table_->reloadData();
}

void GridView::reloadData() {
    cells_.clear();
    table_->reloadData();
}

GridCellPtr GridView::gridCellAt(GridViewCellIndex index) const {
    const auto found = cells_.find(index);
    return found == cells_.end() ? nullptr : found->second;
}

void GridView::deleteCellAt(GridViewCellIndex index) {
    // No delegate counts as a refusal. The grid itself removes nothing: the cell disappears
    // because the delegate counts one less at the reload.
    const auto source = delegate_.lock();
    if (!source || !source->shouldCellDelete(index))
        return;
    if (const auto cell = gridCellAt(index))
        cell->startWobble(false);
    reloadData();
}

void GridView::scrollToRow(int row) {
    // Counts rows of cells, not cells: with 3 columns, cell 7 is in row 7 / 3 = 2.
    table_->scrollToRow({0, row}, ScrollPosition::Middle, false);
}

void GridView::setLineSpace(double space) {
    if (std::exchange(lineSpace_, space) != space && !cells_.empty())
        table_->reloadData();
}

void GridView::setActiveTheme(const QBrush &background) {
    setBackground(background);
}

void GridView::setEditable(bool editable) {
    editable_ = editable;
    // Ends the edit mode when editing is no longer allowed, but doesn't start it when it is
    // allowed again.
    isEditing_ &= editable;
}

void GridView::setIsEditing(bool editing) {
    isEditing_ = editing;
    // cellForRow starts the wobble and doesn't stop it, so leaving the edit mode relies on cells
    // asked for anew.
    reloadData();
}

// What the cells report

void GridView::cellTapped(GridViewCellIndex index) {
    if (const auto source = delegate_.lock())
        source->didCellSelected(*this, index);
}

void GridView::flagTapped(GridViewCellIndex index) {
    if (const auto source = delegate_.lock())
        source->didCellFlagSelected(*this, index);
}

void GridView::cellLongPressed() {
    if (!editable_)
        return;
    // Switched before the delegate is told, so that isEditing() gives it the new mode; the reload
    // comes last and takes in what the delegate changed.
    isEditing_ = !isEditing_;
    if (const auto source = delegate_.lock())
        source->cellLongPressedAtGridView(*this);
    reloadData();
}

// A row of the table for each row of cells

double GridView::columnGap(GridViewDelegate &source) {
    const int columns = std::max(0, source.numberOfColumns(*this));
    // One gap more than there are columns, for both edges: 3 cells of 90 in 320 leave (320 - 270)
    // / 4 = 12.5. Cells too wide for the table make it negative, which rowGap cuts to 0.
    return (table_->bounds().width() - columns * source.widthOfCell()) / (columns + 1);
}

double GridView::rowGap(GridViewDelegate &source) {
    return lineSpace_ > 0 ? lineSpace_ : std::max(0.0, columnGap(source));
}

int GridView::numberOfSections(UITableView &) {
    const auto source = delegate_.lock();
    return source ? source->numberOfSectionsInGridView() : 0;
}

int GridView::numberOfRows(UITableView &, int section) {
    const auto source = delegate_.lock();
    const int columns = source ? source->numberOfColumns(*this) : 0;
    // Rounds up: 7 cells in 3 columns make (7 + 2) / 3 = 3 rows. No columns means no rows, and no
    // division by zero.
    return columns > 0 ? (source->numberOfCells(*this, section) + columns - 1) / columns : 0;
}

double GridView::heightForRow(UITableView &table, IndexPath path) {
    const auto source = delegate_.lock();
    if (!source)
        return 0;
    // Each row has its gap above the cells; the last has another below. Cells 100 high with a gap
    // of 12.5 make rows of 112.5 and a last one of 125.
    const bool last = path.row == numberOfRows(table, path.section) - 1;
    return source->heightOfCellInSection(path.section) + (last ? 2 : 1) * rowGap(*source);
}

CellPtr GridView::cellForRow(UITableView &table, IndexPath path) {
    const auto row = table.dequeue<UITableViewCell>();
    row->setBackground({});
    row->setShowsSelection(false);
    // A recycled row still holds the cells of its former place. Other subviews are the row's own
    // and stay.
    for (const auto &view : row->subviews())
        if (dynamic_cast<GridViewCell *>(view.get()))
            view->removeFromSuperview();
    const auto source = delegate_.lock();
    if (!source)
        return row;

    const int columns = source->numberOfColumns(*this);
    // The last row may be short: of 7 cells in 3 columns, row 2 gets min(3, 7 - 6) = 1.
    const int filled = std::min(columns, source->numberOfCells(*this, path.section) - path.row * columns);
    const QSizeF size(source->widthOfCell(), source->heightOfCellInSection(path.section));
    const double gap = columnGap(*source);
    for (int column = 0; column < filled; ++column) {
        const GridViewCellIndex index{path.section, path.row, column};
        // Asks the delegate just for a place not shown since the reload, so a cell keeps its state
        // when it scrolls away and back.
        auto cell = gridCellAt(index);
        if (!cell)
            cells_[index] = cell = source->gridCellAt(index);
        // The delegate must not answer null; qFatal ends the program here.
        if (!cell)
            qFatal("GridViewCell == nil, Error.");
        // With a gap of 12.5 and a width of 90 the columns start at 12.5, 115 and 217.5; the last
        // ends at 307.5, a gap before the edge of 320.
        cell->setFrame({QPointF(gap + column * (gap + size.width()), rowGap(*source)), size});
        cell->index_ = index;
        cell->grid_ = weak(this);
        row->addSubview(cell);
        if (editable_ && isEditing_)
            cell->startWobble(true);
    }
    return row;
}

QString GridView::titleForHeader(UITableView &, int section) {
    const auto source = delegate_.lock();
    return source ? source->titleForHeaderInSection(section) : QString();
}

double GridView::heightForHeader(UITableView &, int section) {
    const auto source = delegate_.lock();
    return source ? source->heightForHeaderInSection(section) : 0;
}

ViewPtr GridView::viewForHeader(UITableView &table, int section) {
    const auto source = delegate_.lock();
    const auto own = source ? source->viewForHeaderInSection(*this, section) : nullptr;
    // The base class's header also serves when the delegate is gone.
    return own ? own : UITableViewDelegate::viewForHeader(table, section);
}

double GridView::heightForFooter(UITableView &, int section) {
    const auto source = delegate_.lock();
    return source ? source->heightForFooterInSection(*this, section) : 0;
}

ViewPtr GridView::viewForFooter(UITableView &, int section) {
    const auto source = delegate_.lock();
    return source ? source->viewForFooterInSection(*this, section) : nullptr;
}

QStringList GridView::indexTitles(UITableView &) {
    const auto source = delegate_.lock();
    return source ? source->sectionIndexTitlesForGridView() : QStringList();
}

void GridView::didScroll(UIScrollView &) {
    if (const auto source = delegate_.lock())
        source->scrollViewDidScroll(*this);
}
