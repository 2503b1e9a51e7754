/*
 * Lays pages side by side in a paging scroll view and keeps curTabIdx_, the bar's selected tab and
 * the scroll offset in step. Taps, scrollToTabId() and the end of a drag meet in changeTab(),
 * which moves the index, hands the scroll synchronizer from the old page to the new one and has
 * the shown pages settled again. isPulled_ tells a drag by hand from a scroll by code, and shows()
 * and isAtRest() build on it. The pager is made in viewDidLoad(), which must run before a bar or
 * pages are set.
 */
#include "screen-framework/TabBarFrameController.h"

#include "platform/ui/window/StatusBar.h"
#include "screen-framework/SidebarSlide.h"
#include "themes/ThemeManage.h"
#include "ui-kit/bars/BlurredBackgroundView.h"
#include "ui-kit/bars/TVNavigationBar.h"

namespace {

constexpr double TabBarHeight = 32;

// Of a tab bar: how far its title view has gone with the list.
struct ScrolledAway {
    // Kept with the bar, so that setNeedSetContentInset() can shift the frame again by what
    // synchronizedScrollViewDidScroll() last took away.
    double points = 0;
};

} // namespace

void TabBarFrameController::viewDidLoad() {
    NBaseFrameController::viewDidLoad();
    pager_ = make<UIScrollView>(contentView()->frame());
    pager_->setAutoresizing(Flexible::Width | Flexible::Height);
    pager_->setPaging(true);
    pager_->setDirectionLock(true);
    pager_->setBounces(false);
    pager_->setShowsIndicators(false, false);
    pager_->setDelegate(weak(this));
    setContentView(pager_);
}

void TabBarFrameController::setTabBarAsDefault() {
    const auto bar = make<NTabBar>({0, 0, canvasFrame().width(), TabBarHeight});
    bar->setIndicatorWidth(indicatorWidth());
    bar->setDataSource(weak(this));
    setTabBar(bar);
    configDefaultTabBar();
}

void TabBarFrameController::setTabBar(std::shared_ptr<NTabBar> bar) {
    // The new bar is stored before loadNavigationBar() runs below, since installNavigationBar()
    // needs it. Setting the same bar again changes nothing.
    if (std::exchange(tabBar_, bar) == bar || !bar)
        return;
    bar->didSelectIndex = {weak(this), [this](int index) { tabTapped(index); }};
    curTabIdx_ = bar->selectedIndex();
    setHeaderView(bar);
    loadNavigationBar();
    layOutPages();
    resetSidebarGestureEnabled();
}

void TabBarFrameController::installNavigationBar(const std::shared_ptr<TVNavigationBar> &bar) {
    if (!tabBar_ || tabBar_->titleView())
        return;
    tabBar_->setTitleView(bar);
    setNeedSetContentInset();
}

void TabBarFrameController::setIgnoreHeaderView(bool ignore) {
    NBaseFrameController::setIgnoreHeaderView(ignore);
    if (!ignore || !tabBar_)
        return;
    tabBar_->setTitleView(nullptr);
    setNeedSetContentInset();
}

void TabBarFrameController::configDefaultTabBar() {
    if (!tabBar_)
        return;
    if (themeInsensitive) {
        tabBar_->setTabTitleColors(QColor(204, 231, 242), Qt::white);
        tabBar_->setIndicator(QColor(177, 227, 255));
        return tabBar_->setBarBackground(QColor(53, 108, 128));
    }
    const auto theme = currentTheme();
    const auto &panel = theme->subBarPanel();
    tabBar_->setTabTitleColors(panel.titleTextColor().normalColor, panel.titleTextColor().highlightColor);
    tabBar_->setIndicator(panel.indicatorColor(), panel.indicatorImage());
    tabBar_->setBarBackground(panel.backgroundColor().normalColor, panel.backgroundImage());
    tabBar_->backgroundView().setImageContentMode(ContentMode::Stretch);
}

void TabBarFrameController::reloadViewWhenThemeChanged() {
    NBaseFrameController::reloadViewWhenThemeChanged();
    configDefaultTabBar();
    // The new description has none of the current page's buttons yet.
    if (const auto page = std::dynamic_pointer_cast<NBaseFrameController>(currentViewController()))
        page->loadNavigationBar();
}

void TabBarFrameController::setViewControllers(std::vector<ScreenPtr> pages) {
    // Has the view loaded first, because the pager used below is made in viewDidLoad().
    view();
    for (const auto &page : std::exchange(pages_, std::move(pages)))
        page->view()->removeFromSuperview();
    for (const auto &page : pages_) {
        page->setTabBarController(weak(this));
        // A page that ignores themes by itself keeps doing so under a screen that follows them.
        page->themeInsensitive |= themeInsensitive;
        page->setStatModule(statModule());
    }
    setNeedSetContentInset();
    layOutPages();
    for (const auto &page : pages_)
        pager_->addSubview(page->view());
    resetSidebarGestureEnabled();
}

