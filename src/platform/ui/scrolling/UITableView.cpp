/*
 * Shows the rows that a delegate describes, with cells chiefly for those in sight. Changes mostly
 * clear counted_ and ask for a layout; layoutSubviews() then lets count() ask for the numbers,
 * measure() fill geometry_ and showRows() fetch cells. cells_ holds the cells in use by path,
 * while pool_ takes those no longer needed, which the delegate can get back through dequeue(). The
 * delegate may call reloadData() in the middle of a layout, so counted_ is looked at again after
 * it has been asked for cells.
 */
#include "platform/ui/scrolling/UITableView.h"

#include "platform/ui/accessibility/ScreenReader.h"
#include "platform/ui/controls/TextEditing.h"
#include "platform/ui/scrolling/TableIndexBar.h"

#include <algorithm>

namespace {

constexpr double MoveSeconds = 0.3;

} // namespace

// What a table does without being told

double UITableViewDelegate::heightForRow(UITableView &table, IndexPath) {
    return table.rowHeight();
}

UITableView::~UITableView() = default;

void UITableView::init() {
    UIScrollView::init();
    setBackground(style_ == Grouped ? QColor(239, 239, 244) : QColor(Qt::white));
}

void UITableView::setDelegate(std::weak_ptr<UITableViewDelegate> delegate) {
    // The base gets its copy first, since the next line empties the parameter.
    UIScrollView::setDelegate(delegate);
    delegate_ = std::move(delegate);
    reloadData();
}

// Counting and measuring

void UITableView::count() {
    // Set before the delegate is asked: a reloadData() from one of the height questions in
    // measure() clears it again, and the layout sees that. While counting_ is set, reloadData()
    // does nothing, so rowCounts_ can't change under the loop.
    counted_ = true;
    counting_ = true;
    rowCounts_.clear();
    QStringList titles;
    if (const auto delegate = delegate_.lock()) {
        const int sections = std::max(0, delegate->numberOfSections(*this));
        for (int section = 0; section < sections; ++section)
            rowCounts_.push_back(std::max(0, delegate->numberOfRows(*this, section)));
        titles = delegate->indexTitles(*this);
    }
    counting_ = false;
    measure();
    showIndex(titles);
}

// Asks for the height of every row, not just of those in sight. Each entry in ends is the bottom
// of its row, counted from the top of the section's first row: heights of 44, 44 and 60 give 44,
// 88 and 148. Without a delegate the geometry stays empty.
void UITableView::measure() {
    measuredWidth_ = bounds().width();
    geometry_.clear();
    const auto delegate = delegate_.lock();
    for (int section = 0; delegate && section < std::ssize(rowCounts_); ++section) {
        std::vector<double> ends(static_cast<std::size_t>(rowCounts_[static_cast<std::size_t>(section)]));
        double end = 0;
        for (std::size_t row = 0; row < ends.size(); ++row)
            ends[row] = end += delegate->heightForRow(*this, {section, static_cast<int>(row)});
        geometry_.add(delegate->heightForHeader(*this, section), std::move(ends),
                      delegate->heightForFooter(*this, section));
    }
}

// geometry_ knows nothing of the header view. Add this to go from its coordinates to those of the
// content, and subtract it to go back.
double UITableView::rowsTop() const {
    return header_ ? header_->frame().height() : 0;
}

void UITableView::reloadData() {
    if (counting_)
        return;
    counted_ = false;
    selected_.reset();
    // The cells stay subviews while they wait in the pool, so fetch() need not insert those that
    // come back.
    const auto cells = std::exchange(cells_, {});
    for (auto cell = cells.rbegin(); cell != cells.rend(); ++cell) // each row gets its own again
        pool_.put(cell->second->reuseId(), cell->second);
    for (const auto &[place, view] : std::exchange(edges_, {}))
        view->removeFromSuperview();
    setNeedsLayout();
}

