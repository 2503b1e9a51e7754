/*
 * Builds a popup of rows with check boxes and reports the ticked ones. The ticks live in ticked_
 * as row numbers, not in the cells: a tap changes the set, and showFlags then brings the rows and
 * the box for all into line with it. init builds the table and the bar at the least size, and
 * layoutCustom later fits the popup to its data. The confirm button hands over the items but
 * closes nothing.
 */
#include "downloads/screens/RaDownloadPopup.h"

#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIButton.h"
#include "themes/SkinColors.h"

namespace {

constexpr double TickRowHeight = 44;
constexpr double MostTickRows = 9; // more of them scroll
constexpr double TickFontSize = 14;
// Room for one row and the bar below it.
constexpr QSizeF LeastTickPopup(200, 2 * TickRowHeight);

// The button changes its image with its selected state, so callers only have to call setSelected.
std::shared_ptr<UIButton> addCheckBox(UIView &row) {
    const auto box = row.add<UIButton>({0, 0, TickRowHeight, TickRowHeight});
    box->setImage(UIImage::named("pop-check-false"));
    box->setImage(UIImage::named("pop-check-true"), ControlState::Selected);
    return box;
}

class TickCell : public UITableViewCell {
public:
    void init() override {
        UITableViewCell::init();
        setBackground({});
        box = addCheckBox(*this);
        title = add<UILabel>({}, systemFont(TickFontSize), Qt::black);
    }
    void layoutSubviews() override {
        UITableViewCell::layoutSubviews();
        title->setFrame(bounds().adjusted(TickRowHeight, 0, -10, 0));
    }

    std::shared_ptr<UIButton> box;
    std::shared_ptr<UILabel> title;
};

} // namespace

void RaDownloadPopup::init() {
    RaPopup::init();
    const auto view = content()->view();
    // The size is set before the children are added, because their frames and the way they stretch
    // start from it: the table gets the upper 44 of the 88 points, the bar the lower 44.
    view->setFrame({{}, LeastTickPopup});
    view->setBackground(palette_.ground);
    tableView_ = view->add<UITableView>(view->bounds().adjusted(0, 0, 0, -TickRowHeight));
    tableView_->setAutoresizing(Flexible::Width | Flexible::Height);
    tableView_->setBackground({});
    tableView_->setRowHeight(TickRowHeight);
    tableView_->setSeparatorColor(palette_.separator);
    tableView_->setSeparatorInset({});
    tableView_->setDelegate(weak(this));
    addFootView();
}

void RaDownloadPopup::addFootView() {
    const double width = LeastTickPopup.width();
    // It is placed by the table's lower edge, so the table must exist already. The flexible top
    // margin keeps the bar at the bottom when the popup grows, and the table takes up the extra
    // height.
    const auto bar = content()->view()->add<UIView>({0, tableView_->frame().bottom(), width, TickRowHeight});
    bar->setAutoresizing(Flexible::Width | Flexible::TopMargin);
    allBox_ = addCheckBox(*bar);
    allBox_->addTarget(weak(this), [this](UIControl &) { didTapAllSelect(); });
    bar->add<UILabel>({TickRowHeight, 0, 50, TickRowHeight}, systemFont(15), palette_.text, Alignment::Left,
                      Bundle::text("全选"));
    const auto confirm = bar->add<UIButton>({width - 96, 0, 96, TickRowHeight});
    confirm->setAutoresizing(Flexible::LeftMargin);
    confirm->titleLabel().setFont(systemFont(15));
    confirm->setTitle(Bundle::text("确认下载"));
    confirm->setTitleColor((palette_.isDark ? SkinColors::current() : SkinColors::light()).accent);
    confirm->addTarget(weak(this), [this](UIControl &) { didTapDownloadAll(); });
}

void RaDownloadPopup::layoutCustom() {
    double width = LeastTickPopup.width();
    // Box and right margin take 54 points of a row, which leaves 10 to spare. A title 150.2 wide
    // asks for 151 + 64 = 215, and the widest one decides, up to 480 in all.
    for (const auto &item : data())
        width = std::max(width, std::ceil(textSize(item.title, systemFont(TickFontSize)).width()) +
                                    TickRowHeight + 20);
    const double rows = std::min(static_cast<double>(data().size()), MostTickRows);
    // The extra row is the bar: 5 songs make 6 × 44 = 264 points, 20 songs stop at 10 × 44 = 440.
    setContentSize({std::min(width, 480.0), (rows + 1) * TickRowHeight});
    showFlags();
}

CellPtr RaDownloadPopup::cellForRow(UITableView &table, IndexPath path) {
    const auto cell = table.dequeue<TickCell>();
    cell->title->setText(data().at(static_cast<std::size_t>(path.row)).title);
    cell->title->setTextColor(palette_.text);
    cell->box->setSelected(ticked_.contains(path.row));
    // A reused cell still has the target of its former row, and without this one tap would toggle
    // that row as well.
    cell->box->removeTargets();
    cell->box->addTarget(weak(this), [this, row = path.row](UIControl &) { didTapCheckbox(row); });
    return cell;
}

void RaDownloadPopup::didTapCheckbox(int row) {
    // erase returns 0 when the row wasn't ticked, and only then is it added, so each tap turns the
    // tick over.
    if (ticked_.erase(row) == 0)
        ticked_.insert(row);
    showFlags();
}

void RaDownloadPopup::didTapAllSelect() {
    // With only some rows ticked, the tap ticks the rest; it clears them only when none is left to
    // tick.
    if (areAllTicked())
        ticked_.clear();
    else
        for (int row = 0; row < std::ssize(data()); ++row)
            ticked_.insert(row);
    showFlags();
}

void RaDownloadPopup::showFlags() {
    // Ticks beyond the last row go first, because areAllTicked compares only the counts. With 3
    // songs, rows 3 and up are dropped; otherwise ticks 0, 1 and 7 would pass for all.
    ticked_.erase(ticked_.lower_bound(static_cast<int>(data().size())), ticked_.end());
    allBox_->setSelected(areAllTicked());
    tableView_->reloadData();
}

void RaDownloadPopup::didTapDownloadAll() {
    std::vector<RaPopupDescription> items;
    // The set is sorted, which gives the items in row order. With nothing ticked, the receiver
    // gets an empty list.
    for (const int row : ticked_)
        if (row < std::ssize(data()))
            items.push_back(data()[static_cast<std::size_t>(row)]);
    shouldDownloadItems(*this, items);
}
