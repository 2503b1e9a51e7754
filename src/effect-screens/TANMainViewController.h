#pragma once

#include "screen-framework/TitledTabsController.h"

// The sound effects: those shared for the playing song, the control panel, and the user's own. Without a
// service it opens on the control panel.
class TANMainViewController : public TitledTabsController {
public:
    TANMainViewController();

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    double indicatorWidth() const override { return std::round(canvasFrame().width() / 3) - 20; }

protected:
    void setNeedSetCanvasFrame() override;
    std::vector<ScreenPtr> makeTabControllers() override;
};
