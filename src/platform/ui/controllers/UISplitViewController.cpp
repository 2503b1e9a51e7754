/*
 * Holds two controllers and lays their views side by side. setViewControllers() changes only the
 * slots that differ; a screen that leaves is told it disappears before its slot is refilled, and
 * shareSight() then passes the current visibility to the new one through heldScreens().
 */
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
            slot->setShown(false);
            slot->view()->removeFromSuperview();
            slot->arrive();
            // The screen may have asked for its own replacement and still be running.
            keepForThisTurn(slot);
        }
        slot = std::move(controller);
        if (!slot)
            return;
        view()->addSubview(slot->view());
        shareSight();
    };
    exchange(master_, std::move(master));
    exchange(detail_, std::move(detail));
    view()->setNeedsLayout();
}

void UISplitViewController::viewDidLayoutSubviews() {
    const auto area = view()->bounds();
    // In an area 1024 wide the master gets 320 and the detail 704; at 320 or less the master takes
    // it all. Without a master the detail starts at 0.
    const double width = master_ ? std::min(MasterWidth, area.width()) : 0;
    if (master_)
        master_->view()->setFrame({0, 0, width, area.height()});
    if (detail_)
        detail_->view()->setFrame({width, 0, area.width() - width, area.height()});
}

std::vector<ControllerPtr> UISplitViewController::heldScreens() const {
    std::vector screens{master_, detail_};
    // Either slot may be empty, and callers use the pointers unchecked.
    std::erase(screens, nullptr);
    return screens;
}

void UISplitViewController::willRotate(Orientation to, double duration) {
    for (const auto &one : heldScreens())
        one->willRotate(to, duration);
}