// Recounts at once and shifts the offset so that the rows in sight seem to stay where they are.
// isSame compares a row number from before with one from after, both counted through all sections.
// covered is the height at the top under which rows don't count as seen.
void UITableView::followRows(const std::function<bool(int former, int now)> &isSame, double covered) {
    const double top = bounds().top() - rowsTop();
    std::vector<std::pair<int, TableGeometry::Span>> seen; // and where they were
    for (const auto &path : geometry_.rowsBetween(top + covered + 1, top + bounds().height()))
        seen.emplace_back(rowOf(path), geometry_.row(path));

    // The path just past the last section gives the number of all rows.
    const auto rowCount = [this] { return rowOf({static_cast<int>(rowCounts_.size()), 0}); };
    const int formerCount = rowCount();
    count();
    std::map<int, std::optional<int>> found; // one that is gone takes long to look for
    // Looks outwards from the former place: for row 5 it tries 5, then 6 and 4, then 7 and 3. A
    // row that isn't found is remembered too, so the full search for it runs once.
    const auto now = [&, count = rowCount()](int row) -> std::optional<int> {
        const auto [known, isNew] = found.try_emplace(row);
        for (int way = 0; isNew && row < formerCount && way <= std::max(row, count); ++way)
            for (const int there : {row + way, row - way}) // most hardly move
                if (there >= 0 && there < count && isSame(row, there))
                    return known->second = there;
        return known->second;
    };
    const bool isRead = ScreenReader::followRows(*this, now);
    // A table that showed its first row stays put, so that rows added above come into sight,
    // unless the screen reader is reading there.
    if (seen.empty() || (seen.front().first == 0 && !isRead))
        return;
    std::optional<double> way; // the least: a single row may have gone far
    double gone = 0;           // what follows may have come up for it
    // Two rows of 44 added above move all that was seen by 88, and so the offset by 88. If instead
    // the first row seen, 44 high, is gone, the next has moved by -44; with gone added that makes
    // 0, which is less, and the offset stays.
    for (const auto &[row, former] : seen)
        if (const auto there = now(row)) {
            const double moved = geometry_.row(pathOfRow(*there)).top - former.top;
            for (const double one : {moved, moved + gone})
                if (!way || std::abs(one) < std::abs(*way))
                    way = one;
        } else {
            gone += former.height;
        }
    if (way.value_or(0) == 0)
        return;
    followContent({0, *way});
    // The layout sets the new content size, without which nearestRest() would still judge by the
    // old ends.
    layoutIfNeeded();
    if (nearestRest(contentOffset()) != contentOffset())
        release(); // beyond the new end
}

void UITableView::reloadRows(const std::vector<IndexPath> &paths, RowAnimation animation) {
    for (const auto &path : paths)
        if (const auto cell = cells_.extract(path))
            pool_.put(cell.mapped()->reuseId(), cell.mapped());
    update(paths, animation);
}

void UITableView::insertRows(const std::vector<IndexPath> &paths, RowAnimation animation) {
    // The paths tell where the new rows are afterwards, and moved() needs them in ascending order.
    // With rows 1 and 2 inserted, former row 1 passes both and becomes 3; taken as 2, 1 it would
    // stop at 2, the place of a new row.
    auto sorted = paths;
    std::sort(sorted.begin(), sorted.end());
    const auto moved = [&](IndexPath path) {
        for (const auto &inserted : sorted)
            path.row += inserted.section == path.section && inserted.row <= path.row;
        return path;
    };
    for (const auto &[path, cell] : std::exchange(cells_, {}))
        cells_.emplace(moved(path), cell);
    if (selected_)
        selected_ = moved(*selected_);
    update(sorted, animation);
}

void UITableView::update(const std::vector<IndexPath> &paths, RowAnimation animation) {
    counted_ = false;
    setNeedsLayout();
    if (animation == None || !window())
        return;
    // With the pool emptied first, the layout below can't hand a cell just taken from a reloaded
    // row to dequeue().
    dropUnused();
    animate(MoveSeconds, [this] { layoutIfNeeded(); });
    for (const auto &path : paths)
        if (const auto cell = cells_.find(path); cell != cells_.end())
            cell->second->addAnimation(
                "row", animation == Fade
                           ? LayerAnimation{LayerAnimation::Alpha, {0, 1}, MoveSeconds}
                           : LayerAnimation{LayerAnimation::MoveX, {-bounds().width(), 0}, MoveSeconds});
}

// Layout

