#pragma once

#include "ui-kit/bars/TabButton.h"

class TabBar;

class TabBarDelegate {
public:
    virtual ~TabBarDelegate() = default;
    // As soon as a tab is touched. It is selected only if the delegate then says so.
    virtual void didSelectTabAtIndex(TabBar &, int index) = 0;
};

// A row of equally wide tabs on a picture.
class TabBar : public UIImageView {
public:
    using Tab = std::shared_ptr<TabButton>;

    void init() override;
    void setDelegate(std::weak_ptr<TabBarDelegate> delegate) { delegate_ = std::move(delegate); }

    const std::vector<Tab> &tabs() const { return tabs_; }
    void setTabs(std::vector<Tab> tabs);
    Tab selectedTab() const { return selectedTab_; }
    void setSelectedTab(const Tab &tab);
    void setSelectedIndex(int index); // one that it doesn't have changes nothing

    void layoutSubviews() override;

private:
    std::weak_ptr<TabBarDelegate> delegate_;
    std::vector<Tab> tabs_;
    Tab selectedTab_;
    Lifetime listening_; // to these tabs
};

// A tab bar over a content that fills the view.
class TabBarView : public UIView {
public:
    std::shared_ptr<TabBar> tabBar() const { return tabBar_; }
    void setTabBar(std::shared_ptr<TabBar> bar);
    ViewPtr contentView() const { return contentView_; }
    void setContentView(ViewPtr view);

    void layoutSubviews() override;

private:
    std::shared_ptr<TabBar> tabBar_;
    ViewPtr contentView_;
};
