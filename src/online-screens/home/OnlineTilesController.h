#pragma once

#include "screen-framework/RaCollectionViewController.h"
#include "ui-kit/scrolling/RaContentLoadView.h"

// A screen of tiles that the online services fill. The tiles share the width, whatever it is. A subclass
// says what to ask in requestRemoteData, which also runs for another attempt.
class OnlineTilesController : public RaCollectionViewController, public RaContentNetworkStateDelegate {
public:
    void viewDidLoad() override;

    QSizeF sizeForItem(UICollectionView &, IndexPath) override { return pictureTileSize(columnsThatFit()); }
    void didTapToRefresh(RaContentLoadView &) override { requestRemoteData(); }
    void didChoseContinueIgnoreWIFIWarning(RaContentLoadView &, bool goesOn) override;

protected:
    virtual void requestRemoteData() = 0;
    void showLoadState(LoadState state); // over the whole screen
    void observeInvalidIP();

    virtual double usualTileWidth() const; // tiles come as near to it as the width allows
    int columnsThatFit() const;
    double tileWidth(int columns) const;
    QSizeF pictureTileSize(int columns) const; // with room for the title

    std::shared_ptr<UICollectionViewLayout> layoutForCollectionView() override;
    void loadBaseGridTheme() override;
    void setNeedSetContentInset() override;

    std::vector<Observation> observations_;

private:
    ViewPtr invalidIPView_;
};
