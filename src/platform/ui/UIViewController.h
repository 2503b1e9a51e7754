#pragma once

#include "platform/ui/UIResponder.h"

// One screen: it makes its root view when that is first asked for and learns when it comes and goes.
class UIViewController : public UIResponder {
public:
    ViewPtr view();
    bool isViewLoaded() const { return view_ != nullptr; }
    void setView(ViewPtr view); // on screen, the new view takes the old one's place

    virtual void loadView(); // makes the root view
    virtual void viewDidLoad() {}
    virtual void viewWillLayoutSubviews() {}
    virtual void viewDidLayoutSubviews() {}

private:
    ViewPtr view_;
};
