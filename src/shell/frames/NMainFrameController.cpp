/*
 * Sets up the phone's main tabs, their pages, the side bar and the button that opens it. One table
 * gives each tab its title and its name for statistics, and the pages are made in the same order.
 * The colours depend on both the theme and the side bar, so loading, a new theme, a toggle of the
 * side bar and each appearance all end in dressForSideBar(). The first appearance also announces
 * itself, once.
 */
#include "shell/frames/NMainFrameController.h"

#include "platform/core/Bundle.h"
#include "platform/ui/controls/MenuButton.h"
#include "platform/ui/window/StatusBar.h"
#include "screen-framework/NBaseNavigationController.h"
#include "screen-framework/SharedScreens.h"
#include "screen-framework/SidebarSlide.h"
#include "shell/frames/FrameNotices.h"
#include "shell/frames/MyHomeController.h"
#include "shell/frames/SideBarViewController.h"
#include "themes/ThemeManage.h"

namespace {

struct MainTab {
    const char *titleKey;
    const char *statModule;
};

// The order is shared with the pages in addPages() and with the two indices below. A tab that is
// moved or added must be changed in all of them.
constexpr std::array<MainTab, 4> MainTabs{
    {{"Search Note", "search"}, {"My", "my"}, {"Online", "find_music"}, {"Disc", "discovery"}}};
constexpr int MyTab = 1;
constexpr int DiscoveryTab = 3;
constexpr double MainTabHeight = 44; // and the side of the menu button

} // namespace

// The order matters: loadThemeElements() colours the tab bar, the menu button and the clock, so
// setTabBar() and addSideBar() must have run before it.
void NMainFrameController::viewDidLoad() {
    TabBarFrameController::viewDidLoad();
    const double width = canvasFrame().width();
    const auto bar = make<NTabBar>({0, 0, width, MainTabHeight});
    bar->setTabTitleFontSize(18);
    bar->setIndicatorWidth(40);
    bar->setSelectedIndex(MyTab);
    bar->setExtendBarBackgroundToEdge(true);
    bar->setTitleView(make<UIView>({0, 0, width, StatusBar::Height}));
    bar->setDataSource(weak(this));
    setTabBar(bar);
    setFooterViewAsDefault();
    addSideBar();
    loadThemeElements();
    addPages();
}

void NMainFrameController::addSideBar() {
    const auto sideBar = make<SideBarViewController>();
    sideBar->setSharedNavigationController(sharedNavigationController());
    // Runs on each toggle, whether it comes from the button or from the gesture, so the button's
    // picture follows both.
    enableSidebarGesture(sideBar).willToggle = {weak(this), [this](bool open) {
                                                    using Style = MenuButton::Style;
                                                    livelyButton_->setStyle(open ? Style::Open : Style::Menu,
                                                                            true);
                                                    dressForSideBar();
                                                }};
    // Above the canvas, so that it stays where it is while that moves aside.
    livelyButton_ = view()->add<MenuButton>(
        {view()->bounds().width() - MainTabHeight, StatusBar::Height, MainTabHeight, MainTabHeight});
    // The left margin gives way when the width changes, which keeps the button at the right edge.
    // In a view 375 wide it starts at 331.
    livelyButton_->setAutoresizing(Flexible::LeftMargin);
    livelyButton_->addTarget(weak(this), [this](UIControl &) { sidebarSlide()->toggle(); });
    canvasView()->setShadow(Qt::black, 10);
}

// Hands over one page per tab. A screen that could not be made is replaced by an empty frame
// rather than left out, or the pages after it would slip under the wrong tabs.
void NMainFrameController::addPages() {
    // The timeline takes its title from its tab, so both read the same.
    const auto timeline = sharedScreens().timeline({2, cellForIndex(DiscoveryTab).title});
    if (timeline)
        timeline->statOrigin = QStringLiteral("home");
    std::vector<ScreenPtr> pages{sharedScreens().searchHome(), make<MyHomeController>(),
                                 sharedScreens().onlineHome(), timeline};
    for (auto &page : pages)
        if (!page)
            page = make<NBaseFrameController>();
    setViewControllers(std::move(pages));
}

// The pages are not made again; only the colours and pictures of the bar and the button are
// renewed.
void NMainFrameController::reloadViewWhenThemeChanged() {
    TabBarFrameController::reloadViewWhenThemeChanged();
    loadThemeElements();
}

// These tabs stand in the place of a navigation bar, and have its colours.
void NMainFrameController::loadThemeElements() {
    const auto theme = currentTheme();
    const auto &panel = theme->topBarPanel();
    tabBar()->setTabTitleColors(panel.titleTextColor().normalColor, panel.titleTextColor().highlightColor);
    tabBar()->setIndicator(panel.indicatorColor(), panel.indicatorImage());
    tabBar()->setBarBackground(panel.backgroundColor().normalColor, panel.backgroundImage());
    // The button's lines use the theme's title colour while the side bar is closed, so they have
    // to follow a new theme too.
    dressForSideBar();
}

// The menu button and the clock stand on the side bar while it is open, which is dark in every skin.
void NMainFrameController::dressForSideBar() {
    const bool isOpen = sidebarSlide()->isOpen();
    const auto theme = currentTheme();
    const auto lines = isOpen ? StatusColors{Qt::white, {}} : theme->topBarPanel().titleTextColor();
    livelyButton_->setLineColors(lines.normalColor, lines.highlightColor);
    // The status bar belongs to the whole application. While another screen is in front it is left
    // alone, and viewDidAppear() catches up later.
    if (isShown())
        Application::setStatusBarStyle(isOpen ? Application::StatusBarStyle::Light : theme->statusBarStyle());
}

void NMainFrameController::viewDidAppear(bool animated) {
    TabBarFrameController::viewDidAppear(animated);
    dressForSideBar();
    // The flag is set before anyone is told, so hasAppeared() is already true for those who ask
    // during the callback or the notice.
    if (std::exchange(hasAppeared_, true))
        return;
    didFirstAppear();
    Notices::NotificationMainFrameAppearedFirstly.post();
}

// The guide lies over this frame, so it is taken off first, without animation, and the side bar
// then opens in plain view.
void NMainFrameController::controllerDidWantToTapLivelyButton(NRaBaseViewController &guide) {
    sharedNavigationController()->popViewController(guide, false);
    sidebarSlide()->showSidebar();
}

// Follows the selected tab: with index 1 it gives "my". The index must lie within the table, as
// at() throws otherwise.
QString NMainFrameController::statModule() const {
    return QString::fromLatin1(MainTabs.at(static_cast<std::size_t>(curTabIdx())).statModule);
}

int NMainFrameController::numberOfTabs() const {
    return MainTabs.size();
}

TabBarButtonDescription NMainFrameController::cellForIndex(int index) const {
    return {Bundle::text(QString::fromLatin1(MainTabs.at(static_cast<std::size_t>(index)).titleKey))};
}

double NMainFrameController::desiredTabBarWidth() const {
    return 70;
}
