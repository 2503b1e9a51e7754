/*
 * Keeps a paged list of shared effects in step with the playing song, the feature switch and the
 * network. A change in one of them leads to loadAnew(), which empties the list and lets
 * updateList() ask for page 1. Answers come back as notices: updateTableView() appends a page if
 * it matches awaited_, and endLoading() then settles the placeholder and the pull strip. A tapped
 * card is bound through TAEffectManager, and chosenEffectId_ marks it in the grid.
 */
#include "effect-screens/cloud/TANowPlayingEffectViewController.h"

#include "effect-screens/EffectLook.h"
#include "effect-screens/cloud/EffectPlaceholders.h"
#include "effect-screens/cloud/TACloudAudioEffectPanelView.h"
#include "effect-settings/cloud/TAEffectManager.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controls/UISwitch.h"
#include "platform/ui/views/UIImageView.h"
#include "playback/player/AuMusicPlayer.h"
#include "ui-kit/alerts/Questions.h"
#include "ui-kit/alerts/RaToast.h"
#include "ui-kit/scrolling/ContentLoadState.h"

void TANowPlayingEffectViewController::viewDidLoad() {
    NBaseFrameController::viewDidLoad();
    UIView &content = *contentView();
    content.setBackground(EffectLook::Ground);
    panelView_ = content.add<TACloudAudioEffectPanelView>({});
    // Taking over the manager's value here means that updateMatchInfo() below finds no difference
    // and doesn't load. The first load is left to updateNowPlayingInfo().
    panelView_->featureSwitch().setOn(TAEffectManager::sharedInstance().cloudAudioEffect());
    panelView_->featureSwitch().addTarget(
        weak(this), [this](UIControl &) { featureSwitchValueDidChange(); }, ControlEvent::ValueChanged);
    disabledView_ = content.add<TAEffectDisabledView>({});
    emptyListView_ = content.add<TAEmptyListView>({});
    collectionView_ = EffectCard::makeGrid();
    collectionView_->setDelegate(weak(this));
    content.addSubview(collectionView_);
    RaPullState::of(*collectionView_).setPullStateDelegate(weak(this));
    setRemindType(content, RemindType::Never); // this screen asks by itself
    setNeedSetContentInset();

    // Must be known before the first load, since updateList() asks for nothing while it is true.
    // Later notices are compared with it.
    internetUnreachable_ = !TAURLManager::networkIsUsable();
    needToShowWiFiOnlyAlertIfRequired_ = internetUnreachable_ && RaNetworkSwitcher::shared().onlyWifiMode() &&
                                         ServiceAddress::isSet(Service::CloudEffects);
    updateMatchInfo();
    updateNowPlayingInfo();
    // Comes last, so the handlers find the views and the state they use already set up.
    addNotifications();
}

void TANowPlayingEffectViewController::addNotifications() {
    const auto showPlayState = [this] {
        panelView_->setPlaying(AuMusicPlayer::sharedMusicPlayer().playbackStatus() ==
                               PlaybackStatus::Playing);
    };
    // The notice reports changes alone, so the present state is shown once by hand.
    showPlayState();
    const auto observe = [this](const auto &notice, auto handler) {
        observations_.push_back(notice.observe(handler));
    };
    observe(Notices::PlayStatusChanged, showPlayState);
    observe(
        Notices::OtherItemPlays, [this] { updateNowPlayingInfo(); });
    observe(
        Notices::NetworkUseChanged, [this] { updateNetworkChanges(); });
    observe(
        Notices::TACurrentEffectDidChangeNotification, [this] { updateMatchInfo(); });
    observe(
        Notices::TADidReceiveEffectsNotification, [this](const EffectsPage &page) { updateTableView(page); });
    observe(
        Notices::TADidFailToReceiveEffectsNotification,
        [this](const EffectsQuery &query) {
            // An empty awaited_ equals no query. The failure of a request that was given up is
            // therefore ignored and can't end the one now under way.
            if (query == awaited_)
                endLoading(false);
        });
    observe(Notices::TADidReceiveThumbUpResultNotification,
            [this](const ThumbUpResult &result) { didReceiveThumbUpResult(result); });
    // The user's new effect stands last, so only a list that isn't full would show it.
    observe(Notices::TADidPostEffectNotification, [this] {
        // Index 0 means that no page has come yet, 1 that the first is there. Further down,
        // loading anew would throw away the pages read so far and jump to the top.
        if (currentPageIndex_ <= 1 && effectItems_.size() < TAEffectManager::PageSize)
            loadAnew();
    });
}

void TANowPlayingEffectViewController::viewDidAppear(bool animated) {
    NBaseFrameController::viewDidAppear(animated);
    // The exchange clears the flag, so coming back to this screen doesn't ask again.
    if (std::exchange(needToShowWiFiOnlyAlertIfRequired_, false))
        askToGoOnline();
}

