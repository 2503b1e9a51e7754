#pragma once

#include "shell/settings/BaseAboutController.h"

// The program's name and version, with the ways to its maker. A row that has no address is left out.
class AboutController : public BaseAboutController {
public:
    AboutController() : BaseAboutController("About", 40) {}

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;

private:
    Groups rows() override;
    void recommendToFriends() const;
};
