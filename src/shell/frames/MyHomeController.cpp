/*
 * Shows the user's home page as one scroll view: a band as high as the free area with the avatar
 * at its foot, and the entries below it. setNeedSetContentInset() computes the geometry and the
 * scroll limit, on which the blur of the background and the start position depend. Scrolling fades
 * a blurred copy over the picture and swaps the two buttons at the top right. In low windows those
 * buttons stand side by side in the avatar's row instead. Skin and background notices reload the
 * images without building the page anew.
 */
#include "shell/frames/MyHomeController.h"

#include "account/RaUser.h"
#include "foundation/statistics/collectors/MyHomeStatCollector.h"
#include "pictures/ImageProcessing.h"
#include "platform/core/Bundle.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/SharedScreens.h"
#include "shell/frames/MyHomeEntries.h"
#include "shell/frames/UserAvatarView.h"
#include "themes/ThemeManage.h"
#include "ui-kit/NetworkSwitch.h"
#include "ui-kit/cells/OverlappingImageView.h"

namespace {

constexpr double TallPhoneHeight = 568;
constexpr QSizeF TopRightControlSize(56, 30);
constexpr double HomeBlurLevel = 0.3;

} // namespace

void MyHomeController::viewDidLoad() {
    NBaseFrameController::viewDidLoad();
    scrollView_ = contentView()->add<UIScrollView>(contentView()->bounds());
    scrollView_->setShowsIndicators(false, false);
    scrollView_->setDelegate(weak(this));
    addUserInfoViews();
    addTopRightControl();
    entries_ = scrollView_->add<MyHomeEntries>({}, weak(this));
    background_ = Notices::kNotificationBackgroundChanged.observe([this] { loadOwnBackground(); });
    loadMyHomeThemeElements();
    setNeedSetContentInset();
}

void MyHomeController::viewDidAppear(bool animated) {
    NBaseFrameController::viewDidAppear(animated);
    MyHomeStatCollector::showPageMyHome();
}

// The avatar stands at the foot of a band as high as the free area; the entries follow below it.
void MyHomeController::setNeedSetContentInset() {
    NBaseFrameController::setNeedSetContentInset();
    // entries_ is the last of the views made in viewDidLoad(), so while it is null the layout has
    // nothing complete to work on. viewDidLoad() asks for the layout again at its end.
    if (!entries_)
        return;
    const auto area = freeArea();
    // Read before the frames and insets below change, as these may move the offset.
    const bool isPulledDown = scrollView_->contentOffset().y() < 0;
    imageAvatar_->setFrame({20, area.height() - 80, 60, 60});
    entries_->layOut({0, area.height()}, area.width(), canvasFrame().height() >= TallPhoneHeight);
    // The order matters: the control is placed by the frames of the avatar and the entries, and
    // the name's width in fillUserInfos() depends on where the control went.
    placeTopRightControl(area);
    fillUserInfos();

    // At this offset the entries end at the foot of the free area. With a top of 64, a height of
    // 600 and entries 300 high, it is 236: the entries end at 900 in the content, thus at 664 on
    // the screen, which is 64 + 600.
    maxScrollOffset_ = entries_->frame().height() - area.top();
    scrollView_->setFrame(contentView()->bounds());
    scrollView_->setContentInset({0, barInsets().top(), 0, barInsets().bottom()});
    scrollView_->setContentSize({area.width(), entries_->frame().bottom()});
    // Where not all entries have room, the first ones show.
    const double entriesInView = std::min(maxScrollOffset_, area.height() - area.top());
    // A page that was pulled down stays so: at -area.top() the avatar's band exactly fills the
    // free area.
    scrollView_->setContentOffset({0, isPulledDown ? -area.top() : entriesInView});
}

void MyHomeController::addUserInfoViews() {
    imageAvatar_ = scrollView_->add<UserAvatarView>({}, QStringLiteral("sidebar_avatar_default.png"));
    imageAvatar_->tapped = {weak(this), [this] { userClicked(); }};
    // Another name has another width, so the button is fitted again and not just retitled.
    imageAvatar_->userChanged = {weak(this), [this] { fillUserInfos(); }};
    buttonNicknameLogin_ = scrollView_->add<UIButton>({});
    buttonNicknameLogin_->titleLabel().setFont(systemFont(15));
    buttonNicknameLogin_->setCornerRadius(13);
    buttonNicknameLogin_->addTarget(weak(this), [this](UIControl &) { userClicked(); });
}

