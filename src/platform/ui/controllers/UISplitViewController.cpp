#include "platform/ui/controllers/UISplitViewController.h"

#include "platform/ui/views/UIView.h"

#include <algorithm>

namespace {
constexpr double MasterWidth = 320;
}

void UISplitViewController::setViewControllers(ControllerPtr master, ControllerPtr detail) {
    const auto exchange = [this](ControllerPtr &slot, ControllerPtr controller) {
        if (slot == controller)
            return;
        if (slot) {
            if (appeared_)
                slot->viewWillDisappear(false);
            slot->view()->removeFromSuperview();
            if (appeared_)
                slot->viewDidDisappear(false);
            keepForThisTurn(slot);
        }
        slot = std::move(controller);
        if (!slot)
            return;
        if (appeared_)
            slot->viewWillAppear(false);
        view()->addSubview(slot->view());
        if (appeared_)
            slot->viewDidAppear(false);
    };
    exchange(master_, std::move(master));
    exchange(detail_, std::move(detail));
    view()->setNeedsLayout();
}

void UISplitViewController::viewDidLayoutSubviews() {
    const auto area = view()->bounds();
    const double width = master_ ? std::min(MasterWidth, area.width()) : 0;
    if (master_)
        master_->view()->setFrame({0, 0, width, area.height()});
    if (detail_)
        detail_->view()->setFrame({width, 0, area.width() - width, area.height()});
}

void UISplitViewController::viewWillAppear(bool animated) {
    both([=](UIViewController &one) { one.viewWillAppear(animated); });
}

void UISplitViewController::viewDidAppear(bool animated) {
    appeared_ = true;
    both([=](UIViewController &one) { one.viewDidAppear(animated); });
}

void UISplitViewController::viewWillDisappear(bool animated) {
    appeared_ = false;
    both([=](UIViewController &one) { one.viewWillDisappear(animated); });
}

void UISplitViewController::viewDidDisappear(bool animated) {
    both([=](UIViewController &one) { one.viewDidDisappear(animated); });
}

void UISplitViewController::willRotate(Orientation to, double duration) {
    both([=](UIViewController &one) { one.willRotate(to, duration); });
}
