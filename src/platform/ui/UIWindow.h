#pragma once

#include "platform/ui/Composer.h"
#include "platform/ui/GestureArena.h"
#include "platform/ui/UIView.h"

#include <memory>

class QWidget;

// The one window: the root of all views, shown in a window of the desktop.
class UIWindow : public UIView {
public:
    UIWindow();
    ~UIWindow() override;
    static UIWindow *keyWindow();

    ControllerPtr rootViewController() const { return root_; }
    void setRootViewController(ControllerPtr controller);
    void makeKeyAndVisible();

    Composer &composer() { return composer_; }
    GestureArena &touches() { return touches_; }
    double scale() const; // pixels a point
    QWidget &surface();

private:
    class Surface;

    Composer composer_;
    GestureArena touches_{*this};
    std::unique_ptr<Surface> surface_;
    ControllerPtr root_;
};