void UITableView::layoutSubviews() {
    UIScrollView::layoutSubviews();
    if (!counted_)
        count();
    else if (measuredWidth_ != bounds().width())
        measure();

    const double width = bounds().width();
    if (header_)
        header_->setFrame({0, 0, width, header_->frame().height()});
    // With a header of 50, rows that end at 400 and a footer of 30, the footer begins at 450 and
    // the content is 480 high.
    double bottom = rowsTop() + geometry_.bottom();
    if (footer_) {
        footer_->setFrame({0, bottom, width, footer_->frame().height()});
        bottom += footer_->frame().height();
    }
    setContentSize({width, bottom});
    showRows();
    if (counted_)
        showEdges();
    dropUnused();
    // A row had the table reloaded during this pass. The next one starts afresh with count().
    if (!counted_)
        layOutLater();
    if (index_) {
        const auto inset = contentInset();
        // Bounds move with the offset, so a frame taken from them keeps the bar in place on the
        // screen while the rows pass.
        index_->setFrame({bounds().right() - TableIndexBar::Width, bounds().top() + inset.top(),
                          TableIndexBar::Width, bounds().height() - inset.top() - inset.bottom()});
    }
}

void UITableView::showRows() {
    // During an animated scroll both the old and the new offset need their rows.
    const auto area = bounds() | shownBounds();
    const auto wanted = geometry_.rowsBetween(area.top() - rowsTop(), area.bottom() - rowsTop());
    // Cells that have left go to the pool before any are fetched, so the rows coming in can use
    // them. The binary search relies on rowsBetween() giving its paths in ascending order.
    for (auto cell = cells_.begin(); cell != cells_.end();) {
        // One that the user is writing in keeps its text and the keyboard until it is back.
        if (std::binary_search(wanted.begin(), wanted.end(), cell->first) ||
            TextEditing::isIn(*cell->second)) {
            ++cell;
            continue;
        }
        pool_.put(cell->second->reuseId(), cell->second);
        cell = cells_.erase(cell);
    }
    for (const auto &path : wanted) {
        if (!counted_)
            break; // a row had the table reloaded: the other paths may be gone
        const auto [top, height] = geometry_.row(path);
        const QRectF frame(0, rowsTop() + top, bounds().width(), height);
        if (const auto cell = cells_.find(path); cell == cells_.end())
            fetch(path, frame);
        else if (cell->second->frame() != frame)
            cell->second->setFrame(frame);
    }
}

void UITableView::fetch(IndexPath path, const QRectF &frame) {
    const auto delegate = delegate_.lock();
    if (!delegate)
        return;
    auto cell = delegate->cellForRow(*this, path);
    if (!cell)
        cell = make<UITableViewCell>({}, UITableViewCell::Default, QString());
    // The path may no longer hold after a reload, so the cell isn't shown but kept for the next
    // layout.
    if (!counted_)
        return pool_.put(cell->reuseId(), cell);
    cell->table_ = weak(this);
    cell->setFrame(frame);
    cell->setNeedsLayout();
    if (style_ == Grouped && cell->background().style() == Qt::NoBrush)
        cell->setBackground(QColor(Qt::white));
    cell->setSeparator(showsSeparators_ ? separatorColor_ : QColor(Qt::transparent), separatorInset_);
    if (cell->editing() != editing_)
        cell->setEditing(editing_);
    // Set either way, as a reused cell may still bear the selection of its former row.
    cell->setSelected(selected_ == path);
    // Entered before willDisplay(), so that pathOf() already finds the cell if the delegate asks
    // about it.
    cells_[path] = cell;
    if (cell->superview() != this)
        insertSubview(cell, 0);
    delegate->willDisplay(*this, *cell, path);
}

// Null when nothing with this id waits; the delegate then has to make a cell itself.
CellPtr UITableView::dequeue(const QString &id) {
    const auto cell = pool_.take(id);
    if (cell)
        cell->prepareForReuse();
    return cell;
}

void UITableView::dropUnused() {
    // A delegate may hand out a cell it has kept without calling dequeue(), so one in the pool can
    // be in use again. The pool is told which are.
    pool_.clear([this](const UITableViewCell &cell) { return pathOf(cell).has_value(); });
}

// Rows on the screen

std::optional<IndexPath> UITableView::pathOf(const UITableViewCell &cell) const {
    for (const auto &[path, one] : cells_)
        if (one.get() == &cell)
            return path;
    return std::nullopt;
}

CellPtr UITableView::cellAt(IndexPath path) {
    layoutIfNeeded();
    const auto cell = cells_.find(path);
    // Having a cell isn't enough: one being written in stays in cells_ even when scrolled out of
    // sight.
    const bool seen = cell != cells_.end() && cell->second->frame().intersects(bounds() | shownBounds());
    return seen ? cell->second : nullptr;
}

