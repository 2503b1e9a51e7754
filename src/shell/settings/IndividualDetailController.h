#pragma once

#include "shell/settings/CacheUsage.h"
#include "shell/settings/SettingChoices.h"
#include "shell/settings/SettingsListController.h"

// One page of the settings' details: a choice that holds at once, or the caches with their cleaning.
class IndividualDetailController : public SettingsListController {
public:
    explicit IndividualDetailController(DetailSettingType page);

    void viewDidLoad() override;

private:
    Groups rows() override;
    QList<SettingsRow> usageRows();
    void askToClean(CacheUsage::Cache cache);
    ViewPtr note(const char *textKey, double top);

    const DetailSettingType detailSettingType_;
};
