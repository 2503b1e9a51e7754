#pragma once

#include "shell/settings/BaseAboutController.h"

// The maker's pages and mail addresses; each opens in the program that the desktop has for it.
class ContactUsController : public BaseAboutController {
public:
    ContactUsController() : BaseAboutController("contact us", 50, UITableViewCell::Subtitle) {}

    [[nodiscard]] static QList<SettingsRow> contacts(); // those that services.conf names

    void viewDidLoad() override;

private:
    Groups rows() override { return {contacts()}; }
};
