// How a screen reader goes through a table, far beyond the rows that are on the screen.
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/scrolling/TableIndexBar.h"
#include "platform/ui/scrolling/UITableView.h"

#include <algorithm>
#include <numeric>

AccessibleElement UITableView::accessibleElement() {
    return {.role = QAccessible::List};
}

std::vector<AccessibleRows::Part> UITableView::accessibleParts() {
    // cells_ and edges_ are only right after a layout, and everything below is read from them.
    layoutIfNeeded();
    std::vector<Part> parts;
    const auto add = [&](const ViewPtr &view) {
        if (view)
            parts.push_back({view});
    };
    const auto addEdge = [&](int section, Edge edge) {
        // Header and footer of a section get neighbouring numbers, 6 and 7 for section 3, so that
        // each edge has one of its own.
        if (const auto found = edges_.find({section, edge}); found != edges_.end())
            parts.push_back({.view = found->second, .edge = 2 * section + static_cast<int>(edge)});
    };
    // What screens have put there besides, such as a tip for an empty list.
    const auto isOwn = [&](const ViewPtr &view) {
        return view == header_ || view == footer_ || view == index_ ||
               std::dynamic_pointer_cast<UITableViewCell>(view) ||
               std::ranges::any_of(edges_, [&](const auto &edge) { return edge.second == view; });
    };
    for (const auto &view : subviews())
        if (!isOwn(view))
            add(view);
    add(index_);
    add(header_);
    // The map is sorted by path, so one iterator keeps pace with the count of all rows. A path in
    // cells_ that no longer exists would hold it up, and the shown rows after it would be taken
    // for hidden ones.
    auto cell = cells_.begin();
    int row = 0;
    for (int section = 0; section < std::ssize(rowCounts_); ++section) {
        addEdge(section, Edge::Header);
        for (IndexPath path{section, 0}; path.row < rowCounts_[static_cast<std::size_t>(section)];
             ++path.row) {
            const bool isShown = cell != cells_.end() && cell->first == path;
            // A row off the screen has no view but still its number; readRow() fetches a cell for
            // it when it is needed.
            parts.push_back({isShown ? (cell++)->second : nullptr, row++});
        }
        addEdge(section, Edge::Footer);
    }
    add(footer_);
    return parts;
}

int UITableView::rowOf(IndexPath path) const {
    // With 3 and 5 rows, row 2 of section 1 is number 3 + 2 = 5. The section must exist.
    return std::accumulate(rowCounts_.begin(), rowCounts_.begin() + path.section, path.row);
}

IndexPath UITableView::pathOfRow(int row) const {
    IndexPath path{0, row};
    // Takes off whole sections: with 3 and 5 rows, number 5 becomes row 2 of section 1. Empty
    // sections are passed over. A number too large ends up beyond the last section's rows, which
    // readRow() turns away.
    while (path.section + 1 < std::ssize(rowCounts_) &&
           path.row >= rowCounts_[static_cast<std::size_t>(path.section)])
        path.row -= rowCounts_[static_cast<std::size_t>(path.section++)];
    return path;
}

void UITableView::readRow(int row, const std::function<void(UIView &)> &read) {
    layoutIfNeeded();
    const auto path = pathOfRow(row);
    const auto delegate = delegate_.lock();
    if (!delegate || !counted_ || !geometry_.contains(path))
        return;
    if (const auto shown = cells_.find(path); shown != cells_.end())
        return read(*shown->second);
    const auto cell = delegate->cellForRow(*this, path);
    if (!cell)
        return;
    cell->table_ = weak(this);
    // Needed before the read, as the cell asks its table whether it may be pressed and how wide
    // the index is.
    cell->setFrame({0, 0, bounds().width(), geometry_.row(path).height});
    cell->setEditing(editing_);
    cell->setSelected(selected_ == path); // and not the row that it served before
    // Listed like a shown cell only while it is read. It has to be out of the map before the pool
    // gets it, or one cell would be both in use and free; read must not keep the reference either.
    cells_[path] = cell;
    read(*cell);
    cells_.erase(path);
    pool_.put(cell->reuseId(), cell);
    dropUnused();
}

void UITableView::bringRowIntoView(int row) {
    scrollToRow(pathOfRow(row), ScrollPosition::Middle, false);
}
