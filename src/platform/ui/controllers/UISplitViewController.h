#pragma once

#include "platform/ui/controllers/UIViewController.h"

// Two screens side by side: a narrow one that chooses, and the wide one that shows what was chosen.
class UISplitViewController : public UIViewController {
public:
    void setViewControllers(ControllerPtr master, ControllerPtr detail);
    ControllerPtr master() const { return master_; }
    ControllerPtr detail() const { return detail_; }

    void viewDidLayoutSubviews() override;
    void willRotate(Orientation to, double duration) override;

protected:
    std::vector<ControllerPtr> heldScreens() const override;

private:
    ControllerPtr master_;
    ControllerPtr detail_;
};
