#pragma once

#include "shell/settings/SettingsListController.h"

// The page of the about screens: the logo and a line of text above the rows. Eight taps on it show the build
// number and the channel.
class BaseAboutController : public SettingsListController {
public:
    void viewDidLoad() override;

protected:
    using SettingsListController::SettingsListController;

    void showHeading(const QString &line, const UIImage &name = {});
};
