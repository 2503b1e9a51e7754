#pragma once

#include "shell/settings/SettingChoices.h"
#include "shell/settings/SettingsListController.h"

class ProgressOverlay;

// The settings. It keeps no copy of them: each change is stored at once.
class IndividualController : public SettingsListController {
public:
    IndividualController() : SettingsListController("Preferences", 44) {}

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    // With this gap a popover ends within a row, which shows that there are more.
    double heightForHeader(UITableView &, int) override { return 18; }

protected:
    virtual bool isOffNotifications() const;

private:
    Groups rows() override;
    SettingsRow detailRow(DetailSettingType page);
    SettingsRow usageRow();
    void changeShowScreenLyric(UISwitch &control);
    void askAboutEmbeddedPictures();

    bool usageInitialized_ = false;
    std::shared_ptr<ProgressOverlay> applying_;
    Observation applied_;
    Observation musicFolder_;
};
