/*
 * Keeps a stack of screens, the root first and the front one last, and lays them out in one
 * canvas. A push ties the new screen to the stack and to the one below before its view loads, then
 * shows it; a pop slides it out or hands it to removeSubViewController, which takes it off and
 * brings the next one forward. A screen that is sliding out can still be in screens_ with
 * isLeaving_ set, so the methods here skip it or finish its slide first.
 */
#include "screen-framework/NBaseNavigationController.h"

#include "screen-framework/NBaseFrameController.h"
#include "screen-framework/Slide.h"

void NBaseNavigationController::init() {
    // The root doesn't come through pushViewController, so it is tied to the stack here.
    prePushViewController(*rootViewController());
}

void NBaseNavigationController::prePushViewController(NRaBaseViewController &screen) {
    screen.setSharedNavigationController(weak(this));
    // Set before the view loads, because NBaseFrameController::viewDidLoad reads it to turn the
    // gesture on.
    screen.nonInbuilt = true;
    giveCanvasFrame(screen);
}

void NBaseNavigationController::giveCanvasFrame(NRaBaseViewController &screen) const {
    // An empty size is held back, since setCanvasFrame takes a frame without extent as a wish to
    // fill the view.
    if (auto *base = dynamic_cast<NBaseFrameController *>(&screen); base && !canvasSize_.isEmpty())
        base->setCanvasFrame(canvasFrameOf(screen));
}

void NBaseNavigationController::loadView() {
    UIViewController::loadView();
    if (!canvasSize_.isEmpty())
        view()->setFrame({{}, canvasSize_});
    view()->setAutoresizing(Flexible::Width | Flexible::Height);
    view()->setClipsToBounds(true);
}

void NBaseNavigationController::viewDidLoad() {
    canvasSize_ = canvasView()->bounds().size();
    show(*rootViewController());
}

void NBaseNavigationController::show(NRaBaseViewController &screen) {
    // The frame comes before the first use of screen.view(), which loads the view, so that the
    // canvas is built at its final size.
    giveCanvasFrame(screen);
    screen.view()->setFrame({{}, canvasSize_});
    canvasView()->addSubview(screen.view());
}

void NBaseNavigationController::viewDidLayoutSubviews() {
    setCanvasSize(canvasView()->bounds().size());
}

void NBaseNavigationController::setCanvasSize(const QSizeF &size) {
    if (std::exchange(canvasSize_, size) == size || !isViewLoaded())
        return;
    // The loop runs over a copy, as a screen that is laid out may change the stack.
    for (const auto &screen : std::vector(screens_)) {
        // A leaving screen keeps the frame it slides out with, though its canvas still gets the
        // new size.
        if (!screen->isLeaving_)
            setUntransformedFrame(*screen->view(), {{}, size});
        giveCanvasFrame(*screen);
    }
}

void NBaseNavigationController::viewDidRotateTo(Orientation orientation) {
    for (const auto &screen : std::vector(screens_))
        screen->viewDidRotateTo(orientation);
}

void NBaseNavigationController::pushViewController(const ScreenPtr &screen, bool animated) {
    // Loads the stack's own view first, which sets canvasSize_ for the screen to come.
    view();
    if (!screen || std::ranges::count(screens_, screen))
        return;
    // Finishing the slide takes the departing screen out of the way, so the new one isn't stacked
    // on it.
    if (topViewController()->isLeaving_)
        topViewController()->finishSlide();
    if (screen->depth == topViewController()->depth)
        return;
    const auto below = topViewController();
    below->setShown(false); // before the new view loads: a screen that disappears cancels its requests
    // These are passed on before show() loads the view: a list, for one, asks for the popover when
    // it chooses its margin.
    screen->setSharedPopoverController(below->sharedPopoverController());
    screen->setPriorController(below);
    screen->setStatModule(below->statModule());
    prePushViewController(*screen);
    screens_.push_back(screen);
    show(*screen);
    if (animated && isShown())
        screen->transitionIn();
    else
        shareSight();
}

void NBaseNavigationController::popViewControllerAnimated(bool animated) {
    popViewController(*topViewController(), animated);
}

void NBaseNavigationController::popViewController(NRaBaseViewController &screen, bool animated) {
    // The root stays, and a screen already taken off has lost its stack_, so a second pop does
    // nothing.
    if (screen.stack_.lock().get() != this || &screen == rootViewController().get())
        return;
    if (animated && isShown())
        return screen.transitionOut();
    // Asked to go without animation while it slides out, the screen just ends that slide early.
    if (screen.isLeaving_)
        return screen.finishSlide();
    removeSubViewController(screen);
}

void NBaseNavigationController::popToRootViewController() {
    // Takes out what lies between the root and the front screen, then slides the front one off. Of
    // root, first, second and third, it removes second, then first, and third slides away to show
    // the root.
    while (screens_.size() > 2)
        removeSubViewController(*screens_[screens_.size() - 2]);
    popViewControllerAnimated(true);
}

void NBaseNavigationController::removeSubViewController(NRaBaseViewController &screen) {
    screen.setShown(false);
    const auto at = std::ranges::find(screens_, &screen, &ScreenPtr::get);
    if (at == screens_.end())
        return;
    // There is a screen below, because the callers here don't pass the root.
    const auto below = *(at - 1);
    const bool wasFront = at + 1 == screens_.end();
    if (!wasFront)
        at[1]->setPriorController(below);
    // The stack may hold the last reference, and the screen is still used after the erase.
    keepForThisTurn(*at);
    screens_.erase(at);
    screen.isSliding_ = false;
    screen.isLeaving_ = false;
    screen.stack_.reset();
    screen.view()->removeFromSuperview();
    screen.comeForward();
    // When a screen further down is removed, the front one stays in front and the one below has no
    // reason to come forward.
    if (wasFront)
        below->comeForward();
    screen.arrive();
    shareSight();
}

bool NBaseNavigationController::isAtRest() const {
    const auto slides = [](const ScreenPtr &one) { return one->isSliding_; };
    return !topViewController()->isDragged_ && std::ranges::none_of(screens_, slides);
}

// The foremost screen that isn't on its way out, and what a finger has uncovered behind it.
bool NBaseNavigationController::shows(UIViewController &screen) const {
    // Looks from the front backwards. With root, list and detail, and detail under the finger,
    // detail and list are shown and the root isn't; once the drag is over, detail alone is.
    for (auto one = screens_.rbegin(); one != screens_.rend(); ++one) {
        if ((*one)->isLeaving_)
            continue;
        if (one->get() == &screen)
            return true;
        if (!(*one)->isDragged_)
            break;
    }
    return false;
}
