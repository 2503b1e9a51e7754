/*
 * Builds a settings list with a single switch, bound to the stored setting for headset sounds, and
 * puts a picture of the button's uses beneath it.
 */
#pragma once

#include "platform/ui/views/UIImageView.h"
#include "shell/app/AppWindow.h"
#include "shell/settings/SettingsListController.h"

// Shows what the headset's button does, and switches the sounds that confirm it.
class HeadsetTipController : public SettingsListController {
public:
    HeadsetTipController() : SettingsListController("Show Headset Usage Tip", 44) {}

    void viewDidLoad() override {
        SettingsListController::viewDidLoad();
        // As the table's footer the picture scrolls along with the row. It is fitted without
        // distortion, and the ground colour fills whatever the fitting leaves free.
        const auto picture = make<UIImageView>({0, 0, 320, 368}, UIImage::named("earpod-pro.jpg"));
        picture->setContentMode(ContentMode::Fit);
        picture->setBackground(colors().ground);
        tableView()->setFooterView(picture);
    }

private:
    Groups rows() override { return {{settingRow("Headset Switch Song Tip", AppWindow::HeadsetSounds)}}; }
};
