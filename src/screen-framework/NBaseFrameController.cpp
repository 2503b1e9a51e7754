/*
 * Builds a screen from a canvas holding a content view, with a header and a footer laid over it,
 * and keeps frames, insets, background and status bar in step with layout and skin. A new canvas
 * frame passes through applyCanvasFrame to setNeedSetCanvasFrame and on to setNeedSetContentInset,
 * which places the bars; new insets or bars enter at that last step. Skin notices run
 * loadBackground and then reloadViewWhenThemeChanged. The views exist from viewDidLoad on, so the
 * frame and inset setters store their value and lay out once canvasView_ is there.
 */
#include "screen-framework/NBaseFrameController.h"

#include "platform/ui/controllers/UIPopoverController.h"
#include "platform/ui/controls/TextEditing.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/views/UIImageView.h"
#include "playback/player/PlayerNotices.h"
#include "screen-framework/MusicPlayerSlide.h"
#include "screen-framework/NBaseNavigationController.h"
#include "screen-framework/SidebarSlide.h"
#include "screen-framework/Slide.h"
#include "screen-framework/TabBarFrameController.h"
#include "themes/ThemeManage.h"
#include "ui-kit/bars/TVNavigationBar.h"
#include "ui-kit/cells/OverlappingImageView.h"
#include "ui-kit/scrolling/ContentLoadState.h"
#include "ui-kit/scrolling/RaPullState.h"

namespace {

constexpr int ContentViewTag = 1026;
constexpr Flexibles Filling = Flexible::Width | Flexible::Height;

double heightOf(const ViewPtr &bar) {
    return bar ? bar->frame().height() : 0;
}

// So that the arrow is of a piece with the screen.
void colorPopover(const NBaseFrameController &screen) {
    if (const auto popover = screen.sharedPopoverController())
        popover->setColor(screen.colors().ground);
}

} // namespace

void NBaseFrameController::viewDidLoad() {
    // The canvas is created with canvasFrame_, so a screen without a frame of its own takes the
    // view's bounds first.
    if (canvasFillsView_)
        canvasFrame_ = view()->bounds();
    canvasView_ = view()->add<UIView>(canvasFrame_);
    setLoadStateThemeInsensitive(*canvasView_, themeInsensitive);
    contentView_ = canvasView_->add<UIView>(canvasView_->bounds());
    contentView_->setAutoresizing(Filling);
    contentView_->setTag(ContentViewTag);
    NRaBaseViewController::viewDidLoad();
    // This needs the canvas: without canvasView_ loadNavigationBar makes no bar.
    loadNavigationBar();
    loadBackground();
    if (nonInbuilt) {
        disableLeftTranslate = true;
        setEnableGesture(true);
    }
    // The callbacks capture a bare this, so their observations are kept in skin_, a member that
    // goes with the screen.
    skin_.push_back(Notices::kNotificationBackgroundChanged.observe([this] {
        if (backgroundImageView_)
            loadBackground();
    }));
    skin_.push_back(Notices::kNotificationSkinChanged.observe([this] {
        if (themeInsensitive)
            return;
        // The background comes first, so that an override of reloadViewWhenThemeChanged colours
        // its views over the new ground.
        loadBackground();
        reloadViewWhenThemeChanged();
    }));
}

// A width or height below 1 stands for no frame: {0, 0, 320, 0} makes the canvas fill the view.
// Before the view loads such a frame is merely stored, and viewDidLoad replaces it with the
// bounds.
void NBaseFrameController::setCanvasFrame(const QRectF &frame) {
    canvasFillsView_ = frame.width() < 1 || frame.height() < 1;
    applyCanvasFrame(canvasFillsView_ && isViewLoaded() ? view()->bounds() : frame);
}

void NBaseFrameController::applyCanvasFrame(const QRectF &frame) {
    // The exchange stores the frame even when there is no canvas yet, and yields the old one, so
    // that a layout pass with an unchanged size doesn't lay everything out again.
    if (std::exchange(canvasFrame_, frame) != frame && canvasView_)
        setNeedSetCanvasFrame();
}

void NBaseFrameController::viewDidLayoutSubviews() {
    if (canvasFillsView_)
        applyCanvasFrame(view()->bounds());
    if (playerSlide_)
        playerSlide_->hostDidLayout();
}

