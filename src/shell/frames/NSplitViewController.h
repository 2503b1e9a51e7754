#pragma once

#include "platform/core/Observation.h"
#include "platform/ui/controllers/UISplitViewController.h"
#include "screen-framework/ControllerUtility.h"

class MasterViewController;
class MusicPlayerSlide;
class NDetailsContainerViewController;
class PlayerBar;

// The pad's root: the master column and the detail area between the top bar and the player bar. The
// now-playing screen slides in over all of them. It names itself to ControllerUtility.
class NSplitViewController : public UISplitViewController, public SplitRoot {
public:
    Deferred<> didFirstAppear; // the second stage of the start; the main frame's notice follows it
    void init() override;

    bool hasAppeared() const { return hasAppeared_; }
    bool isLandscape() const { return isLandscape_; }
    const std::shared_ptr<MasterViewController> &masterViewController() const { return column_; }
    const std::shared_ptr<NDetailsContainerViewController> &detailsContainer() const { return details_; }

    std::shared_ptr<NBaseNavigationController> currentNavigationController() const override;
    std::shared_ptr<TVNavigationBar> topBar() const override { return topBar_; }
    ViewPtr bottomBar() const override;
    void showLoginController() override;
    void showFeedbackController() override;
    void showMusicPlayer() override;
    void hideMusicPlayer();

    void viewDidLoad() override;
    void viewDidLayoutSubviews() override;
    void viewWillAppear(bool animated) override;
    void viewDidAppear(bool animated) override;
    void viewDidDisappear(bool animated) override;
    Orientations supportedOrientations() const override;

private:
    void themeChanged();
    std::shared_ptr<NowPlayingScreen> shownMusicPlayer() const;

    std::shared_ptr<TVNavigationBar> topBar_;
    std::shared_ptr<PlayerBar> playerBarView_;
    std::shared_ptr<MusicPlayerSlide> playerSlide_;
    std::shared_ptr<MasterViewController> column_;
    std::shared_ptr<NDetailsContainerViewController> details_;
    Observation skin_;
    bool isLandscape_ = false; // at the last layout
    bool hasAppeared_ = false;
};
