#pragma once

#include "platform/ui/input/UIResponder.h"

class UIWindow;

// One screen: it makes its root view when that is first asked for and learns when it comes and goes.
class UIViewController : public UIResponder {
public:
    ViewPtr view();
    bool isViewLoaded() const { return view_ != nullptr; }
    void setView(ViewPtr view); // on screen, the new view takes the old one's place
    UIResponder *nextResponder() const override;
    bool escapePressed() override; // closes it when it was presented

    virtual void loadView(); // makes the root view
    virtual void viewDidLoad() {}
    virtual void viewWillLayoutSubviews() {}
    virtual void viewDidLayoutSubviews() {}

    // Sent to the window's root, presented screens and their presenter, popover content, split columns and
    // the screens of a navigation stack. Never counted: containers pass them on as they see fit.
    virtual void viewWillAppear(bool animated) { Q_UNUSED(animated) }
    virtual void viewDidAppear(bool animated) { Q_UNUSED(animated) }
    virtual void viewWillDisappear(bool animated) { Q_UNUSED(animated) }
    virtual void viewDidDisappear(bool animated) { Q_UNUSED(animated) }

    // Covers the screen, over whatever is presented already. Dismissing works from the presenter, the
    // presented screen and everything inside it.
    void present(ControllerPtr controller, bool animated);
    void dismiss(bool animated);
    ControllerPtr presentedViewController() const;

    virtual bool shouldAutorotate() const { return true; }
    virtual Orientations supportedOrientations() const { return Orientations::all(); }
    virtual bool fillsScreen() const { return false; } // the desktop's, while it is in front
    virtual void willRotate(Orientation to, double duration) {
        Q_UNUSED(to)
        Q_UNUSED(duration)
    }

private:
    UIViewController &screen() const; // the outermost controller that holds this one
    void uncover(bool animated);

    ViewPtr view_;
    ControllerPtr presented_;
    std::weak_ptr<UIViewController> presenter_;
};
