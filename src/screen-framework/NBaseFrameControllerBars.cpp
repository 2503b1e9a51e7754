/*
 * Gives a screen its navigation bar, its mini player and its side bar. navigationBarDescription()
 * supplies an item, loadNavigationBar keeps it and makes or attaches a bar where one is wanted,
 * and showNavigationItem hands the item to the bar. The header setters change the item in use,
 * while reloadNavigationBar drops it and asks for a new one. The mini player lives in playerBar_
 * and playerSlide_, which setFooterViewAsDefault creates together.
 */
#include "screen-framework/NBaseFrameController.h"

#include "screen-framework/ControllerUtility.h"
#include "screen-framework/MusicPlayerSlide.h"
#include "screen-framework/RightButtonAction.h"
#include "screen-framework/SharedScreens.h"
#include "screen-framework/SidebarSlide.h"
#include "screen-framework/TabBarFrameController.h"
#include "themes/ThemeManage.h"
#include "ui-kit/bars/TVNavigationBar.h"

namespace {

constexpr double MiniBarHeight = 51;
constexpr double PlaylistPressSeconds = 0.3;

} // namespace

// The colours and images are read once, at the time of the call, so a change of skin needs a new
// item.
NavigationItemPtr NBaseFrameController::defaultNavigationDescription(const QString &title) {
    const auto item = std::make_shared<TVNavigationItem>(title);
    if (isClosable)
        item->setLeftButtonItem(defaultLeftBarButtonItem());
    if (themeInsensitive) {
        item->setTitleTextColor(colors().text);
        item->setBlurredColor(Qt::white);
        item->setBackgroundImage(UIImage::named(QStringLiteral("navigationbar_background.png")));
    } else {
        const auto theme = currentTheme();
        item->setTitleTextColor(theme->topBarPanel().titleTextColor().normalColor);
        item->setBlurredColor(theme->topBarPanel().backgroundColor().normalColor);
        item->setBackgroundImage(theme->topBarPanel().backgroundImage());
    }
    return item;
}

BarButtonItemPtr NBaseFrameController::defaultLeftBarButtonItem() {
    const auto image = themeInsensitive ? UIImage::named(QStringLiteral("btn_back"))
                                        : currentTheme()->topBarPanel().backImage();
    // The screen holds the item, which holds this button and its action; a weak reference there
    // avoids a cycle that would keep them all alive.
    return make<TVBarButtonItem>(
        image, TVBarButtonItem::Action{weak(this), [this](UIButton &) { leftButtonClicked(); }});
}

void NBaseFrameController::loadNavigationBar() {
    if (!navigationItem_) {
        navigationItem_ = navigationBarDescription();
        // A null title means that none was set, and the description's own stands. An empty title
        // that was set isn't null and does replace it.
        if (navigationItem_ && !headerTitle_.isNull())
            navigationItem_->setTitle(headerTitle_);
    }
    // A bar handed in by setNavigationBar, or a tabbed screen around this one, takes the place of
    // an own bar.
    if (navigationItem_ && canvasView_ && !navigationBar_ && !tabBarController() && !ignoreHeaderView_) {
        navigationBar_ = make<TVNavigationBar>({0, 0, canvasFrame_.width(), navigationBarHeight()});
        ownsNavigationBar_ = true;
    }
    // An own bar that was taken off, as by setIgnoreHeaderView(true), goes back in on a later call
    // once the header is wanted again.
    if (ownsNavigationBar_ && !navigationBar_->superview() && !ignoreHeaderView_)
        installNavigationBar(navigationBar_);
    showNavigationItem();
}

void NBaseFrameController::installNavigationBar(const std::shared_ptr<TVNavigationBar> &bar) {
    // A header that is already in place wins over the navigation bar.
    if (!headerView_)
        setHeaderView(bar);
}

void NBaseFrameController::reloadNavigationBar() {
    navigationItem_.reset();
    loadNavigationBar();
}

// A bar that several screens share is that of the one in front, also while the player covers both.
void NBaseFrameController::showNavigationItem() {
    if (!navigationItem_)
        return;
    const bool isInFront = canvasView_ && canvasView_->window() && isFront();
    // An own bar takes the item at any time, a shared one just from the screen in front, or a
    // covered screen would overwrite its title.
    if (navigationBar_ && (ownsNavigationBar_ || isInFront))
        navigationBar_->setNavigationItem(navigationItem_);
    // A page lends the tabbed screen its right buttons; the title and the left button there stay
    // as they are.
    if (const auto tabs = tabBarController(); tabs && tabs->navigationItem() && isInFront)
        tabs->navigationItem()->setRightButtonItems(navigationItem_->rightButtonItems());
}

