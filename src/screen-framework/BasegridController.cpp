/*
 * Fills a screen with one grid view and keeps it in step with the screen's life: loading,
 * appearing, new bar insets, new themes and gestures. The grid is made in viewDidLoad(), so the
 * callbacks that may come earlier check for it first. This class is the grid's delegate, and a
 * subclass overrides the delegate's methods to supply the contents.
 */
#include "screen-framework/BasegridController.h"

#include "ui-kit/scrolling/ContentLoadState.h"

void BasegridController::viewDidLoad() {
    NBaseFrameController::viewDidLoad();
    gridView_ = contentView()->add<GridView>(contentView()->bounds());
    gridView_->setAutoresizing(Flexible::Width | Flexible::Height);
    gridView_->setDelegate(weak(this));
    keepClear(gridView_->tableView(), barInsets());
    loadBaseGridTheme();
}

void BasegridController::viewWillAppear(bool animated) {
    // Asking for the view makes sure that it is loaded, since the lines below use gridView_
    // without a check.
    view();
    NBaseFrameController::viewWillAppear(animated);
    // Reloads the grid at the first appearance only; the flag is never reset.
    if (!std::exchange(gridSchemeApplied_, true))
        applayGridScheme();
    loadThemeElementsForLoadStateView(*gridView_);
}

void BasegridController::viewDidAppear(bool animated) {
    NBaseFrameController::viewDidAppear(animated);
    if (gridView_)
        gridView_->tableView().setScrollsToTop(true);
}

void BasegridController::viewDidDisappear(bool animated) {
    // Taken back when the screen goes, so that a hidden grid doesn't compete with the visible one
    // for the scroll-to-top gesture.
    NBaseFrameController::viewDidDisappear(animated);
    if (gridView_)
        gridView_->tableView().setScrollsToTop(false);
}

void BasegridController::setNeedSetCanvasFrame() {
    NBaseFrameController::setNeedSetCanvasFrame();
    if (gridView_)
        gridView_->reloadData();
}

void BasegridController::setNeedSetContentInset() {
    NBaseFrameController::setNeedSetContentInset();
    if (gridView_)
        keepClear(gridView_->tableView(), barInsets());
}

void BasegridController::reloadViewWhenThemeChanged() {
    NBaseFrameController::reloadViewWhenThemeChanged();
    loadBaseGridTheme();
    loadThemeElementsForLoadStateView(*gridView_);
    loadThemeElementsForLoadStateView(gridView_->tableView());
    gridView_->tableView().reloadData();
}

void BasegridController::gestureBegan() {
    // The table must not scroll while the gesture moves the screen; gestureEnd() has to follow, or
    // it stays locked.
    gridView_->tableView().setScrollEnabled(false);
}

void BasegridController::gestureEnd() {
    gridView_->tableView().setScrollEnabled(true);
}

void BasegridController::titleLabelClicked() {
    auto &table = gridView_->tableView();
    // The top of the content lies at minus the inset, not at 0: with an inset of 64 the offset is
    // -64, which leaves the first row clear of the bar.
    table.setContentOffset({0, -table.contentInset().top()}, true);
}

GridCellPtr BasegridController::gridCellAt(GridViewCellIndex) {
    const auto cell = make<GridViewCell>({});
    cell->setBackground(Qt::red);
    cell->titleLabel().setText(QStringLiteral("test"));
    return cell;
}
