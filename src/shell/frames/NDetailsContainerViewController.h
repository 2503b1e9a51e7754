#pragma once

#include "screen-framework/NDetailNavigationController.h"
#include "shell/frames/MasterRow.h"

#include <map>

// The pad's detail area. It shows the stack of one master row at a time; the others keep their screens and
// their places. A stack is made when it is first shown.
class NDetailsContainerViewController : public UIViewController {
public:
    // The stack that is shown already goes back to its first screen.
    void setCurDetailViewID(MasterRow row);
    std::optional<MasterRow> curDetailViewID() const { return current_; }
    std::shared_ptr<NDetailNavigationController> currentNavigationController() const;
    void viewDidRotate(Orientation orientation); // the other stacks hear of it when they are shown next

protected:
    std::vector<ControllerPtr> heldScreens() const override;
    bool shows(UIViewController &stack) const override {
        return &stack == currentNavigationController().get();
    }

private:
    struct Stack {
        std::shared_ptr<NDetailNavigationController> screens;
        std::optional<Orientation> missedRotation;
    };

    std::map<MasterRow, Stack> stacks_;
    std::optional<MasterRow> current_;
};
