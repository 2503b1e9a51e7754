#pragma once

#include "screen-framework/NBaseFrameController.h"

// Two tables: the levels with their medals, and how points are earned.
class TAGuideViewController : public NBaseFrameController {
public:
    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;

protected:
    void setNeedSetContentInset() override;

private:
    std::shared_ptr<UIScrollView> scrollView_;
    std::vector<ViewPtr> spreadsheets_;
};