void NBaseFrameController::setNeedSetCanvasFrame() {
    setUntransformedFrame(*canvasView_, canvasFrame_);
    // The width of the bars and the place of the footer follow from the canvas size, so they are
    // laid out after it.
    setNeedSetContentInset();
}

void NBaseFrameController::setContentInsets(const QMarginsF &insets) {
    if (std::exchange(contentInsets_, insets) != insets && canvasView_)
        setNeedSetContentInset();
}

// The header starts below the top inset and the footer ends above the bottom one. On a canvas 568
// high, with a top inset of 20, a header of 64, no bottom inset and a footer of 51, the header
// lies at y = 20 and the footer at 568 - 51 = 517, while barInsets() gives 84 and 51.
void NBaseFrameController::setNeedSetContentInset() {
    const auto place = [this](const ViewPtr &bar, double y) {
        if (bar)
            bar->setFrame({0, y, canvasFrame_.width(), heightOf(bar)});
    };
    place(headerView_, contentInsets_.top());
    place(footerView_, canvasFrame_.height() - barInsets().bottom());
}

QMarginsF NBaseFrameController::barInsets() const {
    return contentInsets_ + QMarginsF(0, heightOf(headerView_), 0, heightOf(footerView_));
}

void NBaseFrameController::viewDidRotateTo(Orientation) {
    if (canvasView_)
        setNeedSetContentInset();
}

void NBaseFrameController::setContentView(ViewPtr view) {
    if (view == contentView_)
        return;
    // The new view goes in directly below the old one before that is removed, which keeps its
    // place above the background picture and under the bars. This needs a loaded screen, since
    // both the canvas and the old view are used unchecked.
    canvasView_->insertSubviewBelow(view, *contentView_);
    std::exchange(contentView_, std::move(view))->removeFromSuperview();
    // gestureTargetView() answers contentView_, which has just changed.
    reloadGestureTargetView();
}

void NBaseFrameController::setHeaderView(ViewPtr view) {
    replaceBar(headerView_, std::move(view));
}

void NBaseFrameController::setFooterView(ViewPtr view) {
    // Another footer, or none, ends the mini player: its slide was built on the bar and is dropped
    // before it.
    if (view != playerBar_) {
        playerSlide_.reset();
        playerBar_.reset();
    }
    replaceBar(footerView_, std::move(view));
}

// Works on headerView_ or footerView_ through the reference. A null view clears the place, and the
// layout still runs because the insets have shrunk; a view that isn't null needs the canvas to be
// there.
void NBaseFrameController::replaceBar(ViewPtr &place, ViewPtr view) {
    if (view == place)
        return;
    if (place)
        place->removeFromSuperview();
    place = std::move(view);
    if (place)
        canvasView_->addSubview(place);
    setNeedSetContentInset();
}

void NBaseFrameController::setIgnoreHeaderView(bool ignore) {
    ignoreHeaderView_ = ignore;
    // A tab bar in the header's place stays even when the header is ignored.
    if (ignore && headerView_ && !dynamic_cast<NTabBar *>(headerView_.get()))
        setHeaderView(nullptr);
}

void NBaseFrameController::setIgnoreFooterView(bool ignore) {
    ignoreFooterView_ = ignore;
    if (ignore)
        setFooterView(nullptr);
}

void NBaseFrameController::loadBackground() {
    const auto theme = currentTheme();
    // A page inside a tabbed screen shows no picture of its own.
    const bool showsPicture = !themeInsensitive && theme->backgroundForAll() && !tabBarController();
    // Under a picture the ground is solid, which spares the painting of all that lies behind the screen.
    canvasView_->setBackground(themeInsensitive ? QColor(Qt::white)
                               : showsPicture   ? colors().ground
                                                : theme->backgroundColor());
    if (!showsPicture) {
        // The member becomes null too, which tells the observer of background changes that this
        // screen has no picture to renew.
        if (backgroundImageView_)
            std::exchange(backgroundImageView_, nullptr)->removeFromSuperview();
        return;
    }
    if (!backgroundImageView_) {
        backgroundImageView_ = make<OverlappingImageView>(canvasView_->bounds());
        backgroundImageView_->setAutoresizing(Filling);
        backgroundImageView_->setClipsToBounds(true);
        // Index 0 puts the picture behind the content view and the bars.
        canvasView_->insertSubview(backgroundImageView_, 0);
    }
    backgroundImageView_->belowImageView().setContentMode(ContentMode::Fill);
    backgroundImageView_->belowImageView().setImage(ThemeManage::shared().backgroundImage());
    if (veilsBackgroundPicture())
        backgroundImageView_->aboveImageView().setBackground(theme->backgroundColor());
}