void TANowPlayingEffectViewController::setNeedSetContentInset() {
    NBaseFrameController::setNeedSetContentInset();
    if (!collectionView_)
        return;
    const QRectF area = freeArea();
    const double panelHeight = TACloudAudioEffectPanelView::heightIn(area);
    panelView_->setFrame({0, area.top(), area.width(), panelHeight});
    // Moves the top edge alone: with an area from 64 to 700 and a panel 100 high, the grid runs
    // from 164 to 700. The grid and both placeholders share this frame, and setFeatureState()
    // decides which placeholder shows.
    const QRectF grid = area.adjusted(0, panelHeight, 0, 0);
    for (UIView *view :
         std::initializer_list<UIView *>{collectionView_.get(), disabledView_.get(), emptyListView_.get()})
        view->setFrame(grid);
    adjustLoadStateFrame(*contentView(), grid);
}

// The grid isn't hidden in either placeholder state; without items it has no sections and so draws
// no cards or header.
void TANowPlayingEffectViewController::setFeatureState(FeatureState state) {
    disabledView_->setHidden(state != FeatureState::Disabled);
    emptyListView_->setHidden(state != FeatureState::Empty);
}

void TANowPlayingEffectViewController::featureSwitchValueDidChange() {
    auto &manager = TAEffectManager::sharedInstance();
    // Stored before the new choice is made. If that choice brings a change notice,
    // updateMatchInfo() finds switch and manager in agreement and doesn't start a load of its own.
    // updateList() reads the stored value as well.
    manager.setCloudAudioEffect(panelView_->featureSwitch().on());
    manager.chooseEffectAnew();
    loadAnew();
}

// Without a song the panel shows the application's own texts, and the load ends in the disabled
// state.
void TANowPlayingEffectViewController::updateNowPlayingInfo() {
    if (const auto song = AuMusicPlayer::sharedMusicPlayer().currentMediaItem())
        panelView_->setSong(song->title(), song->artist());
    else
        panelView_->setSong(Bundle::text("Application Name"), Bundle::text("Application Slogon"));
    loadAnew();
}

void TANowPlayingEffectViewController::updateMatchInfo() {
    const auto &manager = TAEffectManager::sharedInstance();
    panelView_->setMatched(!manager.matchedEffectProvider().isEmpty());
    chosenEffectId_ = manager.currentMatchedEffectId();
    collectionView_->reloadData();
    // With no difference this was just a change of effect: the mark has been redrawn above, and
    // the pages loaded so far stay.
    if (panelView_->featureSwitch().on() == manager.cloudAudioEffect())
        return;
    panelView_->featureSwitch().setOn(manager.cloudAudioEffect()); // it was switched on the control panel
    loadAnew();
}

void TANowPlayingEffectViewController::updateNetworkChanges() {
    const bool unreachable = !TAURLManager::networkIsUsable();
    // Stores the new state and compares it with the old one in one step, so a notice that leaves
    // usability as it was does nothing.
    if (std::exchange(internetUnreachable_, unreachable) == unreachable)
        return;
    // Cards that are already there stay readable offline. endLoading() then turns pulling for more
    // off or back on, and also gives up a page still awaited.
    if (effectItems_.isEmpty())
        loadAnew();
    else
        endLoading(true);
}

// Starts over from page 1. endLoading() resets awaited_, so a late answer for the previous song is
// dropped. It leaves the empty state behind, which updateList() replaces, so that call has to come
// last.
void TANowPlayingEffectViewController::loadAnew() {
    effectItems_.clear();
    currentPageIndex_ = totalPageCount_ = 0;
    collectionView_->reloadData();
    endLoading(true);
    collectionView_->setContentOffset({});
    updateList();
}

void TANowPlayingEffectViewController::updateList() {
    auto &manager = TAEffectManager::sharedInstance();
    const auto song = AuMusicPlayer::sharedMusicPlayer().currentMediaItem();
    if (!song || internetUnreachable_ || !manager.cloudAudioEffect() ||
        !ServiceAddress::isSet(Service::CloudEffects)) {
        // The order matters: with no items endLoading() chooses Empty, and the next line turns
        // that into Disabled. Cards from earlier pages stay visible.
        endLoading(false);
        return setFeatureState(effectItems_.isEmpty() ? FeatureState::Disabled : FeatureState::Cards);
    }
    // Pages count from 1, and the index grows only when one arrives. After two pages this asks for
    // page 3, and asks for it again if it failed.
    awaited_ = EffectsQuery::of(*song, currentPageIndex_ + 1);
    manager.downloadEffectForMediaItem(*song, awaited_->page);
    setFeatureState(FeatureState::Cards);
    if (effectItems_.isEmpty()) // else the strip under the cards shows it
        setContentLoadState(*contentView(), LoadState::Loading);
}

// A repeated answer is dropped too, because endLoading() has cleared awaited_ after the first. The
// index must grow before endLoading(), which compares it with the page count.
void TANowPlayingEffectViewController::updateTableView(const EffectsPage &page) {
    if (page.query != awaited_)
        return;
    effectItems_ += page.items;
    totalPageCount_ = page.pageCount;
    ++currentPageIndex_;
    collectionView_->reloadData();
    endLoading(true);
}