void MyHomeController::fillUserInfos() {
    const auto name = UserAvatarView::nickNameOr(Bundle::text(QStringLiteral("Login Or Register")));
    const auto corner = imageAvatar_->frame().topLeft() + QPointF(73, 17);
    const double width = textSize(name, buttonNicknameLogin_->titleLabel().font()).width() + 40;
    buttonNicknameLogin_->setTitle(name);
    // The name begins at x 93 (20 + 73). In an area 320 wide, that leaves 215, or 95 when the
    // control, 120 wide, stands in the same row. A text 100 wide asks for 140 and is cut to 95
    // there.
    const double room = freeArea().width() - corner.x() - 12;
    buttonNicknameLogin_->setFrame(
        {corner,
         QSizeF(std::min(width, isBesideAvatar_ ? room - topRightControl_->bounds().width() : room), 26)});
}

// Serves both the avatar and the name button. Without a login it opens the login; otherwise it
// pushes the user's settings, if there is such a screen.
void MyHomeController::userClicked() {
    if (!RaUser::currentActiveUser().isLoggedIn())
        return ControllerUtility::popLoginController();
    if (const auto screen = sharedScreens().userSetting()) {
        screen->themeInsensitive = true;
        push(screen);
    }
}

// Two buttons, one above the other, of which the clipping shows one at a time.
void MyHomeController::addTopRightControl() {
    topRightControl_ = view()->add<UIView>({{}, TopRightControlSize});
    topRightControl_->setClipsToBounds(true);
    // Starts above the clipped area, so that the network switch shows until the first placement.
    buttonReplaceBackground_ =
        topRightControl_->add<UIButton>({{0, -TopRightControlSize.height()}, TopRightControlSize});
    buttonReplaceBackground_->addTarget(weak(this),
                                        [this](UIControl &) { push(sharedScreens().backgrounds()); });
    buttonNetEnabledOnlyWhenWifi_ = topRightControl_->add<NetworkSwitch>({{}, TopRightControlSize});
    RaNetworkSwitcher::shared().setDelegate(weak(this));
}

// In a window that lies, it would stand on the first entry: there both buttons go into the avatar's row.
void MyHomeController::placeTopRightControl(const QRectF &area) {
    const auto [width, height] = std::pair(TopRightControlSize.width(), TopRightControlSize.height());
    // The control needs 30 above the entries when they are scrolled up. An area 300 high with
    // entries of 280 leaves 20, so the buttons move beside the avatar.
    isBesideAvatar_ = area.height() - entries_->frame().height() < height;
    if (!isBesideAvatar_) {
        // Adding it to the other parent moves it: in view() it stays put while the page scrolls,
        // in scrollView_ it travels with the avatar. The 65 is the control's width of 56 plus a
        // margin of 9.
        view()->addSubview(topRightControl_);
        topRightControl_->setFrame({area.topRight() + QPointF(-65, 8), TopRightControlSize});
        placeTopRightButtons();
        return;
    }
    scrollView_->addSubview(topRightControl_);
    constexpr double Gap = 8;
    // Now wide enough for both buttons, 56 + 8 + 56 = 120, and again 9 short of the right edge.
    // The clipping therefore hides neither.
    topRightControl_->setFrame({area.width() - 9 - 2 * width - Gap, imageAvatar_->center().y() - height / 2,
                                2 * width + Gap, height});
    buttonReplaceBackground_->setFrame({{}, TopRightControlSize});
    buttonNetEnabledOnlyWhenWifi_->setFrame({{width + Gap, 0}, TopRightControlSize});
}

void MyHomeController::placeTopRightButtons() {
    const double step = TopRightControlSize.height() + 2; // so that no rounding lets the other one peek out
    // Pulled down, the background button is at 0 and the switch at 32, outside the clipped height
    // of 30. Scrolled up, they are at -32 and 0.
    const double y = scrollView_->contentOffset().y() <= 0 ? 0 : -step;
    buttonReplaceBackground_->setFrame({{0, y}, TopRightControlSize});
    buttonNetEnabledOnlyWhenWifi_->setFrame({{0, y + step}, TopRightControlSize});
}

