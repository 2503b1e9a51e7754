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

    // Whether it is seen. Who holds the screen says so as its way in or out begins, and calls arrive() at the
    // end of that way. It hears of each once, however these ways cross, and so do those that it holds.
    void setShown(bool shown, bool animated = false);
    void arrive(bool animated = false);
    bool isShown() const { return isShown_; }
    // Another screen is seen in this one's place, from when it begins to slide over it until it begins to
    // slide away. Both are seen while a finger drags it.
    enum class CoverState { Still, Sliding, Dragged };
    void setCover(const ControllerPtr &cover, CoverState state);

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

protected:
    // A container names the screens that it holds, which of them are seen while it is itself, and whether
    // they are in their places: until then none has arrived. When any of that changes, it calls shareSight().
    virtual std::vector<ControllerPtr> heldScreens() const { return {}; }
    virtual bool shows(UIViewController &) const { return true; }
    virtual bool isAtRest() const { return true; }
    void shareSight(bool animated = false);

private:
    UIViewController &screen() const; // the outermost controller that holds this one
    void uncover(bool animated);

    ViewPtr view_;
    ControllerPtr presented_;
    std::weak_ptr<UIViewController> presenter_;
    std::weak_ptr<UIViewController> cover_;
    CoverState coverState_ = CoverState::Still;
    bool isPlaceShown_ = false; // as its holder says
    bool isPlaceMoving_ = false;
    bool isShown_ = false;
    bool isOnItsWay_ = false; // in or out
};