// Closes a request, whether it was answered, failed or given up, and may be called with none under
// way. A failed later page keeps the cards; with no items the placeholder is told about the
// failure.
void TANowPlayingEffectViewController::endLoading(bool succeeded) {
    awaited_.reset();
    emptyListView_->setFailed(!succeeded);
    setFeatureState(effectItems_.isEmpty() ? FeatureState::Empty : FeatureState::Cards);
    setContentLoadState(*contentView(), LoadState::Loaded);
    auto &pull = RaPullState::of(*collectionView_);
    pull.loadingFinished(succeeded, PullType::LoadMore);
    // Offline or without cards there is nothing to pull for. Otherwise page 3 of 3 marks the end,
    // while 1 of 3 switches pulling on again if it was off.
    if (effectItems_.isEmpty() || internetUnreachable_)
        pull.setEnablePullToLoadMore(false);
    else if (currentPageIndex_ >= totalPageCount_)
        pull.pullToLoadMoreEnded();
    else if (!pull.enablePullToLoadMore())
        pull.setEnablePullToLoadMore(true);
}

ItemPtr TANowPlayingEffectViewController::supplementary(UICollectionView &view, ElementKind, IndexPath) {
    const auto header = view.dequeue<EffectCardsHeader>();
    header->setText(Bundle::text("EffectListDescription"));
    return header;
}

// Cards are reused, so the delegate, the effect and the mark are all set anew each time.
ItemPtr TANowPlayingEffectViewController::cellForItem(UICollectionView &view, IndexPath path) {
    const auto card = view.dequeue<TASharedEffectCell>();
    card->setDelegate(weak(this));
    card->setEffectItem(effectItems_[path.row]);
    card->setChosen(effectItems_[path.row].effectId() == chosenEffectId_);
    return card;
}

void TANowPlayingEffectViewController::didSelectItem(UICollectionView &, IndexPath path) {
    // A row past the end and the card already chosen are both ignored, so tapping the marked card
    // doesn't bind it again.
    if (path.row >= effectItems_.size() || effectItems_[path.row].effectId() == chosenEffectId_)
        return;
    // A copy, since binding may bring a change notice, and updateMatchInfo() can then empty
    // effectItems_ before the id is read below.
    const TAEffectItem item = effectItems_[path.row];
    if (!TAEffectManager::sharedInstance().bindEffect(item, false)) {
        RaToast::showWithText(Bundle::text("Op Failed"));
        return;
    }
    // Also for an effect that names no author, which the manager takes for the user's own.
    chosenEffectId_ = item.effectId();
    panelView_->setMatched(true);
    collectionView_->reloadData();
    auto &player = AuMusicPlayer::sharedMusicPlayer();
    if (!player.isPlaying())
        player.play();
}

// Without a user token no request is made. The count doesn't change here but in
// didReceiveThumbUpResult(), once the vote has been counted.
void TANowPlayingEffectViewController::sharedEffectCellDidTapThumbUpButton(TASharedEffectCell &card) {
    if (TAURLManager::currentUserToken().isEmpty())
        RaToast::showWithText(Bundle::text("LoginFirst"));
    else
        TAEffectManager::sharedInstance().thumbUpForEffectId(card.effectItem().effectId());
}

void TANowPlayingEffectViewController::didReceiveThumbUpResult(const ThumbUpResult &result) {
    if (result.code != ThumbUpResult::Counted) {
        RaToast::showWithText(
            Bundle::text(result.code == ThumbUpResult::AlreadyLiked ? "AlreadyLiked" : "FailToLike"));
        return;
    }
    // The answer names an effect, not a card, so it is looked up in the list; after a song change
    // it may match nothing. The INT_MAX bound keeps the increment from overflowing.
    for (TAEffectItem &item : effectItems_)
        if (item.effectId() == result.effectId && item.pickCount < INT_MAX)
            ++item.pickCount;
    collectionView_->reloadData();
    showLikeAnimation();
}

// Lets a thumb grow from half size and fade in for half a second, then runs the same change
// backwards and removes the view. The steps are chained through completion handlers, so the
// removal waits for the fade-out.
void TANowPlayingEffectViewController::showLikeAnimation() {
    const auto thumb = contentView()->add<UIImageView>({0, 0, 80, 80}, UIImage::named("img_like_blue"));
    thumb->setCenter(contentView()->bounds().center());
    const auto swell = [view = thumb.get()](bool full) {
        view->setAlpha(full ? 1 : 0);
        view->setTransform(full ? QTransform() : QTransform::fromScale(0.5, 0.5));
    };
    const Deferred<bool> remove{thumb, [view = thumb.get()](bool) { view->removeFromSuperview(); }};
    // Sets the starting look outside an animation: invisible and scaled from 80 to 40 points. The
    // first animation needs it to have something to grow from.
    swell(false);
    UIView::animate(0.5, std::bind_front(swell, true),
                    {thumb, [=](bool) { UIView::animate(0.5, std::bind_front(swell, false), remove); }});
}
