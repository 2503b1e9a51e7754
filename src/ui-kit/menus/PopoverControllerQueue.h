#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "platform/ui/controllers/UIPopoverController.h"

using PopoverPtr = std::shared_ptr<UIPopoverController>;

// The popovers that are on the screen, so that all can be closed at once.
class PopoverControllerQueue : public RaBaseSingleton<PopoverControllerQueue> {
public:
    static PopoverControllerQueue &sharedPopoverControllerQueue() { return shared(); }

    // For one that has just been presented. The queue takes its onDismiss and passes that on.
    void appendPopoverController(const PopoverPtr &popover, Deferred<> dismissed = {});
    void clearPopoverControllers();
    const std::vector<PopoverPtr> &controllers() const { return controllers_; }

private:
    friend RaBaseSingleton;
    PopoverControllerQueue() = default;

    std::vector<PopoverPtr> controllers_;
    Lifetime lifetime_;
};