ScreenPtr TabBarFrameController::currentViewController() const {
    // Null while there are no pages, as when the bar is set before them, so callers that may run
    // then check the result.
    return curTabIdx_ < pageCount() ? pages_[static_cast<std::size_t>(curTabIdx_)] : nullptr;
}

void TabBarFrameController::setNeedSetContentInset() {
    NBaseFrameController::setNeedSetContentInset();
    // With 30 points scrolled away the bar goes up by 30 again, so a new layout doesn't bring the
    // title view back.
    if (tabBar_ && tabBar_ == headerView() && tabBar_->titleView())
        tabBar_->setFrame(tabBar_->frame().translated(0, -tabBar_->attached<ScrolledAway>().points));
    for (const auto &page : pages_)
        if (auto *base = dynamic_cast<NBaseFrameController *>(page.get())) {
            const auto own = base->contentInsets();
            // The bars decide top and bottom; a page's own left and right insets stay.
            base->setContentInsets({own.left(), barInsets().top(), own.right(), barInsets().bottom()});
        }
}

void TabBarFrameController::setNeedSetCanvasFrame() {
    NBaseFrameController::setNeedSetCanvasFrame();
    layOutPages();
}

void TabBarFrameController::layOutPages() {
    const auto size = pager_->bounds().size();
    double x = 0;
    for (const auto &page : pages_) {
        if (auto *base = dynamic_cast<NBaseFrameController *>(page.get()))
            base->setCanvasFrame({{}, size});
        // The exchange gives the old x and moves on by one page: at a width of 320 the pages begin
        // at 0, 320 and 640, and x ends as the content's width, 960.
        page->view()->setFrame({{std::exchange(x, x + size.width()), 0}, size});
    }
    pager_->setContentSize({x, size.height()});
    // The offset depends on the width: the third page lies at 640 when pages are 320 wide, but at
    // 960 when they are 480 wide.
    scrollToPage(curTabIdx_, false);
}

void TabBarFrameController::scrollToPage(int index, bool animated) {
    pager_->setContentOffset({index * pager_->bounds().width(), 0}, animated);
}

void TabBarFrameController::tabTapped(int index) {
    // While the pages are pulled aside, a tap on the current tab goes on and scrolls its page back
    // into place instead.
    if (index == curTabIdx_ && !isPulled_)
        return titleLabelClicked();
    if (index >= pageCount())
        return;
    pager_->setScrollEnabled(false); // another finger may drag the pages
    pager_->setScrollEnabled(pagingIsEnabled_);
    // A distant page slides in from its neighbour, not past all that lie between.
    if (std::abs(index - curTabIdx_) > 1)
        scrollToPage(index > curTabIdx_ ? index - 1 : index + 1, false);
    // From tab 0 to tab 3 the pager has jumped to page 2 by now, and only the last step is
    // animated.
    scrollToPage(index, true);
    changeTab(index);
}

void TabBarFrameController::scrollToTabId(int index) {
    if (index < 0 || index >= pageCount() || index == curTabIdx_)
        return;
    scrollToPage(index, false);
    changeTab(index);
}

void TabBarFrameController::changeTab(int index) {
    if (index != curTabIdx_) {
        const auto leaving = currentViewController();
        // The index moves before shareSight(), because shows() compares each page with the current
        // one. The leaving page is used without a check, so there must be a current page when the
        // index changes.
        curTabIdx_ = index;
        const auto coming = currentViewController();
        if (tabBar_)
            tabBar_->setSelectedIndex(index);
        isPulled_ = false;
        shareSight();
        leaving->setScrollViewSynchronizer({});
        coming->setScrollViewSynchronizer(weak(this));
        resetSidebarGestureEnabled();
    }
    followPager();
}

void TabBarFrameController::followPager() {
    const bool isInPlace = pager_->contentOffset().x() == curTabIdx_ * pager_->bounds().width();
    // Only a finger sets this. Let go at offset 100 on the first tab, the pages count as pulled
    // until the offset is 0 again or changeTab() picks another tab; a scroll by code doesn't
    // count.
    isPulled_ = pager_->isDragging() || (isPulled_ && !isInPlace);
    shareSight();
}