void NBaseFrameController::reloadViewWhenThemeChanged() {
    reloadNavigationBar();
    loadThemeElementsForLoadStateView(*contentView_);
    if (playerBar_)
        playerBar_->loadThemElements();
    // A screen out of sight stops here, since the status bar belongs to the whole application. It
    // catches up in viewWillAppear and viewDidAppear.
    if (!isShown())
        return;
    showStatusBarStyle();
    colorPopover(*this);
}

void NBaseFrameController::showStatusBarStyle() {
    if (nonInbuilt && !sharedPopoverController())
        Application::setStatusBarStyle(themeInsensitive ? Application::StatusBarStyle::Dark
                                                        : currentTheme()->statusBarStyle());
}

void NBaseFrameController::addPlayStateNotification() {
    // Clearing first lets this be called again without a notice arriving twice.
    playState_.clear();
    playState_.push_back(Notices::PlayStatusChanged.observe([this] { playbackStatusChanged(); }));
    playState_.push_back(Notices::PlayItemChanged.observe([this] { playItemChanged(); }));
}

void NBaseFrameController::viewWillAppear(bool animated) {
    NRaBaseViewController::viewWillAppear(animated);
    showNavigationItem(); // its back arrow works while it still slides in
    colorPopover(*this);
    if (playerBar_)
        playerBar_->startPlayerBarProgressTimer();
}

void NBaseFrameController::viewDidAppear(bool animated) {
    NRaBaseViewController::viewDidAppear(animated);
    showStatusBarStyle();
    // A bar shared with other screens takes the item from the one in front, which this screen may
    // not have been in viewWillAppear.
    showNavigationItem();
}

void NBaseFrameController::viewDidDisappear(bool animated) {
    NRaBaseViewController::viewDidDisappear(animated);
    if (playerBar_)
        playerBar_->stopPlayerBarProgressTimer();
}

void NBaseFrameController::closeMyself() {
    ScreenPtr screen = std::static_pointer_cast<NRaBaseViewController>(shared_from_this());
    // A page of a tabbed screen closes the outermost tab controller around it, as that is what the
    // navigation stack is asked to pop.
    while (const auto tabs = std::static_pointer_cast<NRaBaseViewController>(screen->tabBarController()))
        screen = tabs;
    const auto stack = sharedNavigationController();
    const auto popover = sharedPopoverController();
    // The root of a stack can't be popped, so it closes its popover or, failing that, dismisses
    // itself, unless it has presented another screen.
    if (stack && screen != stack->rootViewController())
        stack->popViewController(*screen, true);
    else if (popover)
        popover->dismiss(true);
    else if (!presentedViewController())
        dismiss(true);
}

bool NBaseFrameController::escapePressed() {
    const auto stack = sharedNavigationController();
    if (TextEditing::isIn(*view()))
        TextEditing::endCurrent();
    else if (sidebarSlide_ && sidebarSlide_->isOpen())
        sidebarSlide_->hideSidebar();
    else if (endEditMode())
        return true;
    else if (stack && stack->canPopViewControllers() && !sharedPopoverController())
        closeMyself();
    else
        return NRaBaseViewController::escapePressed();
    return true;
}

// The left and right insets stay the scroll view's own; only top and bottom are replaced.
void NBaseFrameController::keepClear(UIScrollView &view, const QMarginsF &insets) {
    const auto own = view.contentInset();
    RaPullState::of(view).setBaseContentInsets({own.left(), insets.top(), own.right(), insets.bottom()});
    view.setIndicatorInset({0, insets.top(), 0, insets.bottom()});
}
