/*
 * Makes a controller's view on first use, works out when to announce its appearance, and presents
 * screens over one another. setShown() says that the controller's place begins to show or hide,
 * arrive() that the movement is over, setCover() that something lies over it. They all end in
 * shareSight(), which calls the will and did methods and passes the news on to held screens and
 * the cover. present() and uncover() drive both screens involved through these same calls.
 */
#include "platform/ui/controllers/UIViewController.h"

#include "platform/ui/views/UIView.h"
#include "platform/ui/window/Application.h"
#include "platform/ui/window/UIWindow.h"

#include <algorithm>

namespace {
constexpr double CoverSeconds = 0.35;
}

ViewPtr UIViewController::view() {
    if (!view_) {
        loadView();
        // Runs when view_ is set, so viewDidLoad() may call view() without loading again. A
        // loadView() of one's own must therefore end in setView().
        viewDidLoad();
    }
    return view_;
}

void UIViewController::loadView() {
    setView(make<UIView>(Screen::bounds()));
}

void UIViewController::setView(ViewPtr view) {
    const auto old = std::exchange(view_, std::move(view));
    if (old)
        old->controller_.reset();
    if (view_)
        view_->controller_ = std::static_pointer_cast<UIViewController>(shared_from_this());
    if (!old || !old->superview() || !view_)
        return;
    auto &parent = *old->superview();
    const auto siblings = parent.subviews();
    const auto at = std::find(siblings.begin(), siblings.end(), old) - siblings.begin();
    view_->setFrame(old->frame());
    // Goes in at the old view's index before that is removed, so the order is kept: A, old, C
    // becomes A, new, old, C and then A, new, C.
    parent.insertSubview(view_, static_cast<int>(at));
    old->removeFromSuperview();
}

UIResponder *UIViewController::nextResponder() const {
    return view_ ? view_->superview() : nullptr;
}

bool UIViewController::escapePressed() {
    // Only a presented screen closes on Escape.
    if (presenter_.expired())
        return UIResponder::escapePressed();
    dismiss(true);
    return true;
}

UIViewController &UIViewController::screen() const {
    const UIResponder *found = this;
    // Keeps the last controller on the way up, the outermost: for a screen inside a navigation
    // controller that is the navigation controller, or what holds it.
    for (const UIResponder *one = this; one; one = one->nextResponder())
        if (dynamic_cast<const UIViewController *>(one))
            found = one;
    return const_cast<UIViewController &>(static_cast<const UIViewController &>(*found));
}

void UIViewController::setShown(bool shown, bool animated) {
    if (std::exchange(isPlaceShown_, shown) == shown)
        return;
    // Holds the did methods back until arrive().
    isPlaceMoving_ = true;
    shareSight(animated);
}

void UIViewController::arrive(bool animated) {
    isPlaceMoving_ = false;
    shareSight(animated);
}

void UIViewController::setCover(const ControllerPtr &cover, CoverState state) {
    const auto former = cover_.lock();
    cover_ = cover;
    coverState_ = state;
    shareSight();
    if (former && former != cover)
        former->setShown(false);
}

void UIViewController::shareSight(bool animated) {
    // Under a cover the screen counts as hidden, except while the cover is being dragged and lets
    // it be seen.
    const bool shown = isPlaceShown_ && (cover_.expired() || coverState_ == CoverState::Dragged);
    if (std::exchange(isShown_, shown) != shown) {
        // Remembers that a will was called and its did is still owed.
        isOnItsWay_ = true;
        shown ? viewWillAppear(animated) : viewWillDisappear(animated);
    }
    const auto held = heldScreens();
    for (const bool coming : {false, true}) // those that leave hear of it first
        for (const auto &one : held)
            if ((isShown_ && shows(*one)) == coming)
                one->setShown(coming, animated);
    if (const auto cover = cover_.lock())
        cover->setShown(isPlaceShown_, animated);

    // While something moves, only the will methods are due. A place that is hidden doesn't wait
    // for its cover.
    if (isPlaceMoving_ || (isPlaceShown_ && coverState_ != CoverState::Still))
        return;
    if (std::exchange(isOnItsWay_, false))
        isShown_ ? viewDidAppear(animated) : viewDidDisappear(animated);
    for (const bool coming : {false, true})
        for (const auto &one : held)
            if (one->isShown_ == coming && isAtRest())
                one->arrive(animated);
    if (const auto cover = cover_.lock())
        cover->arrive(animated);
}

ControllerPtr UIViewController::presentedViewController() const {
    return screen().presented_;
}

void UIViewController::present(ControllerPtr controller, bool animated) {
    // Whoever asks, the new screen goes over the topmost one, so the chain of presented screens
    // never forks.
    auto *top = &screen();
    while (top->presented_)
        top = top->presented_.get();
    auto *window = top->view()->window() ? top->view()->window() : UIWindow::keyWindow();
    // A screen that is already part of a chain is refused; linking it twice could close the chain
    // into a ring.
    const bool isThere =
        controller && (controller.get() == top || controller->presented_ || controller->presenter_.lock());
    if (!window || !controller || isThere)
        return;
    const auto presenter = std::static_pointer_cast<UIViewController>(top->shared_from_this());
    // The covered screen hears that it leaves before the new one's view is loaded.
    presenter->setShown(false, animated);
    presenter->presented_ = controller;
    controller->presenter_ = presenter;
    const auto view = controller->view();
    controller->setShown(true, animated);
    window->show(*controller, *top->view());

    const auto arrived = [presenter, controller, animated](bool) {
        // dismiss() has then cut the link, or another presenter has taken the screen, and the news
        // of arrival would be false.
        if (controller->presenter_.lock() != presenter)
            return; // dismissed while it was coming
        controller->arrive(animated);
        presenter->arrive(animated);
    };
    if (!animated)
        return arrived(true);
    view->setTransform(QTransform::fromTranslate(0, window->bounds().height()));
    UIView::animate(CoverSeconds, [&] { view->setTransform({}); }, {Unowned, arrived});
}

void UIViewController::dismiss(bool animated) {
    // Works from either side: if A presents B and B presents C, dismiss() on B closes C, and on C
    // does the same.
    auto &covered = screen();
    if (covered.presented_)
        covered.uncover(animated);
    else if (const auto presenter = covered.presenter_.lock())
        presenter->uncover(animated);
}

void UIViewController::uncover(bool animated) {
    const auto self = std::static_pointer_cast<UIViewController>(shared_from_this());
    const auto leaving = presented_;
    // What lies over the leaving screen goes with it, unseen.
    if (leaving->presented_)
        leaving->uncover(false);
    leaving->setShown(false, animated);
    setShown(true, animated);
    // Both links are cut before the animation, so the presenter can present again at once, and the
    // closing step can tell by the link whether this very screen came back.
    presented_.reset();
    leaving->presenter_.reset();

    const auto view = leaving->view();
    auto *window = view->window();
    const auto gone = [self, leaving, view, animated](bool) {
        if (leaving->presenter_.lock())
            return; // presented again while it was leaving
        view->removeFromSuperview();
        view->setTransform({});
        leaving->arrive(animated);
        self->arrive(animated);
    };
    if (window)
        window->followOrientations(true);
    if (!animated || !window) {
        gone(true);
        // The leaving screen may have dismissed itself and still be running, and its last owner
        // may just have let go.
        keepForThisTurn(leaving);
        return;
    }
    UIView::animate(CoverSeconds,
                    [&] { view->setTransform(QTransform::fromTranslate(0, window->bounds().height())); },
                    {Unowned, gone});
}
