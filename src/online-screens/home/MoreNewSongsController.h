#pragma once

#include "online-screens/home/OnlineTilesController.h"
#include "online/ListPages.h"
#include "online/kernel/ParseDataFromWeb.h"
#include "ui-kit/scrolling/RaPullState.h"

// The new songs: the recommended singles, then week by week, page after page. A tap opens the post of the
// music circle that presents a song.
class MoreNewSongsController : public OnlineTilesController, public RaPullStateDelegate {
public:
    const QList<MusicCircleRecommendSongList> &albums() const { return albums_; } // the weeks

    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;

    int numberOfSections(UICollectionView &) override;
    int numberOfItems(UICollectionView &, int section) override;
    ItemPtr cellForItem(UICollectionView &grid, IndexPath path) override;
    QSizeF sizeForHeader(UICollectionView &grid, int) override { return {grid.bounds().width(), 62}; }
    ItemPtr supplementary(UICollectionView &grid, ElementKind, IndexPath path) override;
    void didSelectItem(UICollectionView &grid, IndexPath path) override;

    void willPullToLoadMore() override { requestRemoteData(); }

protected:
    void requestRemoteData() override; // the next page

private:
    void didGetMoreSongs(const RaApiAnswer &answer);
    void mergeWeeks(const QList<MusicCircleRecommendSongList> &weeks);
    const QList<MusicCircleRecommendSingleSong> &songsOfSection(int section) const;

    QList<MusicCircleRecommendSingleSong> singleSongs_;
    QList<MusicCircleRecommendSongList> albums_;
    ListPages pages_;
    bool isLoading_ = false;
};
