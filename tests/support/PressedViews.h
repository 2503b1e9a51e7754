#pragma once

#include "platform/ui/controls/UIControl.h"
#include "platform/ui/scrolling/UICollectionReusableView.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/scrolling/UITableViewCell.h"
#include "support/Hand.h"

// Those that behave as if a finger lay on them. Once all have gone, there should be none.
inline std::vector<ViewPtr> pressedViews(Hand &hand) {
    const auto isPressed = [](const ViewPtr &view) {
        if (const auto *scroll = dynamic_cast<UIScrollView *>(view.get()))
            return scroll->isDragging() && !scroll->isWheeled();
        return view->highlighted() &&
               (dynamic_cast<UIControl *>(view.get()) || dynamic_cast<UITableViewCell *>(view.get()) ||
                dynamic_cast<UICollectionReusableView *>(view.get()));
    };
    auto views = hand.findAll();
    std::erase_if(views, [&](const ViewPtr &view) { return !isPressed(view); });
    return views;
}
