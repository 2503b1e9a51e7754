/*
 * Runs a bottom sheet with a search box above a list in which one row is marked. selected_ is the
 * single source for the marks: cells read it when they are made ready, and a new choice rewrites
 * those in sight before rowSelected is sent. A search closes the panel and sends its text through
 * doSearch. While the box is being edited, Escape or a touch ends only the editing; otherwise both
 * go to BottomPanel. On a pad, the panel also moves up for the keyboard.
 */
#include "lyrics/screens/SearchPanel.h"

#include "foundation/device/DeviceDescription.h"
#include "platform/core/Bundle.h"
#include "platform/ui/scrolling/UITableViewCell.h"
#include "platform/ui/window/KeyboardNotices.h"

namespace {

constexpr double Height = 311;
constexpr double ListTop = 48;
constexpr double RowHeight = 44;

class ChoiceCell : public UITableViewCell {
public:
    using UITableViewCell::UITableViewCell;

    void init() override {
        UITableViewCell::init();
        setBackground(Qt::NoBrush);
        textLabel().setFont(systemFont(16));
        const auto pressed = make<UIView>({});
        pressed->setBackground(QColor::fromRgbF(0.3F, 0.3F, 0.3F, 0.9F));
        setSelectedBackgroundView(pressed);
        const auto mark = UIImage::named("trc_mark.png");
        trcMark_ = make<UIImageView>({0, 0, mark.size().width() / 2, RowHeight}, mark);
    }

    // Cells are reused, so each property is set in both cases; a row without the mark must clear
    // the one left by an earlier row.
    void show(const SearchPanel::Row &row) {
        textLabel().setText(row.text);
        textLabel().setTextColor(row.bright ? QColor(Qt::white) : QColor(170, 170, 170));
        setAccessoryView(row.trc ? trcMark_ : nullptr);
    }

private:
    ViewPtr trcMark_;
};

} // namespace

SearchPanel::SearchPanel(QList<Row> rows, int selected, QString defaultText)
    : BottomPanel(UIImage::named("search_panel.png"), Height),
      rows_(std::move(rows)),
      selected_(selected),
      defaultText_(std::move(defaultText)) {}

void SearchPanel::init() {
    BottomPanel::init();
    searchBar_ = sheet().add<UISearchBar>({});
    searchBar_->setPlaceholder(Bundle::text("Search Note"));
    searchBar_->setTintColor(Qt::white);
    searchBar_->setDelegate(weak(this));
    tableView_ = sheet().add<UITableView>({0, ListTop, bounds().width(), Height - ListTop});
    tableView_->setRowHeight(RowHeight);
    tableView_->setBackground(Qt::NoBrush);
    tableView_->setShowsSeparators(false);
    tableView_->setDelegate(weak(this));
    // A selection outside the list is allowed and marks nothing, so there is no row to scroll to.
    if (selected_ >= 0 && selected_ < rows_.size())
        tableView_->scrollToRow({0, selected_}, ScrollPosition::None, false);
    closeWithTheSong();
    if (!DeviceDescription::sharedDeviceDescription().isPad())
        return;
    const auto covers = [this](QSizeF size) { makeRoomForKeyboard(std::min(size.width(), size.height())); };
    keyboard_.push_back(Notices::KeyboardWillShow.observe(covers));
    keyboard_.push_back(Notices::KeyboardWillChangeFrame.observe(covers));
    keyboard_.push_back(Notices::KeyboardWillHide.observe([this] { makeRoomForKeyboard(0); }));
}

// It may cover the empty part of the list, but never push the search box off the screen.
void SearchPanel::makeRoomForKeyboard(double height) {
    // Two rows leave 311 - 48 - 88 = 175 free, so a keyboard of 300 raises the panel by 125, or
    // less if the search box would pass the top. A height of 0 brings the panel back to 0.
    const double empty = std::max(0.0, Height - ListTop - RowHeight * static_cast<double>(rows_.size()));
    // Measured within the panel itself, so the limit doesn't shrink when the panel has already
    // moved up and another notice arrives.
    const double most = std::max(0.0, searchBar_->convertPoint({}, this).y());
    animate(0.25, [&] { setFrame({{frame().x(), -std::clamp(height - empty, 0.0, most)}, frame().size()}); });
}

void SearchPanel::layOutSheet(QSizeF size) {
    searchBar_->setFrame({0, 4, size.width(), 40});
    tableView_->setFrame({0, ListTop, size.width(), size.height() - ListTop});
}

UIImage SearchPanel::markOfRow(int row) const {
    return UIImage::named(row == selected_ ? "search_select.png" : "search_no_select.png");
}

CellPtr SearchPanel::cellForRow(UITableView &table, IndexPath path) {
    const auto cell = table.dequeue<ChoiceCell>();
    cell->show(rows_[path.row]);
    cell->imageView().setImage(markOfRow(path.row));
    return cell;
}

void SearchPanel::didSelect(UITableView &table, IndexPath path) {
    table.deselectRow(path, true);
    // isClosing() is asked first, so a closing panel keeps its selection. The exchange stores the
    // new row and yields the old one; choosing the marked row again sends nothing.
    if (isClosing() || std::exchange(selected_, path.row) == path.row)
        return;
    // Only cells in sight need a new image, as cellForRow() gives the others theirs when they
    // appear.
    for (const auto visible : table.visibleRows())
        table.cellAt(visible)->imageView().setImage(markOfRow(visible.row));
    rowSelected(*this, path.row);
}

void SearchPanel::textDidBeginEditing(UISearchBar &bar) {
    // Replaces whatever the box held each time editing begins, including text left from an editing
    // that was cancelled.
    bar.setText(defaultText_);
    bar.setShowsCancelButton(true, true);
}

void SearchPanel::searchButtonClicked(UISearchBar &bar) {
    close();
    doSearch(bar.text());
}

// Leaves both the text and the panel as they are; cancelling, Escape, a touch and closing all come
// through here.
void SearchPanel::endEditing() {
    searchBar_->resignFirstResponder();
    searchBar_->setShowsCancelButton(false, true);
}

// The first Escape during editing is used up here, so it takes another one to reach BottomPanel.
bool SearchPanel::escapePressed() {
    if (!searchBar_->isFirstResponder())
        return BottomPanel::escapePressed();
    endEditing();
    return true;
}

void SearchPanel::touchesEnded(const UITouch &touch) {
    if (searchBar_->isFirstResponder())
        endEditing();
    else
        BottomPanel::touchesEnded(touch);
}