QString NBaseFrameController::headerTitle() const {
    return navigationItem_ ? navigationItem_->title() : headerTitle_;
}

void NBaseFrameController::setHeaderTitle(const QString &title) {
    headerTitle_ = title;
    if (navigationItem_)
        navigationItem_->setTitle(title);
}

void NBaseFrameController::setHeaderRightImage(const UIImage &image) {
    if (!navigationItem_)
        return;
    // An existing button keeps its action and changes its picture alone.
    if (const auto button = navigationItem_->rightButtonItem())
        return button->setImage(image);
    navigationItem_->setRightButtonItem(make<TVBarButtonItem>(image, rightButtonAction(*this)));
    // The tabbed screen was given the earlier list of right buttons, so the new one has to be
    // passed on.
    showNavigationItem();
}

void NBaseFrameController::setHeaderSecondRightImage(const UIImage &image) {
    if (navigationItem_ && navigationItem_->rightButtonItems().size() > 1)
        navigationItem_->rightButtonItems()[1]->setImage(image);
}

void NBaseFrameController::setFooterViewAsDefault() {
    // A page has the bar of its tabbed screen.
    if (ignoreFooterView_ || playerBar_ || tabBarController())
        return;
    playerBar_ = sharedScreens().miniPlayerBar(QRectF(0, 0, canvasFrame_.width(), MiniBarHeight), weak(this));
    if (!playerBar_)
        return;
    // playerBar_ is set before this call, because setFooterView drops the player state for a view
    // that isn't playerBar_.
    setFooterView(playerBar_);
    disableLeftTranslate = true;
    playerSlide_ = make<MusicPlayerSlide>(weak(this), playerBar_);
    const auto press = make<UIGestureRecognizer>(UIGestureRecognizer::LongPress, weak(this),
                                                 [this](UIGestureRecognizer &gesture) {
                                                     // One long press goes through several states; acting
                                                     // on the first opens the list once.
                                                     if (gesture.state() == GestureState::Began)
                                                         showPlaylist();
                                                 });
    press->setMinimumPressDuration(PlaylistPressSeconds);
    playerBar_->addGestureRecognizer(press);
    // Drag and tap wait until the long press has failed, so that one touch doesn't open both the
    // list and the player. A finger lifted after 0.2 seconds is short of the 0.3 needed and can
    // count as a tap; one held still for longer opens the list.
    playerSlide_->drag()->requireToFail(*press);
    playerSlide_->tap()->requireToFail(*press);
}

// The nearest owner of a player takes the call: this screen, then its tabbed screen, then the
// split view.
void NBaseFrameController::showMusicPlayer() {
    if (playerSlide_)
        playerSlide_->showMusicPlayer();
    else if (const auto tabs = tabBarController())
        tabs->showMusicPlayer();
    else if (const auto split = ControllerUtility::splitViewController())
        split->showMusicPlayer();
}

void NBaseFrameController::hideMusicPlayer() {
    // Unlike showMusicPlayer, this isn't passed on to the tabbed screen or the split view.
    if (playerSlide_)
        playerSlide_->hideMusicPlayer();
}

std::shared_ptr<NowPlayingScreen> NBaseFrameController::shownMusicPlayer() const {
    return playerSlide_ ? playerSlide_->shownPlayer() : nullptr;
}

void NBaseFrameController::showPlaylist() {
    sharedScreens().popUpPlayQueue(sharedNavigationController());
}

SidebarSlide &NBaseFrameController::enableSidebarGesture(ScreenPtr sidebar) {
    // The first call decides the side bar; a later one returns the existing slide and ignores its
    // argument.
    if (!sidebarSlide_)
        sidebarSlide_ = make<SidebarSlide>(*this, std::move(sidebar));
    return *sidebarSlide_;
}

void NBaseFrameController::resetSidebarGestureEnabled() {
    if (sidebarSlide_)
        sidebarSlide_->drag()->setEnabled(true);
}
