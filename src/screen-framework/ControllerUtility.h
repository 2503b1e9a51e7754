#pragma once

#include "screen-framework/NRaBaseViewController.h"
#include "ui-kit/UiKitServices.h"

class NowPlayingScreen;
class OnlineListInfoModel;
class TVNavigationBar;

// What screens need of the pad's root.
class SplitRoot {
public:
    virtual ~SplitRoot() = default;
    virtual std::shared_ptr<NBaseNavigationController> currentNavigationController() const = 0;
    virtual std::shared_ptr<TVNavigationBar> topBar() const = 0;
    virtual ViewPtr bottomBar() const = 0;
    virtual void showLoginController() = 0;
    virtual void showFeedbackController() = 0;
    virtual void showMusicPlayer() = 0;
};

// Opens the screens that can be reached from anywhere, with the right depth, origin and stack. It knows them
// only through SharedScreens. An opener may be null where there is none:
// the top of the active stack stands in.
namespace ControllerUtility {

// The shell names its root: the phone's stack or the pad's split. The other one is null.
void setRoot(std::weak_ptr<NBaseNavigationController> phone, std::weak_ptr<SplitRoot> pad);
std::shared_ptr<NBaseNavigationController> navigationController();
std::shared_ptr<SplitRoot> splitViewController();
std::shared_ptr<NBaseNavigationController> currentActiveNavigationController();
QMarginsF sharedInsets(); // of the pad's top bar and player bar; none on the phone
std::shared_ptr<NowPlayingScreen> musicPlayerController(); // the one, made when first asked for

// In front of the user, wherever that is.
void pushOnActiveStack(const ScreenPtr &screen, const QString &origin);
void popFeedbackController(NRaBaseViewController *opener);
void popLoginController();
void pushOnlineMusicController(NRaBaseViewController *opener,
                               const std::shared_ptr<OnlineListInfoModel> &list, const QString &origin);
void pushTimeLineFrom(NRaBaseViewController *opener); // asks to log in first
void popDetailPage(NRaBaseViewController *opener, const QString &postId, const QString &origin,
                   bool replied = false);
void popUserHomeController(NRaBaseViewController *opener, const QString &userId, const QString &origin);
void popWebviewController(NRaBaseViewController *opener, const QString &address, const QString &title);

// Keeps alive a screen that shows itself without standing in a stack.
void RaControllerRetain(const ControllerPtr &controller);
void RaControllerRelease(const UIViewController &controller);
bool RaControllerExist(const UIViewController &controller);

} // namespace ControllerUtility
