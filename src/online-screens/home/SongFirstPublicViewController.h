/*
 * A grid screen with four sections, each with its own LoadState in states_. The Section values
 * serve both as grid section numbers and as indexes into that array, so the order of the enum is
 * the order on screen. Taps arrive by two overloads of didSelectItem(): one for grid tiles, one
 * for the posters of posterView_. Both look up the tapped entry in the lists kept here, so rows
 * and tags have to match those lists.
 */
#pragma once

#include "online-screens/home/OnlineTilesController.h"
#include "online/OnlineNotices.h"
#include "online/kernel/ParseDataFromWeb.h"
#include "ui-kit/scrolling/FocusImageFrame.h"
#include "ui-kit/scrolling/RaPullState.h"

// The online home: posters, first releases, charts and categories. Each section is loaded by itself, once
// the screen has been shown, and while it is empty its footer says how that goes. What a tap opens is in
// SongFirstPublicViewControllerTaps.cpp.
class SongFirstPublicViewController : public OnlineTilesController,
                                      public RaPullStateDelegate,
                                      public FocusImageFrameDelegate {
public:
    // SectionCount comes last, so it equals the number of real sections, 4. numberOfSections()
    // returns it and states_ is sized by it, so a new section goes in before it.
    enum Section { Posters, FirstPublics, Rank, Categories, SectionCount };

    LoadState stateOf(Section section) const { return states_[section]; }

    void viewDidLoad() override;
    void initViewInfos() override;
    void viewDidAppear(bool animated) override;
    void viewDidDisappear(bool animated) override;
    NavigationItemPtr navigationBarDescription() override;

    int numberOfSections(UICollectionView &) override { return SectionCount; }
    int numberOfItems(UICollectionView &, int section) override;
    ItemPtr cellForItem(UICollectionView &grid, IndexPath path) override;
    ItemPtr supplementary(UICollectionView &grid, ElementKind kind, IndexPath path) override;
    QSizeF sizeForItem(UICollectionView &grid, IndexPath path) override;
    QSizeF sizeForHeader(UICollectionView &grid, int section) override;
    QSizeF sizeForFooter(UICollectionView &grid, int section) override;
    QMarginsF insetForSection(UICollectionView &grid, int section) override;
    void didSelectItem(UICollectionView &grid, IndexPath path) override;
    void didSelectItem(FocusImageFrame &, const FocusImageItem &item) override;

    void willPullToRefresh() override { requestRemoteData(); }
    void didTapToRefresh(RaContentLoadView &overlay) override;

protected:
    void requestRemoteData() override;
    void setNeedSetCanvasFrame() override;

private:
    void observeReplies();
    void load(Section section);
    // The reply is optional so that a missing answer can be told from one with an empty list.
    template <class Entry>
    void take(Section section, QList<Entry> &entries, const std::optional<QList<Entry>> &reply);
    void showPosters();

    int entryCount(int section) const;
    int tileCount(int section) const; // of first releases and charts; the last one is "more"
    int columnsOfFullLines(int tiles) const;
    // False for the "more" tile, which has no entry behind it. Ask this before using the row as an
    // index.
    bool showsEntry(IndexPath path) const;

    void openFirstPublic(IndexPath path);
    void openRank(IndexPath path);
    void openCategory(int row);
    void openList(const OnlineListPtr &list, const QString &origin);
    void openScreen(const ScreenPtr &screen, const QString &origin);

    QList<MusicCirclePoster> posters_;
    QList<MusicCircleRecommendSingleSong> firstPublics_;
    QList<OnlineListPtr> topPopularSongs_;
    // openCategory() treats row 0 differently from the rest, so the order matters.
    QList<OnlineListPtr> subgridOfMusicClassification_; // "Editor's Choice" first
    std::array<LoadState, SectionCount> states_{};
    std::shared_ptr<FocusImageFrame> posterView_;
};
