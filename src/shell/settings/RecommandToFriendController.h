#pragma once

#include "shell/settings/BaseAboutController.h"

// Recommends the program on one of three networks.
class RecommandToFriendController : public BaseAboutController {
public:
    RecommandToFriendController() : BaseAboutController("recommend to friends", 54) {}

    void viewDidLoad() override;

private:
    Groups rows() override;
};
