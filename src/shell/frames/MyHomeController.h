#pragma once

#include "foundation/network/RaNetworkSwitcher.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "screen-framework/NBaseFrameController.h"

class MyHomeEntries;
class NetworkSwitch;
class UserAvatarView;

// The phone's page of the user's own music: the avatar on the background picture, and the entries under it.
// It opens with the entries in view. Pulled down it shows the whole picture, and offers to change that.
class MyHomeController : public NBaseFrameController,
                         public UIScrollViewDelegate,
                         public RaNetWorkSwitcherDelegate {
public:
    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    void reloadViewWhenThemeChanged() override;

    void didScroll(UIScrollView &view) override;
    void didEndDragging(UIScrollView &, bool willDecelerate) override;
    void didEndDecelerating(UIScrollView &) override { changedTopRighButton(); }
    void trunOnNetworkSwitcher(RaNetworkSwitcher &) override;
    void trunOffNetworkSwitcher(RaNetworkSwitcher &) override;

protected:
    void setNeedSetContentInset() override;

private:
    void addUserInfoViews();
    void fillUserInfos();
    void userClicked();
    void addTopRightControl();
    void placeTopRightControl(const QRectF &area);
    void placeTopRightButtons();
    void changedTopRighButton();
    void loadMyHomeThemeElements();
    void loadOwnBackground();
    void applyBlur();

    std::shared_ptr<UIScrollView> scrollView_;
    std::shared_ptr<UserAvatarView> imageAvatar_;
    std::shared_ptr<UIButton> buttonNicknameLogin_;
    std::shared_ptr<MyHomeEntries> entries_;
    std::shared_ptr<OverlappingImageView>
        backgroundView_; // unless the skin's picture lies behind all screens
    ViewPtr topRightControl_;
    bool isBesideAvatar_ = false;
    std::shared_ptr<NetworkSwitch> buttonNetEnabledOnlyWhenWifi_;
    std::shared_ptr<UIButton> buttonReplaceBackground_;
    Observation background_;
    double maxScrollOffset_ = 0;
};
