/*
 * Finds the stack in front of the user and opens shared screens on it, whether the root is a
 * phone's stack or a pad's split. The shell calls setRoot() first; the roots are held weakly,
 * while the player and the overlay screens are held strongly here. Most openers fetch a screen
 * from sharedScreens() and pass it to push(), which prefers the opener's own stack and falls back
 * to the active one. Login and feedback go to the split root when there is one.
 */
#include "screen-framework/ControllerUtility.h"

#include "foundation/FoundationServices.h"
#include "online/models/OnlineListInfoModel.h"
#include "platform/core/Singleton.h"
#include "screen-framework/NBaseFrameController.h"
#include "screen-framework/NBaseNavigationController.h"
#include "screen-framework/PlayerViews.h"
#include "screen-framework/SharedScreens.h"
#include "ui-kit/bars/TVNavigationBar.h"

namespace {

constexpr int CircleFeedType = 8;
constexpr int CircleCategoryType = 9;

// The roots belong to the shell, so they may expire and must be locked at each use. The player is
// kept for good once made, and an overlay until it is released.
struct Roots {
    std::weak_ptr<NBaseNavigationController> phone;
    std::weak_ptr<SplitRoot> pad;
    std::shared_ptr<NowPlayingScreen> player;
    std::vector<ControllerPtr> overlays;
};

Roots &roots() {
    return Singleton<Roots>::get();
}

// Without an opener, or with one that stands in no stack, the active stack is used. A null screen
// also goes that way and is dropped there, so callers may pass on whatever the registry gave them.
void push(NRaBaseViewController *opener, const ScreenPtr &screen, const QString &origin) {
    if (!opener || !opener->sharedNavigationController() || !screen)
        return ControllerUtility::pushOnActiveStack(screen, origin);
    screen->statOrigin = origin;
    opener->push(screen);
}

// The title is handed to the new screen. An opener that is null or has no header falls back to a
// fixed name, as dynamic_cast gives null for both.
QString titleOf(NRaBaseViewController *opener) {
    const auto *base = dynamic_cast<NBaseFrameController *>(opener);
    return base ? base->headerTitle() : QStringLiteral("Orvan");
}

// Chooses by type first, and by style only for the types not named in the first switch. A null
// result means that nothing is opened.
ScreenPtr screenOf(const OnlineListPtr &list) {
    const auto &screens = sharedScreens();
    switch (list->type) {
    case CircleFeedType:
        // Styles 9 to 11 become timelines 1 to 3, so style 10 opens timeline 2. Any other style of
        // this type has no screen.
        return list->style >= 9 && list->style <= 11 ? screens.timeline({list->style - 8, list->title})
                                                     : nullptr;
    case CircleCategoryType:
        return screens.timeline({2, list->title, list->category, list->list_id});
    case OnlineListType::Plaza:
        return screens.plaza(list);
    case OnlineListType::RadioTag:
        return screens.radio(list);
    }
    switch (list->style) {
    case 4:
        return screens.songListCategories(list);
    case 5:
        return screens.songListGrid(list);
    case 6:
        return screens.musicVideos(list);
    case 7:
        return screens.singers(list);
    default:
        return screens.onlineSongs(list);
    }
}

} // namespace

SharedScreens &sharedScreens() {
    return Singleton<SharedScreens>::get();
}

void ControllerUtility::setRoot(std::weak_ptr<NBaseNavigationController> phone,
                                std::weak_ptr<SplitRoot> pad) {
    roots().phone = std::move(phone);
    roots().pad = std::move(pad);
}

std::shared_ptr<NBaseNavigationController> ControllerUtility::navigationController() {
    return roots().phone.lock();
}

std::shared_ptr<SplitRoot> ControllerUtility::splitViewController() {
    return roots().pad.lock();
}

std::shared_ptr<NBaseNavigationController> ControllerUtility::currentActiveNavigationController() {
    const auto split = splitViewController();
    // The split wins whenever it is alive; the result is null if neither root is.
    return split ? split->currentNavigationController() : navigationController();
}

QMarginsF ControllerUtility::sharedInsets() {
    const auto split = splitViewController();
    // A bar that is missing counts as 0 high. With a top bar of 64 and no bottom bar the insets
    // are 64 above and 0 below.
    const auto height = [](const ViewPtr &bar) { return bar ? bar->frame().height() : 0; };
    return split ? QMarginsF(0, height(split->topBar()), 0, height(split->bottomBar())) : QMarginsF();
}

