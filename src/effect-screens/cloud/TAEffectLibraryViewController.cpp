/*
 * Shows the songs bound to an effect as cards, plays a tapped one, and lets the user remove
 * bindings. The data goes from TAEffectManager into effectItems_ by way of reloadItems, which also
 * renews the empty view, the grid and the delete button. Notices of player changes only redraw the
 * cards, while notices of effect changes fetch the items again. The banner with the user's level
 * is optional, and the code that uses it runs only where it was made. Deleting is done by a second
 * screen that reports back to this one as its delegate.
 */
#include "effect-screens/cloud/TAEffectLibraryViewController.h"

#include "account/RaUser.h"
#include "effect-screens/EffectLook.h"
#include "effect-screens/cloud/EffectPlaceholders.h"
#include "effect-screens/cloud/TABoundEffectCell.h"
#include "effect-screens/cloud/TAGuideViewController.h"
#include "effect-settings/cloud/TAEffectManager.h"
#include "library/lists/ListManager.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/LastPlaybackLocation.h"
#include "screen-framework/RightButtonAction.h"
#include "ui-kit/alerts/RaToast.h"
#include "ui-kit/scrolling/TVCoverView.h"

namespace {

// It is the player's song, and was started from this screen.
bool isPlayedFromHere(const TAEffectItem &item) {
    // The song alone isn't enough: the same song played from another list has another kind of list
    // and doesn't count. Without a list or a current item the answer is no.
    const auto &player = AuMusicPlayer::sharedMusicPlayer();
    return player.playList() && player.playList()->kind == ListKind::AudioEffect &&
           player.currentMediaItem() &&
           EffectSong::of(*player.currentMediaItem()).localSongId == item.song.localSongId;
}

} // namespace

void TAEffectLibraryViewController::viewDidLoad() {
    NBaseFrameController::viewDidLoad();
    contentView()->setBackground(EffectLook::Ground);
    emptyView_ = contentView()->add<EffectPlaceholder>({}, "tune");
    emptyView_->setTexts("NoBoundEffects", "TipsToBindEffects");
    // From here on collectionView_ is set, which setNeedSetContentInset and viewWillAppear take as
    // the sign that the views exist.
    collectionView_ = EffectCard::makeGrid();
    collectionView_->setDelegate(weak(this));
    contentView()->addSubview(collectionView_);
    addBanner();
    // Called by hand, since earlier calls returned for want of a grid. It follows addBanner so
    // that the banner's height counts.
    setNeedSetContentInset();
    reloadItems();

    // The items stay the same when the player changes; only the marks on the cards differ, so the
    // grid is redrawn without asking the manager.
    const auto showPlayer = [this] { collectionView_->reloadData(); };
    observations_.push_back(Notices::PlayStatusChanged.observe(showPlayer));
    observations_.push_back(Notices::PlayItemChanged.observe(showPlayer));
    // The page can be seen before it has appeared, while it is being swiped in.
    const auto showEffects = [this] { reloadItems(); };
    observations_.push_back(Notices::TADidBindEffectInDatabaseNotification.observe(showEffects));
    observations_.push_back(Notices::TACurrentEffectDidChangeNotification.observe(showEffects));
}

// There is no banner without a sign-in token, nor when no record is stored and none can be asked
// for. With a stored record it appears even without a network.
void TAEffectLibraryViewController::addBanner() {
    if (TAURLManager::currentUserToken().isEmpty())
        return;
    auto &manager = TAEffectManager::sharedInstance();
    const bool canAsk = TAURLManager::networkIsUsable() && ServiceAddress::isSet(Service::CloudEffects);
    if (!manager.userData() && !canAsk)
        return;
    userLevelView_ = make<TAUserLevelView>({0, 0, canvasFrame().width(), TAUserLevelView::Height});
    userLevelView_->setDelegate(weak(this));
    addCoverWithImage(*collectionView_, UIImage::named("mine_header_bkg"), userLevelView_, nullptr,
                      TAUserLevelView::Height, false);
    // Without a record the views stay hidden until updateUserLevelView has something to show.
    userLevelView_->hideAllViews(!manager.userData(), false);
    updateUserLevelView();
    // Observed before the fetch starts, so that its answer can't be missed.
    observations_.push_back(Notices::TAShouldUpdateUserCloudEffectsInfoDisplayNotification.observe(
        [this] { updateUserLevelView(); }));
    if (canAsk)
        manager.fetchUserCloudEffectsInfo();
}

void TAEffectLibraryViewController::updateUserLevelView() {
    const auto &record = TAEffectManager::sharedInstance().userData();
    // Nothing to show yet; the views keep the state addBanner gave them.
    if (!record)
        return;
    const RaUser &user = RaUser::currentActiveUser();
    userLevelView_->updateAvatar(user.pic.display());
    userLevelView_->updateNickname(user.nick_name.display());
    userLevelView_->updateViewsWithCurrentExpPoints(totalExpPoints(record->userExpPoints));
    userLevelView_->hideAllViews(false, true);
}

