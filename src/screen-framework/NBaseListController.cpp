/*
 * Fills the content view with one table, keeps it clear of the bars, colours it from the skin and
 * reports its scrolling to a synchronizer. The table is made in initTableView, after the base
 * class has built its views, so setNeedSetContentInset can run earlier and has to allow for a null
 * tableView_. Inset changes pass through tableInsets, where a subclass can add its own. The
 * selection, gesture and appearance methods expect the table to exist.
 */
#include "screen-framework/NBaseListController.h"

#include "foundation/device/DeviceFacts.h"
#include "themes/ThemeManage.h"
#include "ui-kit/scrolling/ContentLoadState.h"
#include "ui-kit/scrolling/RaPullState.h"

namespace {

constexpr double PadMargin = 8;

} // namespace

void NBaseListController::viewDidLoad() {
    NBaseFrameController::viewDidLoad();
    initTableView();
}

void NBaseListController::initTableView() {
    // On a pad the table stands in from both sides, except in a popover: a content view 768 wide
    // gives a table at x = 8 that is 752 wide.
    const double margin = deviceFacts().isPad && !sharedPopoverController() ? PadMargin : 0;
    tableView_ = contentView()->add<UITableView>(contentView()->bounds().adjusted(margin, 0, -margin, 0),
                                                 tableViewStyle_);
    tableView_->setAutoresizing(Flexible::Width | Flexible::Height);
    tableView_->setSeparatorInset({});
    tableView_->setDelegate(weak(this));
    // The layout done while the base class loaded found no table, so its insets are set now.
    setNeedSetContentInset();
    loadBaseListTheme();
}

void NBaseListController::setContentView(ViewPtr view) {
    NBaseFrameController::setContentView(std::move(view));
    if (tableView_)
        tableView_->setFrame(contentView()->bounds());
}

// The sides keep the table's own insets. With a top inset of 20 and a header of 64 the rows start
// at 84, or at 92 on a pad.
QMarginsF NBaseListController::tableInsets() const {
    const auto own = tableView_->contentInset();
    return {own.left(), barInsets().top() + (deviceFacts().isPad ? PadMargin : 0), own.right(),
            barInsets().bottom()};
}

void NBaseListController::setNeedSetContentInset() {
    NBaseFrameController::setNeedSetContentInset();
    if (!tableView_)
        return;
    const auto insets = tableInsets();
    RaPullState::of(*tableView_).setBaseContentInsets(insets);
    tableView_->setIndicatorInset({0, insets.top(), 0, insets.bottom()});
}

void NBaseListController::loadBaseListTheme() {
    if (themeInsensitive) {
        tableView_->setBackground(Qt::white);
        tableView_->setSeparatorColor(colors().selectedGround);
        return;
    }
    const auto theme = currentTheme();
    const auto &subBar = theme->subBarPanel();
    // Without a ground of its own the table lets the canvas's colour or picture show through.
    tableView_->setBackground({});
    tableView_->setSeparatorColor(theme->songListItemPanel().separatorColor());
    tableView_->setIndexColors(subBar.titleTextColor().normalColor, subBar.backgroundColor().normalColor,
                               subBar.backgroundColor().highlightColor);
}

void NBaseListController::reloadViewWhenThemeChanged() {
    NBaseFrameController::reloadViewWhenThemeChanged();
    loadBaseListTheme();
    loadThemeElementsForLoadStateView(*tableView_);
    // The rows are asked for again last, when the new colours are in place.
    tableView_->reloadData();
}

void NBaseListController::viewDidAppear(bool animated) {
    NBaseFrameController::viewDidAppear(animated);
    // The table gives this up again in viewDidDisappear, so that covered screens don't compete for
    // the same gesture.
    tableView_->setScrollsToTop(true);
}

void NBaseListController::viewDidDisappear(bool animated) {
    NBaseFrameController::viewDidDisappear(animated);
    tableView_->setScrollsToTop(false);
}

void NBaseListController::gestureBegan() {
    // A drag that moves the screen would otherwise scroll the rows as well. gestureEnd has to
    // follow, or the table stays still.
    tableView_->setScrollEnabled(false);
}

void NBaseListController::gestureEnd() {
    tableView_->setScrollEnabled(true);
}

void NBaseListController::titleLabelClicked() {
    // The top of the rows lies at minus the inset: with 64 the offset is -64, while 0 would leave
    // the first row under the header.
    tableView_->setContentOffset({0, -tableView_->contentInset().top()}, true);
}

void NBaseListController::setScrollViewSynchronizer(
    std::weak_ptr<TabBarScrollViewSynchronizer> synchronizer) {
    NBaseFrameController::setScrollViewSynchronizer(std::move(synchronizer));
    // The new synchronizer learns the present position at once instead of at the next scroll.
    if (tableView_)
        didScroll(*tableView_);
}

void NBaseListController::didScroll(UIScrollView &view) {
    if (const auto synchronizer = scrollViewSynchronizer())
        synchronizer->synchronizedScrollViewDidScroll(view);
}

void NBaseListController::scrollScrolledViewTo(QPointF offset) {
    tableView_->setContentOffset(offset);
}

CellPtr NBaseListController::selectRow(IndexPath path, bool scroll) {
    const auto visible = tableView_->visibleRows();
    // With no rows in sight nothing is selected.
    if (visible.empty())
        return nullptr;
    const auto row = tableView_->rectForRow(path);
    // The bounds move with the scroll offset, so the free area is in the same coordinates as the
    // row's rectangle.
    const auto free = tableView_->bounds().marginsRemoved(tableView_->contentInset());
    // The tests run in order, and a row past the last visible one goes to the middle. With a free
    // area from 100 to 500, a visible row at 80 to 130 goes to the top, one at 480 to 530 to the
    // bottom, and one at 200 to 250 stays put.
    const auto position = !scroll                        ? ScrollPosition::None
                          : path > visible.back()        ? ScrollPosition::Middle
                          : row.top() <= free.top()      ? ScrollPosition::Top
                          : row.bottom() > free.bottom() ? ScrollPosition::Bottom
                                                         : ScrollPosition::None;
    tableView_->selectRow(path, true, position);
    return tableView_->cellAt(path);
}
