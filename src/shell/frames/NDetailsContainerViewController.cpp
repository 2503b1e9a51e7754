/*
 * Switches the detail area between stacks of screens, one for each master row. A stack is built on
 * first use, kept in a map, and put back with its screens when its row is chosen again. Only the
 * current stack's view is in the area, so a rotation reaches that one at once and is noted for the
 * others, which get it when they come back.
 */
#include "shell/frames/NDetailsContainerViewController.h"

#include "screen-framework/SharedScreens.h"
#include "shell/frames/RaHomeController.h"

namespace {

constexpr int ExposedPosts = 2;
constexpr int TalentShowCategory = 18;

// The timeline may be null, and is then passed on as null for makeStackOf() to replace.
ScreenPtr discoveryTimeline(const Timeline &posts, const QString &origin) {
    const auto screen = sharedScreens().timeline(posts);
    if (screen) {
        screen->setStatModule(QStringLiteral("discovery"));
        screen->statOrigin = origin;
    }
    return screen;
}

ScreenPtr firstScreenOf(MasterRow row) {
    switch (row) {
    case MasterRow::Search:
        return sharedScreens().searchHome();
    case MasterRow::My:
        return make<RaHomeController>();
    case MasterRow::Online:
        return sharedScreens().onlineHome();
    case MasterRow::Discovery:
        return discoveryTimeline({ExposedPosts, titleOfMasterRow(row)}, QStringLiteral("home"));
    case MasterRow::Download:
        return sharedScreens().downloads();
    case MasterRow::TalentShow:
        return discoveryTimeline(
            {ExposedPosts, titleOfMasterRow(row), TalentShowCategory, TalentShowCategory},
            QStringLiteral("category"));
    }
    return nullptr;
}

// Gives a stack in every case: a row without a screen gets an empty frame, so callers need not
// check for null.
std::shared_ptr<NDetailNavigationController> makeStackOf(MasterRow row, QSizeF size) {
    auto screen = firstScreenOf(row);
    if (!screen)
        screen = make<NBaseFrameController>();
    if (const auto tabs = std::dynamic_pointer_cast<TabBarFrameController>(screen))
        tabs->synchronizeTabBarScrollView = true;
    const auto stack = make<NDetailNavigationController>(screen);
    stack->setCanvasSize(size);
    // Asked for after the canvas size is set, and before the title is looked at, so that a title
    // set while loading is kept.
    stack->view();
    // A screen that is a page on the phone has no title of its own.
    if (const auto base = std::dynamic_pointer_cast<NBaseFrameController>(screen);
        base && base->headerTitle().isEmpty())
        base->setHeaderTitle(titleOfMasterRow(row));
    return stack;
}

} // namespace

void NDetailsContainerViewController::setCurDetailViewID(MasterRow row) {
    const auto leaving = currentNavigationController();
    // Before the first choice current_ is empty and equals no row, so leaving is not null here.
    if (row == current_)
        return leaving->popToRootViewController();
    if (leaving) {
        leaving->setShown(false);
        leaving->view()->removeFromSuperview();
        leaving->arrive();
    }

    const auto area = view()->bounds();
    // The stack must be in the map before current_ names its row, because
    // currentNavigationController() looks it up with at(), which throws for a missing key.
    if (!stacks_.contains(row))
        stacks_[row].screens = makeStackOf(row, area.size());
    current_ = row;
    // These are references into the map, so the exchange below clears the stored rotation and it
    // is delivered once.
    auto &[coming, missedRotation] = stacks_[row];
    coming->view()->setFrame(area);
    coming->setCanvasSize(area.size());
    if (const auto orientation = std::exchange(missedRotation, std::nullopt))
        coming->viewDidRotateTo(*orientation);
    view()->addSubview(coming->view());
    // A stack shown before has its infos already, and keeps them.
    if (!coming->rootViewController()->viewInfoLoaded())
        coming->rootViewController()->initViewInfos();
    shareSight();
}

std::shared_ptr<NDetailNavigationController>
NDetailsContainerViewController::currentNavigationController() const {
    // Null until a row has been chosen.
    return current_ ? stacks_.at(*current_).screens : nullptr;
}

void NDetailsContainerViewController::viewDidRotate(Orientation orientation) {
    // Only the latest rotation is kept. A hidden stack that missed landscape and then portrait
    // hears of portrait alone.
    for (auto &[row, stack] : stacks_)
        if (row != current_)
            stack.missedRotation = orientation;
    if (const auto shown = currentNavigationController()) {
        // The new size goes first, so that the screens already have it when they hear of the
        // rotation.
        shown->setCanvasSize(view()->bounds().size());
        shown->viewDidRotateTo(orientation);
    }
}

// The hidden stacks are included, since they are still held here; shows() tells which one is in
// view.
std::vector<ControllerPtr> NDetailsContainerViewController::heldScreens() const {
    std::vector<ControllerPtr> all;
    for (const auto &[row, stack] : stacks_)
        all.push_back(stack.screens);
    return all;
}
