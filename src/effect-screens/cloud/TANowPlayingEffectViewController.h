/*
 * Holds the state of one song's paged list and answers the grid from it. The items, the page index
 * and the page count belong together and are reset together by loadAnew(), while awaited_ tells
 * whether a request is open. Pulling at the end of the grid goes to updateList(), which continues
 * the same list instead of starting a new one.
 */
#pragma once

#include "effect-screens/cloud/TASharedEffectCell.h"
#include "effect-settings/cloud/TAURLManager.h"
#include "platform/ui/scrolling/UICollectionView.h"
#include "screen-framework/NBaseFrameController.h"
#include "ui-kit/scrolling/RaPullState.h"

class TACloudAudioEffectPanelView;
class TAEffectDisabledView;
class TAEmptyListView;

// The effects that others have shared for the playing song, page by page. A tap on one binds it to the song.
class TANowPlayingEffectViewController : public NBaseFrameController,
                                         public UICollectionViewDelegate,
                                         public RaPullStateDelegate,
                                         public TASharedEffectCellDelegate {
public:
    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    // Both gesture handlers use collectionView_ unchecked, so they rely on viewDidLoad() having
    // run.
    void gestureBegan() override { collectionView_->setScrollEnabled(false); }
    void gestureEnd() override { collectionView_->setScrollEnabled(true); }

    // No items means no section, so the caption above the cards disappears with them and leaves
    // the area to a placeholder.
    int numberOfSections(UICollectionView &) override { return effectItems_.isEmpty() ? 0 : 1; }
    int numberOfItems(UICollectionView &, int) override { return static_cast<int>(effectItems_.size()); }
    QMarginsF insetForSection(UICollectionView &view, int) override {
        return EffectCard::gridInsets(view.bounds().width());
    }
    QSizeF sizeForHeader(UICollectionView &view, int) override {
        return {view.bounds().width(), EffectCardsHeader::Height};
    }
    ItemPtr supplementary(UICollectionView &view, ElementKind, IndexPath) override;
    ItemPtr cellForItem(UICollectionView &view, IndexPath path) override;
    void didSelectItem(UICollectionView &, IndexPath path) override;
    void willPullToLoadMore() override { updateList(); }
    void sharedEffectCellDidTapThumbUpButton(TASharedEffectCell &card) override;

protected:
    void setNeedSetContentInset() override;

private:
    // Disabled means that no search could be made, for want of a song, a network, the feature or
    // the service. Empty means that a search brought nothing or failed.
    enum class FeatureState { Cards = 0, Disabled = 1, Empty = 2 };

    void addNotifications();
    void setFeatureState(FeatureState state);
    void featureSwitchValueDidChange();
    void updateNowPlayingInfo();
    void updateMatchInfo();
    void updateNetworkChanges();

    void loadAnew();
    void updateList(); // asks for the next page
    void updateTableView(const EffectsPage &page);
    // Also used to give up an open request, since it clears awaited_.
    void endLoading(bool succeeded);

    void didReceiveThumbUpResult(const ThumbUpResult &result);
    void showLikeAnimation();

    std::shared_ptr<TACloudAudioEffectPanelView> panelView_;
    std::shared_ptr<UICollectionView> collectionView_;
    std::shared_ptr<TAEmptyListView> emptyListView_;
    std::shared_ptr<TAEffectDisabledView> disabledView_;
    QList<TAEffectItem> effectItems_;
    // Taken from the manager on its change notice and set directly after a successful tap; cards
    // are marked by comparing ids with it.
    QString chosenEffectId_;
    std::optional<EffectsQuery> awaited_; // any other answer is about an earlier song
    // The last page received, 0 before the first. At 2 of 5, page 3 is next.
    int currentPageIndex_ = 0;
    int totalPageCount_ = 0;
    // The last known state, against which updateNetworkChanges() tells a real change from a
    // repeated notice.
    bool internetUnreachable_ = false;
    // Set in viewDidLoad() and used up by the first viewDidAppear().
    bool needToShowWiFiOnlyAlertIfRequired_ = false;
    std::vector<Observation> observations_;
};