void MyHomeController::changedTopRighButton() {
    // The button's position is the only record of which one shows. The exact comparison works
    // because placeTopRightButtons() sets either 0 or -32. Beside the avatar both are visible and
    // nothing is swapped.
    const bool showsBackground = buttonReplaceBackground_->frame().y() == 0;
    if (!isBesideAvatar_ && showsBackground != (scrollView_->contentOffset().y() <= 0))
        UIView::animate(0.3, [this] { placeTopRightButtons(); });
}

void MyHomeController::trunOnNetworkSwitcher(RaNetworkSwitcher &) {
    MyHomeStatCollector::startWifiOnly();
}

void MyHomeController::trunOffNetworkSwitcher(RaNetworkSwitcher &) {
    MyHomeStatCollector::stopWifiOnly();
}

void MyHomeController::didScroll(UIScrollView &view) {
    // The entries never leave the foot of the page.
    if (view.contentOffset().y() > maxScrollOffset_)
        return view.setContentOffset({0, maxScrollOffset_});
    applyBlur();
    // During a drag the swap waits for didEndDragging(), so the buttons don't flip back and forth
    // under the finger.
    if (!view.isDragging()) // scrolling by the wheel reports no end
        changedTopRighButton();
}

void MyHomeController::didEndDragging(UIScrollView &, bool) {
    changedTopRighButton();
}

void MyHomeController::reloadViewWhenThemeChanged() {
    NBaseFrameController::reloadViewWhenThemeChanged();
    entries_->loadThemeElements();
    loadMyHomeThemeElements();
}

void MyHomeController::loadMyHomeThemeElements() {
    const auto theme = currentTheme();
    const auto &panel = theme->homePanel();
    buttonNetEnabledOnlyWhenWifi_->setImageOn(panel.wifiOnImage(), panel.wifiOffImage());
    buttonReplaceBackground_->setImage(panel.changeBackgroundImage());
    buttonReplaceBackground_->setImage(panel.changeBackgroundHighlighImage(), ControlState::Highlighted);
    buttonNicknameLogin_->setBackground(panel.backgroundColor().normalColor);
    buttonNicknameLogin_->setTitleColor(panel.titleTextColor().normalColor);
    buttonNicknameLogin_->setTitleColor(panel.titleTextColor().highlightColor, ControlState::Highlighted);
    imageAvatar_->setBorder(2, panel.avatarFrameColor());
    canvasView()->setBackground({});
    loadOwnBackground();
}

void MyHomeController::loadOwnBackground() {
    // When the skin has one background for all pages, this page drops its own view. Clearing the
    // member also makes applyBlur() skip it.
    if (currentTheme()->backgroundForAll()) {
        if (backgroundView_)
            std::exchange(backgroundView_, nullptr)->removeFromSuperview();
        return;
    }
    if (!backgroundView_) {
        backgroundView_ = make<OverlappingImageView>(canvasView()->bounds());
        backgroundView_->setAutoresizing(Flexible::Width | Flexible::Height);
        backgroundView_->belowImageView().setContentMode(ContentMode::Fill);
        backgroundView_->aboveImageView().setContentMode(ContentMode::Fill);
        // At index 0 it lies beneath the rest of the canvas. It is made once and then only gets
        // new pictures.
        canvasView()->insertSubview(backgroundView_, 0);
    }
    const auto picture = ThemeManage::shared().backgroundImage();
    backgroundView_->belowImageView().setImage(picture);
    // The picture is captured by value, because the blurring may run after this method has
    // returned.
    backgroundView_->aboveImageView().setImageLater(
        [picture] { return blurryImageWithBlurLevel(picture, HomeBlurLevel); });
    applyBlur();
}

void MyHomeController::applyBlur() {
    // The alpha is the share of the way scrolled: 118 of 236 gives 0.5, and a negative offset
    // gives 0, the sharp picture alone. The check for a positive limit keeps the division from
    // meeting zero before the first layout or when the entries are no higher than the top inset.
    if (backgroundView_ && maxScrollOffset_ > 0)
        backgroundView_->aboveImageView().setAlpha(
            std::clamp(scrollView_->contentOffset().y() / maxScrollOffset_, 0.0, 1.0));
}
