/*
 * Runs the pad's left column: a head with avatar, name and settings button, and below it a table
 * with one cell for each MasterRow on offer. A tap on a row is stored and passed on through
 * didSelectDetailView, while setSelectedRow() lets the owner move the selection. Notices bring
 * skin changes, download marks and the late arrival of the TalentShow row. Orientation is kept in
 * isLandscape_, which decides both the frames here and the arrangement inside the cells.
 */
#include "shell/frames/MasterViewController.h"

#include "account/RaUser.h"
#include "downloads/DownloadQueue.h"
#include "foundation/text/Format.h"
#include "online/OnlineMusicManager.h"
#include "online/TalentShow.h"
#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/controls/UIButton.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/NavigationPopoverController.h"
#include "screen-framework/SharedScreens.h"
#include "shell/frames/MasterTableViewCell.h"
#include "shell/frames/SideBarViewController.h"
#include "shell/frames/UserAvatarView.h"
#include "themes/ThemeManage.h"
#include "ui-kit/alerts/RaToast.h"

namespace {

constexpr double MasterRowsTop = 254;
constexpr double SettingButtonSide = 44;

// The enum's values serve as row numbers, so their order is the order on the screen.
constexpr IndexPath pathOfMasterRow(MasterRow row) {
    return {.section = 0, .row = static_cast<int>(row)};
}

// Gives 6 with TalentShow (5 + 1) and 5 without it (4 + 1). This works only while TalentShow is
// the last enumerator: leaving out a middle one would shift the rows after it.
int masterRowCount() {
    const bool showsPartner = OnlineMusicManager::getInstance().isTalentShowEnable();
    return static_cast<int>(showsPartner ? MasterRow::TalentShow : MasterRow::Download) + 1;
}

// What lies beside a screen isn't on its lines, for who reads them with a screen reader.
template <class View>
class MenuColumn : public View {
public:
    AccessibleElement accessibleElement() override {
        return {.role = QAccessible::MenuBar, .name = Bundle::text("Spoken Menu")};
    }
};

} // namespace

void MasterViewController::viewDidLoad() {
    head_ = view()->add<MenuColumn<UIView>>({});
    userAvatarImage_ = head_->add<UserAvatarView>({}, QStringLiteral("master_default_avatar.png"));
    userAvatarImage_->tapped = {weak(this), [this] { tapOnAvatar(); }};
    nicknameLabel_ = head_->add<UILabel>({}, systemFont(14), Qt::black, Alignment::Center);
    userAvatarImage_->userChanged = {
        weak(this), [this] { nicknameLabel_->setText(UserAvatarView::nickNameOr(Bundle::text("未登录"))); }};
    // Called by hand once, so that the label has a name before the user first changes.
    userAvatarImage_->userChanged();

    settingButton_ = head_->add<UIButton>({});
    settingButton_->addTarget(
        weak(this), [this](UIControl &) { popController(make<SideBarViewController>(), *settingButton_); });

    // Counted before the table gets its delegate, which answers with this number. It is kept
    // rather than asked for anew, so that the table's rows change only together with an insertion.
    rowCount_ = masterRowCount();
    entryTableView_ = view()->add<MenuColumn<UITableView>>({});
    entryTableView_->setBackground(Qt::transparent);
    entryTableView_->setShowsSeparators(false);
    entryTableView_->setShowsIndicators(false, false);
    entryTableView_->setBounces(false);
    entryTableView_->setDelegate(weak(this));

    registerMasterObserver();
    layoutSubViews();
    // Comes last, because it colours the views made above and reloads the table, which also
    // selects the initial row.
    loadThemeElements();
}

void MasterViewController::registerMasterObserver() {
    observations_.push_back(Notices::kNotificationSkinChanged.observe([this] { loadThemeElements(); }));
    observations_.push_back(Notices::NewDownloadSongCount.observe([this](int count) {
        showDownloadMark(true);
        RaToast::showWithText(stringWithFormat(Bundle::text("Add Download Task"), {QString::number(count)}));
    }));
    observations_.push_back(Notices::NewTaskInDownloadQueue.observe(
        [] { RaToast::showWithText(Bundle::text("This task is in Download Queue")); }));
    observations_.push_back(Notices::GetTalentShowNotification.observe([this] { enableTalentShow(); }));
}

// The cells learn the orientation only in cellForRow(), so a turn needs a reload; a mere change of
// size needs just new frames. The layout goes first, so that the reload already finds the new row
// height.
void MasterViewController::viewDidLayoutForRotate(bool isLandscape) {
    const bool turned = std::exchange(isLandscape_, isLandscape) != isLandscape;
    layoutSubViews();
    if (turned)
        reloadRows();
}

