/*
 * Passes what the controller itself is told about appearing, turning and orientations on to the
 * top screen alone. Changes between its own screens are announced by exchange() instead.
 */
#pragma once

#include "platform/ui/controllers/UIViewController.h"

#include <QRectF>

#include <functional>
#include <vector>

class UIControl;

// A stack of screens of which the top one shows, under a bar that leads back.
class UINavigationController : public UIViewController {
public:
    // The root must not be null: top() is used without a check, and the stack never becomes empty
    // after this.
    explicit UINavigationController(ControllerPtr root) : screens_{std::move(root)} {}

    ControllerPtr top() const { return screens_.back(); }
    void push(ControllerPtr controller, bool animated);
    void pop(bool animated);
    void setNavigationBarHidden(bool hidden, bool animated);
    void setDoneButton(Owner owner, std::function<void()> action); // on the top screen's bar

    void viewDidLoad() override;
    void viewDidLayoutSubviews() override;
    void viewWillAppear(bool animated) override { top()->viewWillAppear(animated); }
    void viewDidAppear(bool animated) override { top()->viewDidAppear(animated); }
    void viewWillDisappear(bool animated) override { top()->viewWillDisappear(animated); }
    void viewDidDisappear(bool animated) override { top()->viewDidDisappear(animated); }
    bool shouldAutorotate() const override { return top()->shouldAutorotate(); }
    Orientations supportedOrientations() const override { return top()->supportedOrientations(); }
    void willRotate(Orientation to, double duration) override { top()->willRotate(to, duration); }

private:
    QRectF contentArea();
    void exchange(ControllerPtr from, ControllerPtr to, bool forward, bool animated);
    void endSlide();
    void showBar();

    std::vector<ControllerPtr> screens_;
    bool barHidden_ = false;
    // Also the sign that a slide is running: pop() and the layout ask whether it is set.
    std::function<void()> arrive_; // while screens slide: puts them where they belong
    // Counts the exchanges, so a finished animation can tell whether its own is still the latest.
    int slides_ = 0;
    // This and the next three are null until viewDidLoad() has made them.
    ViewPtr content_;
    ViewPtr bar_;
    std::shared_ptr<UIControl> back_;
    std::shared_ptr<UIControl> done_;
    // The screen that the one Done button belongs to; on other screens it is hidden.
    std::weak_ptr<UIViewController> doneOn_;
};