// A page that a finger pulls in beside the current one stays until the finger lets go: that may move to and
// fro, and a page asks a service as it appears.
bool TabBarFrameController::shows(UIViewController &page) const {
    return &page == currentViewController().get() ||
           (isPulled_ &&
            (page.isShown() || (pager_->isDragging() && page.view()->frame().intersects(pager_->bounds()))));
}

void TabBarFrameController::didScroll(UIScrollView &view) {
    const double width = view.bounds().width();
    if (&view != pager_.get() || width <= 0)
        return;
    if (tabBar_)
        tabBar_->offsetIndicator(view.contentOffset().x() / width);
    followPager();
}

void TabBarFrameController::didEndDragging(UIScrollView &view, bool) {
    // The tab nearest at the moment of letting go is chosen at once. If the pager then glides on
    // to another page, the call at the end of the glide changes it again.
    didEndDecelerating(view);
}

void TabBarFrameController::didEndDecelerating(UIScrollView &view) {
    if (&view == pager_.get() && !pages_.empty())
        changeTab(std::clamp(qRound(view.contentOffset().x() / view.bounds().width()), 0, pageCount() - 1));
}

// Elsewhere than on the first tab a swipe to the right turns the page.
bool TabBarFrameController::swipeMayClose() const {
    return pagingIsEnabled_ && curTabIdx_ == 0;
}

void TabBarFrameController::resetSidebarGestureEnabled() {
    if (const auto &slide = sidebarSlide())
        slide->drag()->setEnabled(slide->isOpen() || curTabIdx_ == pageCount() - 1);
}

void TabBarFrameController::enableScrollOnScrollView(bool enabled) {
    pagingIsEnabled_ = enabled;
    pager_->setScrollEnabled(enabled);
}

void TabBarFrameController::gestureBegan() {
    // The pager must hold still while the sidebar is dragged; gestureEnd() gives back the state in
    // pagingIsEnabled_, which may be off.
    pager_->setScrollEnabled(false);
    if (const auto page = currentViewController())
        page->gestureBegan();
}

void TabBarFrameController::gestureEnd() {
    pager_->setScrollEnabled(pagingIsEnabled_);
    if (const auto page = currentViewController())
        page->gestureEnd();
}

void TabBarFrameController::titleLabelClicked() {
    if (const auto page = currentViewController())
        page->titleLabelClicked();
}

void TabBarFrameController::scrollScrolledViewTo(QPointF offset) {
    for (const auto &page : pages_)
        if (page != currentViewController())
            page->scrollScrolledViewTo(offset);
}

void TabBarFrameController::synchronizedScrollViewDidScroll(UIScrollView &list) {
    // Without a title view nothing gives way, and each list keeps its own place.
    if (!synchronizeTabBarScrollView || !tabBar_ || !tabBar_->titleView())
        return;
    const double rest = -list.contentInset().top();
    // The tabs stay below the status bar, behind which only the navigation bar's ground remains.
    const double clock = defaultHeaderStyle == HeaderStyle::UnderStatusBar
                             ? std::max(0.0, StatusBar::Height - contentInsets().top())
                             : 0;
    // At least 1, as the alpha below divides by it.
    const double way = std::max(1.0, tabBar_->titleView()->frame().height() - clock);
    // With a top inset of 84 the list rests at -84. At -62 it has gone 22 points; if the way is
    // 44, the bar sits 22 higher and the title's parts are at half alpha.
    const double gone = std::clamp(list.contentOffset().y() - rest, 0.0, way);
    auto frame = tabBar_->frame();
    frame.moveTop(contentInsets().top() - gone);
    // Once the title view is fully gone, further scrolling ends here, so the other lists aren't
    // moved any more.
    if (frame == tabBar_->frame())
        return;
    tabBar_->setFrame(frame);
    tabBar_->attached<ScrolledAway>().points = gone;
    for (const auto &part : tabBar_->titleView()->subviews())
        if (!dynamic_cast<BlurredBackgroundView *>(part.get()))
            part->setAlpha(1 - gone / way);
    // The other lists follow by the same distance, so that their tops still meet the bar when
    // their tab is chosen.
    scrollScrolledViewTo({0, rest + gone});
}

void TabBarFrameController::viewDidAppear(bool animated) {
    NBaseFrameController::viewDidAppear(animated);
    // The first page becomes current without passing through changeTab(), so it gets its
    // synchronizer here.
    if (const auto page = currentViewController())
        page->setScrollViewSynchronizer(weak(this));
    resetSidebarGestureEnabled();
}

void TabBarFrameController::viewDidRotateTo(Orientation orientation) {
    NBaseFrameController::viewDidRotateTo(orientation);
    for (const auto &page : pages_)
        page->viewDidRotateTo(orientation);
}
