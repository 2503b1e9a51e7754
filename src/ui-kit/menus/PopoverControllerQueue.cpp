/*
 * Keeps the visible popovers handed to it until they are dismissed, then drops them and calls the
 * callback that came with them.
 */
#include "ui-kit/menus/PopoverControllerQueue.h"

void PopoverControllerQueue::appendPopoverController(const PopoverPtr &popover, Deferred<> dismissed) {
    // A popover already listed keeps its first callback.
    if (!popover->isVisible() || std::ranges::count(controllers_, popover) > 0)
        return;
    controllers_.push_back(popover);
    // The raw pointer is only compared; a shared one would make the popover's own callback own it.
    popover->onDismiss(lifetime_, [this, gone = popover.get(), dismissed = std::move(dismissed)] {
        if (std::erase_if(controllers_, [&](const PopoverPtr &one) { return one.get() == gone; }) > 0)
            dismissed();
    });
}

void PopoverControllerQueue::clearPopoverControllers() {
    // Goes over a copy, since a dismissal erases from controllers_.
    for (const auto &popover : std::vector(controllers_))
        popover->dismiss(true);
}
