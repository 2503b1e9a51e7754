#pragma once

#include "platform/ui/drawing/Composer.h"
#include "platform/ui/input/GestureArena.h"
#include "platform/ui/views/UIView.h"

#include <memory>

class QKeyEvent;
class QWidget;
class ScreenReader;
class StatusBar;
class TextEditing;
class UIScrollView;
class WayToFront;

// The one window: the root of all views, shown in a window of the desktop, which the user resizes, turns and
// moves between screens.
class UIWindow : public UIView {
public:
    UIWindow();
    ~UIWindow() override;
    void init() override;
    static UIWindow *keyWindow();

    ControllerPtr rootViewController() const { return root_; }
    void setRootViewController(ControllerPtr controller);
    void makeKeyAndVisible();
    void bringToFront(); // also when it is minimised
    void turnTo(Orientation orientation);
    virtual void remoteControlReceived(int command) { Q_UNUSED(command) } // 100 to 109

    void setFrame(const QRectF &frame) override;
    // From now on the shorter side has so many points, whatever size the user gives the window: everything
    // grows and shrinks with it, and only the longer side varies.
    // Without this a point is a unit of the desktop.
    void setShorterSide(int points);
    double zoom() const;  // units of the desktop a point
    double scale() const; // pixels a point
    QWidget &surface();
    StatusBar &statusBar() { return *statusBar_; }

    // For the toolkit's own parts
    Composer &composer() { return composer_; }
    GestureArena &touches() { return touches_; }
    void wheelTurned(QPointF position, QPointF distance, bool smooth); // scrolls what lies under it
    void show(UIViewController &presented, const UIView &presenter);   // over all screens, under alerts
    // Turns when the front screen can't be shown this way, and fills the whole screen where that is wanted;
    // back, when the one that needed it has closed.
    void followOrientations(bool hasClosed = false);
    void frameMade();
    void setTextEditing(TextEditing *editing) { editing_ = editing; }

private:
    class Surface;
    UIViewController *front() const;
    Orientation orientation() const;
    void turn();
    bool keyPressed(QKeyEvent &press); // while no field has the focus

    Composer composer_;
    GestureArena touches_{*this};
    std::unique_ptr<Surface> surface_;
    std::unique_ptr<WayToFront> wayToFront_;
    std::unique_ptr<ScreenReader> reader_;
    std::shared_ptr<StatusBar> statusBar_;
    ControllerPtr root_;
    std::optional<Orientation> turnedFrom_; // the user's own, while a screen needs the other
    std::optional<bool> filledBefore_;      // the desktop's screen, while a screen here does so
    bool visible_ = false;
    TextEditing *editing_ = nullptr;

    std::weak_ptr<UIScrollView> wheeled_; // keeps the wheel until it rests
    bool wheelSideways_ = false;          // a wheel that turns up and down moves it from side to side
};