QRectF UITableView::rectForRow(IndexPath path) {
    layoutIfNeeded();
    if (!geometry_.contains(path))
        return {};
    const auto [top, height] = geometry_.row(path);
    return {0, rowsTop() + top, bounds().width(), height};
}

std::vector<IndexPath> UITableView::visibleRows() {
    layoutIfNeeded();
    // Unlike cellAt(), this leaves out shownBounds(), so rows that are only there don't count.
    return geometry_.rowsBetween(bounds().top() - rowsTop(), bounds().bottom() - rowsTop());
}

void UITableView::scrollToRow(IndexPath path, ScrollPosition position, bool animated) {
    const auto row = rectForRow(path);
    if (row.isNull())
        return;
    // A header that sticks covers the top.
    const auto &section = geometry_.sections()[static_cast<std::size_t>(path.section)];
    // For a row at 500 under a header of 28, the part to show begins at 472, and the row comes to
    // lie just below the header.
    const double header = style_ == Plain ? section.headerHeight : 0;
    scrollTo(row.top() - header, row.bottom(), position, animated);
}

// Selection

bool UITableView::maySelect(const UITableViewCell &cell) {
    const auto path = pathOf(cell);
    const auto delegate = delegate_.lock();
    return path && delegate && delegate->shouldSelect(*this, *path);
}

void UITableView::tapped(const UITableViewCell &cell) {
    const auto path = pathOf(cell);
    const auto delegate = delegate_.lock();
    if (!path || !delegate)
        return;
    // Selected before the delegate hears of it, so didSelect() may deselect the row again.
    selectRow(*path, false);
    delegate->didSelect(*this, *path);
}

void UITableView::selectRow(IndexPath path, bool animated, ScrollPosition position) {
    if (selected_ && *selected_ != path)
        deselectRow(*selected_, false);
    // Kept even if the row has no cell now; fetch() marks the cell when it comes into sight. At
    // most one row is selected, and the delegate isn't told from here.
    selected_ = path;
    if (const auto cell = cells_.find(path); cell != cells_.end() && !cell->second->selected())
        cell->second->setSelected(true);
    if (position != ScrollPosition::None)
        scrollToRow(path, position, animated);
}

void UITableView::deselectRow(IndexPath path, bool animated) {
    if (selected_ != path)
        return;
    selected_.reset();
    const auto found = cells_.find(path);
    if (found == cells_.end())
        return;
    const auto cell = found->second;
    if (animated)
        animate(MoveSeconds, [&] { cell->setSelected(false); });
    else
        cell->setSelected(false);
}

// Looks

void UITableView::setRowHeight(double height) {
    if (std::exchange(rowHeight_, height) == height)
        return;
    // No real width equals this, so the next layout measures again but keeps counts, cells and
    // selection.
    measuredWidth_ = -1;
    setNeedsLayout();
}

void UITableView::replace(ViewPtr &slot, ViewPtr view) {
    if (slot != view) {
        if (slot)
            slot->removeFromSuperview();
        slot = std::move(view);
        if (slot)
            insertSubview(slot, 0);
    }
    // Also for the same view set again, which lets a changed height of it take effect.
    setNeedsLayout();
}

void UITableView::setHeaderView(ViewPtr view) {
    replace(header_, std::move(view));
}

void UITableView::setFooterView(ViewPtr view) {
    replace(footer_, std::move(view));
}

void UITableView::setEditing(bool editing) {
    editing_ = editing;
    // Rows that come into sight later get this from fetch(), as they do the separators.
    for (const auto &[path, cell] : cells_)
        cell->setEditing(editing);
}

void UITableView::setShowsSeparators(bool shows) {
    showsSeparators_ = shows;
    separatorsChanged();
}

void UITableView::setSeparatorColor(const QColor &color) {
    separatorColor_ = color;
    separatorsChanged();
}

void UITableView::setSeparatorInset(const QMarginsF &inset) {
    separatorInset_ = inset;
    separatorsChanged();
}

void UITableView::separatorsChanged() {
    for (const auto &[path, cell] : cells_)
        cell->setSeparator(showsSeparators_ ? separatorColor_ : QColor(Qt::transparent), separatorInset_);
}
