/*
 * Puts a grid of effect cards under a header that also leaves room for the user's banner. The item
 * count comes straight from effectItems_, and the header's height from whether userLevelView_
 * exists, so a change to either has to reach the grid as a reload before the layout is right
 * again.
 */
#pragma once

#include "effect-screens/cloud/EffectCard.h"
#include "effect-screens/cloud/TAEditBoundEffectListController.h"
#include "effect-screens/cloud/TAUserLevelView.h"
#include "platform/ui/scrolling/UICollectionView.h"

class EffectPlaceholder;

// The songs that have an effect of their own, under the banner of the user who is logged in. A tap plays one.
class TAEffectLibraryViewController : public NBaseFrameController,
                                      public UICollectionViewDelegate,
                                      public TAUserLevelViewDelegate,
                                      public TAEditBoundEffectListDelegate {
public:
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    NavigationItemPtr navigationBarDescription() override;
    void rightButtonClicked(UIButton &) override;
    // Uses collectionView_ without a check, here and in gestureEnd(), so the grid must exist
    // before a gesture is reported.
    void gestureBegan() override { collectionView_->setScrollEnabled(false); }
    void gestureEnd() override { collectionView_->setScrollEnabled(true); }

    int numberOfItems(UICollectionView &, int) override { return static_cast<int>(effectItems_.size()); }
    QMarginsF insetForSection(UICollectionView &view, int) override {
        return EffectCard::gridInsets(view.bounds().width());
    }
    // The header carries the banner on top of the caption: with no userLevelView_ the first part
    // is 0 and the caption's height alone remains.
    QSizeF sizeForHeader(UICollectionView &view, int) override {
        return {view.bounds().width(), bannerHeight() + EffectCardsHeader::Height};
    }
    ItemPtr supplementary(UICollectionView &view, ElementKind, IndexPath) override;
    ItemPtr cellForItem(UICollectionView &view, IndexPath path) override;
    void didSelectItem(UICollectionView &, IndexPath path) override;
    void userLevelViewWasTapped() override;
    void didSelectEffectsToUnbound(const QList<TAEffectItem> &items) override;

protected:
    void setNeedSetContentInset() override;

private:
    // The pointer itself is the flag for "there is a banner"; no separate state has to be kept in
    // step.
    double bannerHeight() const { return userLevelView_ ? TAUserLevelView::Height : 0; }
    void addBanner();
    void updateUserLevelView();
    void reloadItems();

    std::shared_ptr<UICollectionView> collectionView_;
    std::shared_ptr<TAUserLevelView> userLevelView_;
    std::shared_ptr<EffectPlaceholder> emptyView_;
    QList<TAEffectItem> effectItems_;
    std::vector<Observation> observations_;
};
