#pragma once

#include "foundation/settings/TypedSettings.h"
#include "screen-framework/NBaseListController.h"

class UISwitch;

struct SettingsRow {
    QString title;
    QString detail = {};
    UITableViewCell::Accessory mark = UITableViewCell::NoAccessory;
    std::function<void()> chosen = {}; // without it a tap does nothing
    ViewPtr control = {};              // in place of the mark
    UIImage icon = {};
    bool isCentered = false;
    bool isFaded = false; // a tap only says why it doesn't work
};

// What the settings and about screens are made of: groups of rows, light in every skin. The rows are asked
// for again each time that the screen appears.
class SettingsListController : public NBaseListController {
public:
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    NavigationItemPtr navigationBarDescription() override { return defaultNavigationDescription(title_); }

    int numberOfSections(UITableView &) override { return static_cast<int>(groups_.size()); }
    int numberOfRows(UITableView &, int section) override {
        return static_cast<int>(groups_[section].size());
    }
    double heightForHeader(UITableView &, int) override { return 12; }
    double heightForFooter(UITableView &, int) override { return 0; }
    CellPtr cellForRow(UITableView &, IndexPath path) override;
    bool shouldSelect(UITableView &, IndexPath path) override;
    void didSelect(UITableView &table, IndexPath path) override;

protected:
    using Groups = QList<QList<SettingsRow>>;

    SettingsListController(const QString &titleKey, double rowHeight,
                           UITableViewCell::Style cellStyle = UITableViewCell::Value1);

    virtual Groups rows() = 0;
    void reloadRows();
    QMarginsF tableInsets() const override;

    // A row that opens a screen, one that switches something, and one that switches a setting.
    SettingsRow screenRow(const char *titleKey, std::function<ScreenPtr()> screen,
                          const QString &detail = {});
    SettingsRow switchRow(const char *titleKey, bool isOn, std::function<void(UISwitch &)> changed);
    SettingsRow settingRow(const char *titleKey, const SwitchSetting &setting);

private:
    const QString title_;
    const double rowHeight_;
    const UITableViewCell::Style cellStyle_;
    Groups groups_;
};