void MasterViewController::layoutSubViews() {
    const double width = view()->bounds().width();
    // A square with its middle on the column's: in a column 200 wide, a side of 70 begins at x 65.
    const auto centred = [width](double y, double side) { return QRectF((width - side) / 2, y, side, side); };
    head_->setFrame({0, 0, width, MasterRowsTop});
    userAvatarImage_->setFrame(isLandscape_ ? centred(94, 70) : centred(112, 64));
    nicknameLabel_->setHidden(!isLandscape_);
    nicknameLabel_->setFrame({8, 174, width - 16, 22});
    settingButton_->setFrame(centred(isLandscape_ ? 202 : 192, SettingButtonSide));

    // In a square window the last row would lie under the player bar: then the rows scroll.
    const double rowHeight = isLandscape_ ? 60 : 75;
    // With a view 700 high and a bottom inset of 60, room is 386. Six upright rows need 450, so
    // the table gets 386 and scrolls; five need 375 and fit.
    const double room =
        view()->bounds().height() - MasterRowsTop - ControllerUtility::sharedInsets().bottom();
    entryTableView_->setRowHeight(rowHeight);
    entryTableView_->setFrame({0, MasterRowsTop, width, std::min(rowCount_ * rowHeight, room)});
}

void MasterViewController::loadThemeElements() {
    const auto theme = currentTheme();
    const auto &panel = *theme->masterPanel();
    view()->setBackground(panel.backgroundColor().normalColor);
    nicknameLabel_->setTextColor(panel.titleTextColor().normalColor);
    settingButton_->setImage(panel.settingNormalImage());
    settingButton_->setImage(panel.settingHighlighImage(), ControlState::Highlighted);
    reloadRows();
}

void MasterViewController::reloadRows() {
    entryTableView_->reloadData();
    // Reloading drops the table's selection, so it is restored from selectedRow_.
    setSelectedRow(selectedRow_);
}

void MasterViewController::setSelectedRow(MasterRow row) {
    selectedRow_ = row;
    entryTableView_->selectRow(pathOfMasterRow(row), false);
}

void MasterViewController::showDownloadMark(bool shows) {
    // Remembered for cells made later: the row may have no cell now, and a reload sets the mark
    // from this flag.
    hasNewDownload_ = shows;
    if (const auto cell = entryTableView_->cellAt(pathOfMasterRow(MasterRow::Download)))
        static_cast<MasterTableViewCell &>(*cell).markedImageView().setHidden(!shows);
}

void MasterViewController::enableTalentShow() {
    // A repeated notice ends here, as the count is already 6; so does one that comes while the
    // show isn't enabled.
    if (masterRowCount() <= rowCount_)
        return;
    // The count must grow before insertRows(), since the table checks the insertion against
    // numberOfRows(). The layout in between makes room for the added row.
    ++rowCount_;
    layoutSubViews();
    entryTableView_->insertRows({pathOfMasterRow(MasterRow::TalentShow)}, UITableView::FromLeft);
}

CellPtr MasterViewController::cellForRow(UITableView &table, IndexPath path) {
    const auto row = static_cast<MasterRow>(path.row);
    const auto cell = table.dequeue<MasterTableViewCell>();
    cell->show(row, isLandscape_);
    // Set for each row, as a reused cell may still carry the mark from Download.
    cell->markedImageView().setHidden(row != MasterRow::Download || !hasNewDownload_);
    return cell;
}

void MasterViewController::didSelect(UITableView &, IndexPath path) {
    // Stored before the callback, so that a listener who asks selectedRow() gets the new row.
    // Opening Download also counts as having seen what is new there.
    selectedRow_ = static_cast<MasterRow>(path.row);
    if (selectedRow_ == MasterRow::Download)
        showDownloadMark(false);
    didSelectDetailView(selectedRow_);
}

void MasterViewController::tapOnAvatar() {
    if (RaUser::currentActiveUser().isLoggedIn())
        popController(sharedScreens().userSetting(), *userAvatarImage_);
    else
        showLoginController();
}

void MasterViewController::showLoginController() {
    popController(sharedScreens().login(), *userAvatarImage_);
}

void MasterViewController::showFeedBackController() {
    popController(sharedScreens().feedback(), *settingButton_);
}

// Does nothing for a null screen. The anchor's frame is in the coordinates of head_ but is handed
// over as one of view(); the two agree because head_ lies at the view's origin. An anchor placed
// deeper would need converting first.
void MasterViewController::popController(const ScreenPtr &screen, const UIView &anchor) {
    if (!screen)
        return;
    screen->themeInsensitive = true;
    NavigationPopoverController::popoverControllerWithRootController(screen)->present(anchor.frame(), *view(),
                                                                                      Arrow::Left, true);
}
