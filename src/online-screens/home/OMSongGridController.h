#pragma once

#include "online-screens/home/OnlineTilesController.h"
#include "online/OnlineNotices.h"

// A list of lists as tiles: song lists, charts, the channels of a category, the categories. One answer
// brings them all, and a tap opens one.
class OMSongGridController : public OnlineTilesController {
public:
    explicit OMSongGridController(OnlineListPtr list) : onlineList_(std::move(list)) {}

    const OnlineListPtr &onlineList() const { return onlineList_; }
    const QList<OnlineListPtr> &contentArray() const { return contentArray_; }

    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;

    int numberOfItems(UICollectionView &, int) override { return static_cast<int>(contentArray_.size()); }
    ItemPtr cellForItem(UICollectionView &grid, IndexPath path) override;
    void didSelectItem(UICollectionView &grid, IndexPath path) override;

protected:
    void requestRemoteData() override;
    double usualTileWidth() const override { return 160; }

private:
    OnlineRequest request() const; // as it comes back with its answer
    void takeLists(const ListsAnswer &answer);

    OnlineListPtr onlineList_;
    QList<OnlineListPtr> contentArray_;
};
