/*
 * Makes a controller's root view on the first request and replaces it in place, keeping the view's
 * link to its controller in step.
 */
#include "platform/ui/UIViewController.h"

#include "platform/ui/UIView.h"

#include <algorithm>

ViewPtr UIViewController::view() {
    if (!view_) {
        loadView();
        // With the view set by loadView, this may call view() without loading again.
        viewDidLoad();
    }
    return view_;
}

void UIViewController::loadView() {
    setView(make<UIView>({}));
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
    // Goes in at the old view's index before that one is removed, so the order of the siblings
    // stays.
    parent.insertSubview(view_, static_cast<int>(at));
    old->removeFromSuperview();
}
