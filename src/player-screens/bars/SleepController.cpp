/*
 * Offers the sleep durations and shows the time left above them. A choice goes to the settings and
 * to SleepTimer; the display follows from the timer's notices, which run checkSleepTime to set the
 * tick and the header text. The header is one label kept for the screen's whole life, so a
 * countdown step changes its text without reloading the table.
 */
#include "player-screens/bars/SleepController.h"

#include "foundation/device/DeviceFacts.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/statistics/UsageAnalytics.h"
#include "foundation/text/Format.h"
#include "platform/core/Bundle.h"
#include "player-screens/bars/DateTimePickerController.h"
#include "player-screens/bars/SleepTimer.h"
#include "screen-framework/NavigationPopoverController.h"

namespace {

struct SleepChoice {
    const char *title;
    int seconds;
};

// A title is a key for Bundle::text, looked up when its cell is filled. The position is what
// sleepTimePresetIndex stores, so a reordering would change the meaning of saved values.
constexpr std::array<SleepChoice, 7> SleepChoices = {{
    {"Colse Play", 0},
    {"After 10 minute", 600},
    {"After 20 minute", 1200},
    {"After 30 minute", 1800},
    {"After 60 minute", 3600},
    {"After 90 minute", 5400},
    {"By User", 0},
}};
constexpr int NoSleepRow = 0;
// Must stay the last entry. Its 0 seconds are never used, because didSelect opens the picker for
// this row.
constexpr int CustomSleepRow = SleepChoices.size() - 1;

} // namespace

SleepController::~SleepController() {
    // Reports the last choice, once, when the screen goes. Without a choice there is no report;
    // switching the timer off counts as 0.
    if (userChooseTime_)
        usageAnalytics().count("sleep", QString::number(*userChooseTime_), 1);
}

void SleepController::viewDidLoad() {
    NBaseListController::viewDidLoad();
    tableView()->setRowHeight(50);
    // Must exist before checkSleepTime, which writes to it.
    headerLabel_ = make<UILabel>({}, systemFont(17), colors().text, Alignment::Center);
    selectedIndex_ = RaSetting::currentSettings().sleepTimePresetIndex;
    checkSleepTime();
    for (const auto &notice : {Notices::NotificationSleepModeSatrting, Notices::NotificationSleepTimeChanged,
                               Notices::NotificationSleepModeEndded})
        countdown_.push_back(notice.observe([this] { checkSleepTime(); }));
}

NavigationItemPtr SleepController::navigationBarDescription() {
    return defaultNavigationDescription(Bundle::text("Sleep Model"));
}

void SleepController::reloadViewWhenThemeChanged() {
    NBaseListController::reloadViewWhenThemeChanged();
    headerLabelTextConfig();
}

void SleepController::checkSleepTime() {
    // The saved row outlives the timer, so it counts only while the timer runs; otherwise the
    // first row is ticked.
    tick(SleepTimer::shared().isRunning() ? RaSetting::currentSettings().sleepTimePresetIndex : NoSleepRow);
    headerLabelTextConfig();
}

void SleepController::headerLabelTextConfig() {
    const int left = SleepTimer::shared().leftSleepTime();
    // 605 seconds give 10 minutes and 05 seconds; the seconds are padded to two digits.
    const auto time = QString::number(left / 60) + Bundle::text("Minute") +
                      QString::number(left % 60).rightJustified(2, u'0') + Bundle::text("Second");
    headerLabel_->setText(left < 1 ? Bundle::text("Stop Time Set Close")
                                   : stringWithFormat(Bundle::text("Stop Time Set Value"), {time}));
    headerLabel_->setTextColor(left < 1 ? colors().secondaryText : colors().accent);
}

void SleepController::tick(int row) {
    // Time notices can come often while the row stays the same, so the table is reloaded only when
    // the tick really moves.
    if (std::exchange(selectedIndex_, row) != row)
        tableView()->reloadData();
}

int SleepController::numberOfRows(UITableView &, int) {
    return SleepChoices.size();
}

CellPtr SleepController::cellForRow(UITableView &table, IndexPath path) {
    const auto cell = table.dequeue<UITableViewCell>();
    cell->textLabel().setText(Bundle::text(SleepChoices.at(path.row).title));
    cell->textLabel().setTextColor(colors().text);
    cell->setBackground(colors().raisedGround);
    const auto pressed = make<UIView>({});
    pressed->setBackground(colors().selectedGround);
    cell->setSelectedBackgroundView(pressed);
    cell->setAccessoryType(path.row == selectedIndex_ ? UITableViewCell::Checkmark
                                                      : UITableViewCell::NoAccessory);
    return cell;
}

double SleepController::heightForHeader(UITableView &, int) {
    return 48;
}

ViewPtr SleepController::viewForHeader(UITableView &, int) {
    return headerLabel_;
}

void SleepController::didSelect(UITableView &table, IndexPath path) {
    table.deselectRow(path, true);
    // The custom row opens its picker even when it is ticked, so that its time can be changed.
    // Another ticked row is left alone, which keeps a running countdown from starting over.
    if (path.row == CustomSleepRow)
        pickCustomTime();
    else if (path.row != selectedIndex_)
        choose(path.row, SleepChoices.at(path.row).seconds);
}

void SleepController::choose(int row, int seconds) {
    userChooseTime_ = seconds;
    // Saved before the timer is touched, so that a notice it sends finds the new row in
    // checkSleepTime. The tick isn't set here.
    RaSetting::currentSettings().sleepTimePresetIndex = row;
    if (seconds > 0)
        SleepTimer::shared().activateSleepTimer(seconds);
    else
        SleepTimer::shared().deactivateSleepTimer();
}

void SleepController::pickCustomTime() {
    const auto picker = make<DateTimePickerController>(
        Deferred<double>{weak(this), [this](double seconds) { setCustomSleepTime(seconds); }});
    picker->themeInsensitive = true;
    picker->depth = Deepest;
    if (!deviceFacts().isPad) // a popover would be as large as the screen
        return present(make<NBaseNavigationController>(picker), true);
    // Beside the row's words: the row itself may be as wide as the window.
    auto anchor = tableView()->rectForRow({0, CustomSleepRow});
    anchor.setWidth(80);
    NavigationPopoverController::popoverControllerWithRootController(picker)->present(
        anchor, *tableView(), Arrow::Left | Arrow::Right, true);
}

void SleepController::setCustomSleepTime(double seconds) {
    RaSetting::currentSettings().customSleepDuration = seconds;
    // The cast drops fractions: 90.7 becomes 90, and anything below 1 becomes 0 or less and stops
    // the timer. The custom row is still saved then, but checkSleepTime ticks the first row while
    // no timer runs.
    choose(CustomSleepRow, static_cast<int>(seconds));
}
