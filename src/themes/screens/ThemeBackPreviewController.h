#pragma once

#include "screen-framework/NBaseFrameController.h"

// A look at the whole photo before it becomes the background. A tap hides the bar and brings it back.
class ThemeBackPreviewController : public NBaseFrameController {
public:
    ThemeBackPreviewController(UIImage photo, Deferred<> confirmed);

    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;

private:
    UIImage photo_;
    Deferred<> confirmed_;
};
