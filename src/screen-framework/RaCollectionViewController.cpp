/*
 * Fills the content view with one collection view and keeps its background, insets and scrolling
 * in step with the screen's appearance, theme and gestures. The subclass supplies layout, cells
 * and items. Without a layout no collection is made, which is why the later hooks test the pointer
 * first.
 */
#include "screen-framework/RaCollectionViewController.h"

#include "themes/ThemeManage.h"
#include "ui-kit/scrolling/ContentLoadState.h"

std::shared_ptr<UICollectionViewLayout> RaCollectionViewController::layoutForCollectionView() {
    return std::make_shared<UICollectionViewFlowLayout>();
}

void RaCollectionViewController::viewDidLoad() {
    NBaseFrameController::viewDidLoad();
    const auto layout = layoutForCollectionView();
    if (!layout)
        return;
    collectionView_ = contentView()->add<UICollectionView>(contentView()->bounds(), layout);
    collectionView_->setAutoresizing(Flexible::Width | Flexible::Height);
    collectionView_->setDelegate(weak(this));
    // The member is already set here, so an override may use collectionView().
    registerClassForCollectionView(*collectionView_);
    loadBaseGridTheme();
    keepClear(*collectionView_, barInsets());
}

void RaCollectionViewController::applayGridScheme() {
    if (collectionView_)
        collectionView_->reloadData();
}

// Does not test the pointer: both callers here make sure that the collection exists.
void RaCollectionViewController::loadBaseGridTheme() {
    const auto color = themeInsensitive ? QColor(Qt::white) : currentTheme()->backgroundColor();
    // An invalid theme colour becomes an empty brush, so that what lies behind shows through.
    collectionView_->setBackground(color.isValid() ? QBrush(color) : QBrush());
}

void RaCollectionViewController::reloadViewWhenThemeChanged() {
    NBaseFrameController::reloadViewWhenThemeChanged();
    if (!collectionView_)
        return;
    loadBaseGridTheme();
    loadThemeElementsForLoadStateView(*collectionView_);
    // With the flag off the cells stay as they are, while the background and the load state view
    // still change.
    if (reloadCollectionViewWhenThemeChange)
        collectionView_->reloadData();
}

void RaCollectionViewController::setNeedSetContentInset() {
    NBaseFrameController::setNeedSetContentInset();
    if (collectionView_)
        keepClear(*collectionView_, barInsets());
}

void RaCollectionViewController::viewDidAppear(bool animated) {
    NBaseFrameController::viewDidAppear(animated);
    // Switched off again on disappearing, so that a covered screen does not compete with the one
    // on show.
    if (collectionView_)
        collectionView_->setScrollsToTop(true);
}

void RaCollectionViewController::viewDidDisappear(bool animated) {
    NBaseFrameController::viewDidDisappear(animated);
    if (collectionView_)
        collectionView_->setScrollsToTop(false);
}

void RaCollectionViewController::gestureBegan() {
    if (collectionView_)
        collectionView_->setScrollEnabled(false);
}

void RaCollectionViewController::gestureEnd() {
    if (collectionView_)
        collectionView_->setScrollEnabled(true);
}
