#pragma once

#include "platform/ui/Composer.h"
#include "platform/ui/GestureArena.h"
#include "platform/ui/UIView.h"

#include <memory>

class QWidget;
class UIScrollView;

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
    void wheelTurned(QPointF position, QPointF distance, bool smooth); // scrolls what lies under it
    double scale() const;                                              // pixels a point
    QWidget &surface();

private:
    class Surface;

    Composer composer_;
    GestureArena touches_{*this};
    std::unique_ptr<Surface> surface_;
    ControllerPtr root_;
    std::weak_ptr<UIScrollView> wheeled_; // keeps the wheel until it rests
    bool wheelSideways_ = false;          // a wheel that turns up and down moves it from side to side
};
