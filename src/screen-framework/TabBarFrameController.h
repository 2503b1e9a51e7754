#pragma once

#include "platform/ui/scrolling/UIScrollView.h"
#include "screen-framework/NBaseFrameController.h"
#include "screen-framework/NTabBar.h"

// A screen of pages side by side under a tab bar. Only the current page is told that it appears, and one that
// a finger pulls in beside it; a page is asked for its content when it is first seen. In viewDidLoad a
// subclass calls setTabBarAsDefault and setViewControllers. The swipe that closes the screen works on the
// first tab only.
class TabBarFrameController : public NBaseFrameController,
                              public NTabBarDataSource,
                              public UIScrollViewDelegate,
                              public TabBarScrollViewSynchronizer {
public:
    bool synchronizeTabBarScrollView =
        false; // the bar's title view scrolls away with the current page's list

    void setTabBarAsDefault();
    const std::shared_ptr<NTabBar> &tabBar() const { return tabBar_; }
    void setTabBar(std::shared_ptr<NTabBar> bar);
    void configDefaultTabBar(); // its colours
    virtual double indicatorWidth() const { return 0; }

    const std::vector<ScreenPtr> &viewControllers() const { return pages_; }
    void setViewControllers(std::vector<ScreenPtr> pages);
    ScreenPtr currentViewController() const;
    int curTabIdx() const { return curTabIdx_; }
    void scrollToTabId(int index); // without animation
    void enableScrollOnScrollView(bool enabled);
    UIScrollView &contentScrollView() const { return *pager_; }

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    void viewDidRotateTo(Orientation orientation) override;
    void reloadViewWhenThemeChanged() override;
    void setIgnoreHeaderView(bool ignore) override; // the tabs stay, their title view goes
    void resetSidebarGestureEnabled() override;
    void gestureBegan() override;
    void gestureEnd() override;
    void titleLabelClicked() override;
    void scrollScrolledViewTo(QPointF offset) override; // every page but the current one

    void didScroll(UIScrollView &view) override;
    void didEndDragging(UIScrollView &view, bool willDecelerate) override;
    void didEndDecelerating(UIScrollView &view) override;
    void synchronizedScrollViewDidScroll(UIScrollView &list) override;

protected:
    std::vector<ControllerPtr> heldScreens() const override { return {pages_.begin(), pages_.end()}; }
    bool shows(UIViewController &page) const override;
    bool isAtRest() const override { return !isPulled_; }
    void setNeedSetCanvasFrame() override;
    void setNeedSetContentInset() override;
    void installNavigationBar(const std::shared_ptr<TVNavigationBar> &bar) override;
    bool veilsBackgroundPicture() const override { return false; } // its pages do
    bool swipeMayClose() const override;

private:
    void tabTapped(int index);
    void changeTab(int index);
    void followPager();
    void layOutPages();
    void scrollToPage(int index, bool animated);
    int pageCount() const { return static_cast<int>(pages_.size()); }

    std::shared_ptr<NTabBar> tabBar_;
    std::shared_ptr<UIScrollView> pager_;
    std::vector<ScreenPtr> pages_;
    int curTabIdx_ = 0;
    bool isPulled_ = false; // out of their place, by hand, and no other tab is chosen yet
    bool pagingIsEnabled_ = true;
};