std::shared_ptr<NowPlayingScreen> ControllerUtility::musicPlayerController() {
    // If the registry returns null, nothing is kept and the next call asks again.
    if (!roots().player)
        roots().player = sharedScreens().nowPlaying();
    return roots().player;
}

void ControllerUtility::pushOnActiveStack(const ScreenPtr &screen, const QString &origin) {
    const auto stack = currentActiveNavigationController();
    if (!stack || !screen)
        return;
    // On the pad it lies over all stacks.
    if (splitViewController() && roots().player)
        roots().player->slideOut();
    // Set before the push, so that the screen already knows its origin when it begins to appear.
    screen->statOrigin = origin;
    stack->topViewController()->push(screen);
}

void ControllerUtility::popFeedbackController(NRaBaseViewController *opener) {
    if (const auto split = splitViewController())
        return split->showFeedbackController();
    if (const auto screen = sharedScreens().feedback()) {
        screen->themeInsensitive = true;
        push(opener, screen, {});
    }
}

void ControllerUtility::popLoginController() {
    if (const auto split = splitViewController())
        return split->showLoginController();
    const auto phone = navigationController();
    // The registry is asked for a login screen only if there is a phone stack to present it. The
    // screen gets a navigation controller of its own, so it lies over the stack instead of joining
    // it.
    if (const auto screen = phone ? sharedScreens().login() : nullptr) {
        screen->themeInsensitive = true;
        phone->present(make<NBaseNavigationController>(screen), true);
    }
}

void ControllerUtility::pushOnlineMusicController(NRaBaseViewController *opener, const OnlineListPtr &list,
                                                  const QString &origin) {
    if (!list)
        return;
    if (list->type != OnlineListType::WebPage)
        return push(opener, screenOf(list), origin);
    // Web pages are presented over a stack instead of pushed. Unlike push(), this doesn't fall
    // back to the active stack when the opener has none: nothing opens then.
    if (const auto stack =
            opener ? opener->sharedNavigationController() : currentActiveNavigationController())
        stack->present(sharedScreens().webPage(list->url, {}, false), true);
}

void ControllerUtility::pushTimeLineFrom(NRaBaseViewController *opener) {
    // A user id of 0 means that nobody is logged in. The login screen replaces the request, and
    // the timeline isn't opened afterwards from here.
    if (foundationServices().loggedInUser() == 0)
        return popLoginController();
    push(opener, sharedScreens().timeline({}), {});
}

void ControllerUtility::popDetailPage(NRaBaseViewController *opener, const QString &postId,
                                      const QString &origin, bool replied) {
    // Goes to the active stack even if the opener stands in another; the opener supplies only the
    // title and, when no origin is given, its own origin.
    pushOnActiveStack(sharedScreens().post(postId, replied, titleOf(opener)),
                      origin.isEmpty() && opener ? opener->statOrigin : origin);
}

void ControllerUtility::popUserHomeController(NRaBaseViewController *opener, const QString &userId,
                                              const QString &origin) {
    pushOnActiveStack(sharedScreens().userHome(userId.toLongLong(), titleOf(opener)), origin);
}

void ControllerUtility::popWebviewController(NRaBaseViewController *opener, const QString &address,
                                             const QString &title) {
    push(opener, sharedScreens().webPage(address, title, true), {});
}

void ControllerUtility::RaControllerRetain(const ControllerPtr &controller) {
    // A controller is held once however often it is retained, so a single release lets it go.
    if (!RaControllerExist(*controller))
        roots().overlays.push_back(controller);
}

void ControllerUtility::RaControllerRelease(const UIViewController &controller) {
    auto &overlays = roots().overlays;
    // Compares addresses, since the caller has a reference and not the shared pointer. Releasing a
    // controller that isn't held does nothing.
    if (const auto at = std::ranges::find(overlays, &controller, &ControllerPtr::get); at != overlays.end()) {
        // Must come before erase(): the entry may be the last owner, and the controller may itself
        // be the caller, still running its own code.
        keepForThisTurn(*at);
        overlays.erase(at);
    }
}

bool ControllerUtility::RaControllerExist(const UIViewController &controller) {
    return std::ranges::count(roots().overlays, &controller, &ControllerPtr::get) > 0;
}
