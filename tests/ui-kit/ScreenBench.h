#pragma once

#include "platform/ui/controllers/UIViewController.h"
#include "support/ActiveWindow.h"
#include "ui-kit/WidgetBench.h"


// The bench at a phone's size, as the active window, and with a screen whose view is the page.
class ScreenBench : public WidgetBench {
protected:
    ScreenBench() : WidgetBench({320, 568}) {
        screen->setView(page);
        window->setRootViewController(screen);
        activate(window->surface());
    }

    ControllerPtr screen = make<UIViewController>();
};