void TAEffectLibraryViewController::viewWillAppear(bool animated) {
    NBaseFrameController::viewWillAppear(animated);
    // The grid doesn't exist before viewDidLoad, which loads the items itself.
    if (collectionView_)
        reloadItems();
}

// The one place where effectItems_ changes. The grid must be reloaded with it, since cellForItem
// takes its rows from this list, and the navigation bar too, since the delete button depends on
// whether the list is empty.
void TAEffectLibraryViewController::reloadItems() {
    effectItems_ = TAEffectManager::sharedInstance().allBoundSongInfo();
    emptyView_->setHidden(!effectItems_.isEmpty());
    collectionView_->reloadData();
    reloadNavigationBar();
}

NavigationItemPtr TAEffectLibraryViewController::navigationBarDescription() {
    const auto item = defaultNavigationDescription(Bundle::text("Audio Effect"));
    if (!effectItems_.isEmpty())
        item->setRightButtonItem(
            make<TVBarButtonItem>(UIImage::named("item_delete"), rightButtonAction(*this)));
    return item;
}

void TAEffectLibraryViewController::setNeedSetContentInset() {
    NBaseFrameController::setNeedSetContentInset();
    if (!collectionView_)
        return;
    collectionView_->setFrame(freeArea());
    // The empty view begins below the banner, so its text is centred in what remains.
    emptyView_->setFrame(freeArea().adjusted(0, bannerHeight(), 0, 0));
}

ItemPtr TAEffectLibraryViewController::supplementary(UICollectionView &view, ElementKind, IndexPath) {
    const auto header = view.dequeue<EffectCardsHeader>();
    // The header tells whether the bound effects are applied at all, and says nothing over an
    // empty list.
    const bool apply = TAEffectManager::sharedInstance().cloudAudioEffect();
    header->setText(effectItems_.isEmpty() ? QString()
                                           : Bundle::text(apply ? "MyLibraryDescription" : "MyLibraryIsOff"));
    return header;
}

ItemPtr TAEffectLibraryViewController::cellForItem(UICollectionView &view, IndexPath path) {
    const auto card = view.dequeue<TABoundEffectCell>();
    // The card is chosen only if its song was started here and the song's own effect is in use.
    // With another effect on, the song may play without its card being marked.
    const bool isCurrent =
        isPlayedFromHere(effectItems_[path.row]) && TAEffectManager::sharedInstance().playsSongsEffect();
    card->setEffectItem(effectItems_[path.row]);
    card->setChosen(isCurrent);
    card->setPlaying(isCurrent &&
                     AuMusicPlayer::sharedMusicPlayer().playbackStatus() == PlaybackStatus::Playing);
    return card;
}

void TAEffectLibraryViewController::didSelectItem(UICollectionView &, IndexPath path) {
    // A copy, because reloadItems replaces the list. A row out of range gives a default item
    // instead of a failure.
    const TAEffectItem item = effectItems_.value(path.row);
    auto &player = AuMusicPlayer::sharedMusicPlayer();
    // A tap on the current song goes on with it, and leaves the list and the player's queue as
    // they are.
    if (isPlayedFromHere(item))
        return player.play();
    // An id of 0 isn't looked up and is treated like a song that can't be found.
    const auto song =
        item.song.localSongId == 0
            ? nullptr
            : ListManager::sharedListManager().mediaItemWithAudioEffectSongId(item.song.localSongId);
    if (!song) { // it has left the library meanwhile
        RaToast::showWithText(Bundle::text("Op Failed"));
        // Fetches the items again, so that the cards match what the manager now has.
        return reloadItems();
    }
    if (song->title().isEmpty()) { // the library knows no more than its online id
        song->setTitle(item.song.songName);
        song->setArtist(item.song.artistName);
    }
    const ListPtr list = listOfEffectSong();
    // The player gets its queue of this one song before it is told to play it.
    LastPlaybackLocation::sharedLastPlaybackLocation().setList(*list);
    player.setPlayerList(list, {song});
    player.playMediaItem(song);
    // Redraws at once, so the mark moves to the tapped card.
    collectionView_->reloadData();
}

void TAEffectLibraryViewController::userLevelViewWasTapped() {
    push(EffectLook::screen<TAGuideViewController>());
}

void TAEffectLibraryViewController::rightButtonClicked(UIButton &) {
    // The editor gets a copy of the items, so a reload here doesn't shift its rows, and a weak
    // reference for its answer.
    EffectLook::pushOrPresent(*this, make<TAEditBoundEffectListController>(effectItems_, weak(this)));
}

void TAEffectLibraryViewController::didSelectEffectsToUnbound(const QList<TAEffectItem> &items) {
    bool allGone = true;
    // The &= has no short circuit, so the remaining songs are still unbound after one has failed.
    // Several failures give a single message.
    for (const TAEffectItem &item : items)
        allGone &= TAEffectManager::sharedInstance().unboundSong(item.song.localSongId);
    if (!allGone)
        RaToast::showWithText(Bundle::text("Op Failed"));
    // Needed after a partial failure as well, because some of the bindings may be gone.
    reloadItems();
}
