#pragma once

#include "platform/ui/controllers/UIViewController.h"

// Two screens side by side: a narrow one that chooses, and the wide one that shows what was chosen.
class UISplitViewController : public UIViewController {
public:
    void setViewControllers(ControllerPtr master, ControllerPtr detail);
    ControllerPtr master() const { return master_; }
    ControllerPtr detail() const { return detail_; }

    void viewDidLayoutSubviews() override;
    void viewWillAppear(bool animated) override;
    void viewDidAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;
    void viewDidDisappear(bool animated) override;
    void willRotate(Orientation to, double duration) override;

private:
    template <class Call>
    void both(Call call) {
        for (const auto &controller : {master_, detail_})
            if (controller)
                call(*controller);
    }

    ControllerPtr master_;
    ControllerPtr detail_;
    bool appeared_ = false;
};
