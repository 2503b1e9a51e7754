/*
 * Gives the online grids their common measures and their overlays for loading and for a missing
 * network. Column count and tile width are worked out from the present width of the collection
 * view, so they follow a change of size. Subclasses supply requestRemoteData and may change
 * usualTileWidth, on which the number of columns rests.
 */
#include "online-screens/home/OnlineTilesController.h"

#include "foundation/device/DeviceFacts.h"
#include "online/OnlineNotices.h"
#include "ui-kit/helpers/TipViews.h"
#include "ui-kit/scrolling/ContentLoadState.h"

namespace {

double gapOfTiles() {
    return deviceFacts().isPad ? 12 : 8;
}

} // namespace

void OnlineTilesController::viewDidLoad() {
    RaCollectionViewController::viewDidLoad();
    if (nonInbuilt)
        setFooterViewAsDefault();
    setContentLoadDelegate(*contentView(), weak(this));
    showLoadState(LoadState::Loaded);
}

void OnlineTilesController::didChoseContinueIgnoreWIFIWarning(RaContentLoadView &, bool goesOn) {
    if (goesOn)
        requestRemoteData();
}

void OnlineTilesController::showLoadState(LoadState state) {
    setContentLoadState(*contentView(), state);
    adjustLoadStateFrame(*contentView(), freeArea());
}

void OnlineTilesController::observeInvalidIP() {
    observations_.push_back(Notices::OMMessage_InvalidIP.observe([this] {
        // Made at the first notice and kept, so that repeated notices don't stack further views.
        if (!invalidIPView_)
            canvasView()->addSubview(invalidIPView_ = makeNetworklessView(freeArea()));
    }));
}

std::shared_ptr<UICollectionViewLayout> OnlineTilesController::layoutForCollectionView() {
    const double gap = gapOfTiles();
    const auto layout = std::make_shared<UICollectionViewFlowLayout>();
    layout->setItemSpacing(gap);
    layout->setLineSpacing(gap);
    layout->setSectionInset({gap, gap, gap, gap});
    return layout;
}

// Solid: the tiles leave little to see of the skin's picture, and no frame has to paint it.
void OnlineTilesController::loadBaseGridTheme() {
    collectionView()->setBackground(colors().ground);
}

double OnlineTilesController::usualTileWidth() const {
    return deviceFacts().isPad ? 160 : 96;
}

int OnlineTilesController::columnsThatFit() const {
    // Width 375, gap 8 and usual width 96 give (375 - 16) / 104 = 3.45, so 3 columns of 114. At
    // width 390 the quotient is 3.6, which rounds to 4 columns of 87.
    return std::max(1, qRound(tileWidth(1) / (usualTileWidth() + gapOfTiles())));
}

double OnlineTilesController::tileWidth(int columns) const {
    // There is a gap on both sides of each column, hence columns + 1. Rounding down keeps a row
    // from outgrowing the width, and the minimum of 1 covers a grid that has no width yet.
    const double room = collectionView()->bounds().width() - (columns + 1) * gapOfTiles();
    return std::max(1.0, std::floor(room / columns));
}

QSizeF OnlineTilesController::pictureTileSize(int columns) const {
    const double width = tileWidth(columns);
    return {width, width + (deviceFacts().isPad ? 46 : 24)};
}

void OnlineTilesController::setNeedSetContentInset() {
    RaCollectionViewController::setNeedSetContentInset();
    // The overlays are placed by hand, so they have to be moved whenever the free area changes.
    if (subviewKindOfContentLoadView(*contentView()))
        adjustLoadStateFrame(*contentView(), freeArea());
    if (invalidIPView_)
        invalidIPView_->setFrame(freeArea());
}
