#pragma once

#include "screen-framework/TabBarFrameController.h"

class MenuButton;

// The phone's first screen: the tabs for searching, the user's own music, online music and the music circle,
// with the mini player bar at its foot and the side bar behind it.
class NMainFrameController : public TabBarFrameController {
public:
    Deferred<> didFirstAppear; // in front: the second stage of the start; the main frame's notice follows it

    bool hasAppeared() const { return hasAppeared_; }
    const std::shared_ptr<MenuButton> &livelyButton() const { return livelyButton_; } // opens the side bar
    void controllerDidWantToTapLivelyButton(NRaBaseViewController &guide);

    QString statModule() const override;
    NavigationItemPtr navigationBarDescription() override { return nullptr; }
    int numberOfTabs() const override;
    TabBarButtonDescription cellForIndex(int index) const override;
    double desiredTabBarWidth() const override;

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    void reloadViewWhenThemeChanged() override;

private:
    void addSideBar();
    void addPages();
    void loadThemeElements();
    void dressForSideBar();

    std::shared_ptr<MenuButton> livelyButton_;
    bool hasAppeared_ = false;
};
