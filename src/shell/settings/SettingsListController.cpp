/*
 * Draws a grouped table from the rows that a subclass describes in rows(). reloadRows() stores
 * them in groups_, and the table's questions about counts, cells and taps are answered from there,
 * so a row's functions and controls live until the next reload. The row makers at the end cover
 * the usual kinds; the functions they take run on a tap or a switch, not while the rows are built.
 */
#include "shell/settings/SettingsListController.h"

#include "platform/core/Bundle.h"
#include "platform/ui/controls/UISwitch.h"

SettingsListController::SettingsListController(const QString &titleKey, double rowHeight,
                                               UITableViewCell::Style cellStyle)
    : NBaseListController(UITableView::Grouped),
      title_(Bundle::text(titleKey)),
      rowHeight_(rowHeight),
      cellStyle_(cellStyle) {
    themeInsensitive = true;
}

void SettingsListController::viewDidLoad() {
    NBaseListController::viewDidLoad();
    contentView()->setBackground(colors().controlGround);
    tableView()->setBackground(colors().controlGround);
    tableView()->setSeparatorColor(colors().selectedGround);
    tableView()->setRowHeight(rowHeight_);
}

// The 12 added below equals the header's height, so the last group has the same gap under it as
// groups have above them.
QMarginsF SettingsListController::tableInsets() const {
    return {0, barInsets().top(), 0, barInsets().bottom() + 12};
}

void SettingsListController::viewWillAppear(bool animated) {
    NBaseListController::viewWillAppear(animated);
    // Values changed on a page further in are thus up to date when the user comes back.
    reloadRows();
}

void SettingsListController::reloadRows() {
    groups_ = rows();
    // A subclass may leave a group empty. It has to go before the table counts, or its header
    // would still take up a gap of 12.
    groups_.removeIf([](const QList<SettingsRow> &group) { return group.isEmpty(); });
    // Follows the change of groups_ directly, as the table's index paths are used on it without a
    // check.
    tableView()->reloadData();
}

CellPtr SettingsListController::cellForRow(UITableView &, IndexPath path) {
    const auto &row = groups_[path.section][path.row];
    // Made anew instead of reused, so no icon, control or fading is left over from another row.
    const auto cell = make<UITableViewCell>({}, cellStyle_);
    const auto selection = make<UIView>({});
    selection->setBackground(colors().selectedGround);
    cell->setSelectedBackgroundView(selection);
    cell->setBackground(colors().ground);
    cell->setAccessoryType(row.mark);
    cell->setAccessoryView(row.control);
    cell->imageView().setImage(row.icon);
    // Fades the content alone; the cell's background keeps its full colour.
    cell->contentView()->setAlpha(row.isFaded ? 0.4 : 1);

    auto &title = cell->textLabel();
    title.setText(row.title);
    title.setFont(systemFont(15));
    title.setTextColor(row.isCentered ? colors().accent : colors().text);
    title.setAlignment(row.isCentered ? Alignment::Center : Alignment::Left);
    auto &detail = cell->detailTextLabel();
    detail.setText(row.detail);
    // A subtitle stands below the title and is smaller; in the other styles the detail gets nearly
    // the title's size.
    detail.setFont(systemFont(cellStyle_ == UITableViewCell::Subtitle ? 12 : 14));
    detail.setMinimumFontSize(10);
    detail.setTextColor(colors().secondaryText);
    return cell;
}

bool SettingsListController::shouldSelect(UITableView &, IndexPath path) {
    // A row without a function, such as one with a switch, can't be selected at all.
    return groups_[path.section][path.row].chosen != nullptr;
}

void SettingsListController::didSelect(UITableView &table, IndexPath path) {
    table.deselectRow(path, true);
    if (const auto chosen = groups_[path.section][path.row].chosen) // a copy: it may reload the rows
        chosen();
}

SettingsRow SettingsListController::screenRow(const char *titleKey, std::function<ScreenPtr()> screen,
                                              const QString &detail) {
    // The screen is made at the tap, a fresh one each time. The function may hold this controller
    // bare, because the row is kept in its own groups_.
    return {Bundle::text(titleKey), detail, UITableViewCell::Disclosure,
            [this, screen = std::move(screen)] { push(screen()); }};
}

SettingsRow SettingsListController::switchRow(const char *titleKey, bool isOn,
                                              std::function<void(UISwitch &)> changed) {
    const auto control = make<UISwitch>({});
    // Set before the target is added, so that the starting state isn't taken for a change by the
    // user.
    control->setOn(isOn);
    // The cast holds because this target is added to no control but the switch made above.
    control->addTarget(
        weak(this),
        [changed = std::move(changed)](UIControl &sender) { changed(static_cast<UISwitch &>(sender)); },
        ControlEvent::ValueChanged);
    return {.title = Bundle::text(titleKey), .control = control};
}

// The setting is copied into the function, which outlasts the reference passed in.
SettingsRow SettingsListController::settingRow(const char *titleKey, const SwitchSetting &setting) {
    return switchRow(
        titleKey, setting.isOn(), [setting](UISwitch &control) { setting.set(control.on()); });
}
