/*
 * Shows the current user's profile as a table, with the cover and avatar above the rows and,
 * unless hidden, a log-out button below. The rows read RaUser afresh whenever the table reloads,
 * so a change appears by updating the user and reloading. Nickname, gender and password open a
 * screen of their own, while the birthday is picked on this one. Results of the calls made here
 * end in apiDidFinishedWithResult, which refreshes rows or pictures and reports to the statistics.
 */
#include "account/screens/UserSettingController.h"

#include "account/AccountServices.h"
#include "account/ProfileNotices.h"
#include "account/RaUser.h"
#include "account/favourites/FavouritesSync.h"
#include "account/screens/UserSettingDetailController.h"
#include "foundation/statistics/collectors/UserStatCollector.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/controls/UIDatePicker.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"

#include <QTimeZone>

namespace {

// In UTC, as the picker has it: in local time it would be a day early west of Greenwich.
QDate birthdayOfUser() {
    return QDateTime::fromSecsSinceEpoch(RaUser::currentActiveUser().birthday, QTimeZone::utc()).date();
}

} // namespace

void UserSettingController::viewDidLoad() {
    BaseUserController::viewDidLoad();
    setHeaderTitle(Bundle::text("my info"));
    setTableHeaderView();
    // Read once, while the view loads, so it has to be set before that.
    if (!hideLogoutButton)
        addLogoutInTableFooterView();
    UserStatCollector::enterUserInfoPage();
}

void UserSettingController::viewWillAppear(bool animated) {
    BaseUserController::viewWillAppear(animated);
    // The screens pushed from here change the user, and the rows would still show the old values
    // on the way back.
    tableView()->reloadData();
}

void UserSettingController::setTableHeaderView() {
    // Low enough for all rows and the log-out button to be seen in a popover, and on a small phone.
    photos_ = make<UserPhotosView>({0, 0, tableView()->bounds().width(), 148});
    photos_->setDelegate(weak(this));
    const auto &user = RaUser::currentActiveUser();
    // The user's own copy is put in from disk before the address is given, for the cover and the
    // avatar alike.
    photos_->setCoverWithImage(UIImage::fromFile(pathOf(ProfilePicture::Cover)));
    photos_->setCoverWithUrl(ServiceAddress::fromReply(user.cover_url.display()));
    photos_->setAvatarWithImage(UIImage::fromFile(pathOf(ProfilePicture::Avatar)));
    photos_->setAvatorWithUrl(ServiceAddress::fromReply(user.pic.display()));
    tableView()->setHeaderView(photos_);
}

void UserSettingController::addLogoutInTableFooterView() {
    const auto footer = make<UIView>({0, 0, tableView()->bounds().width(), 68});
    // The insets leave the button 68 - 24 = 44 points high and 20 points from either side.
    const auto button = footer->add<UIButton>(footer->bounds().adjusted(20, 12, -20, -12));
    button->setAutoresizing(Flexible::Width);
    button->setBackgroundImage(UIImage::named("user_logout_button_normal.png"));
    button->setBackgroundImage(UIImage::named("user_logout_button_pressed.png"), ControlState::Highlighted);
    button->setTitle(Bundle::text("User Logout"));
    button->setTitleColor(Qt::white);
    button->addTarget(weak(this), [this](UIControl &) { logoutBtnClicked(); });
    tableView()->setFooterView(footer);
}

int UserSettingController::numberOfSections(UITableView &) {
    // An account whose via is anything but "local" does without the second section.
    return RaUser::currentActiveUser().via == u"local" ? 2 : 1;
}

CellPtr UserSettingController::cellForRow(UITableView &, IndexPath path) {
    // Indexed by the value of Row, so the order here must be that of the enumerators.
    constexpr const char *Titles[] = {"NickName", "Gender", "Birthday", "password modify"};
    const Row row = rowAt(path);
    const auto cell = make<UITableViewCell>({}, UITableViewCell::Value1);
    cell->textLabel().setText(Bundle::text(Titles[static_cast<int>(row)]));
    cell->textLabel().setTextColor(QColor(22, 82, 116));
    // The birthday opens a picker over this view instead of leading to another screen, so it gets
    // no arrow.
    if (row != Row::Birthday)
        cell->setAccessoryType(UITableViewCell::Disclosure);

    auto &value = cell->detailTextLabel();
    if (row == Row::NickName) {
        value.setText(RaUser::currentActiveUser().nick_name.display());
    } else if (row == Row::Birthday) {
        // Zero counts as no birthday and is caught before it could be shown as 1970-01-01.
        value.setText(RaUser::currentActiveUser().birthday == 0 ? Bundle::text("Not Set")
                                                                : birthdayOfUser().toString(u"yyyy-MM-dd"));
    } else if (row == Row::Gender) {
        const Sex &sex = Sexes[sexOfUser()];
        value.setText(Bundle::text(sex.textKey));
        value.setTextColor(sex.color);
        // It hangs at the left of the word, wherever that stands.
        const auto sign =
            value.add<UIImageView>({-22, 0, 16, value.bounds().height()}, UIImage::named(sex.picture));
        // The picture reaches from -22 to -6, which leaves a gap of 6 points before the label.
        sign->setContentMode(ContentMode::Fit);
        sign->setAutoresizing(Flexible::Height);
    }
    return cell;
}

void UserSettingController::didSelect(UITableView &table, IndexPath path) {
    using Detail = UserSettingDetailController::Detail;
    table.deselectRow(path, true);
    switch (rowAt(path)) {
    case Row::NickName:
        return push(make<UserSettingDetailController>(Detail::NickName));
    case Row::Gender:
        return push(make<UserSettingDetailController>(Detail::Gender));
    case Row::Birthday:
        return make<ListPickerView>({}, weak(this), ListPickerView::Style::Date)->showInView(*view());
    case Row::Password:
        return push(make<UserSettingDetailController>(Detail::Password));
    }
}

void UserSettingController::datePickerValueChanged(UIDatePicker &picker) {
    // Only the days are compared, both in UTC. With 1990-05-01 stored, a picker standing at 13:00
    // UTC on that day sends nothing, so the time of day causes no call.
    if (picker.date().toUTC().date() != birthdayOfUser())
        sendBirthdayRequest(picker.date().toSecsSinceEpoch());
}

void UserSettingController::logoutBtnClicked() {
    // The handler captures nothing, so it does not depend on this screen still being there when
    // the user answers. Button 0 is the one that confirms; any other ends it.
    const auto question = showAlert(
        Bundle::text("User Quit Title"), Bundle::text("User Quit Note"), Bundle::text("Quit YES"),
        {Bundle::text("Cancel")},
        +[](int button) {
            if (button != 0)
                return;
            accountServices().showActivity(Bundle::text("同步中..."));
            // The last changes to the favourites belong to the user who is leaving, so logging out
            // waits for the callback. The activity sign stays up until then.
            FavouritesSync::shared().sendLastChanges([] {
                accountServices().hideActivity();
                RaUser::logoutCurrentUser();
            });
        });
    question->setKeyButtons(0, 1);
}

void UserSettingController::apiDidFinishedWithResult(const RaUserDicResult &result) {
    BaseUserController::apiDidFinishedWithResult(result);
    // Any change of the user's data that ends here is counted as one of the birthday. The rows
    // reload after a failure too and then show what the user still has.
    if (result.apiType == UserAPI::Alter) {
        tableView()->reloadData();
        UserStatCollector::modifyBirthdaySucceed(result.isSuccess());
    } else if (result.apiType == UserAPI::Avatar) {
        didUpload(ProfilePicture::Avatar, result.isSuccess());
        UserStatCollector::modifyAvatarSucceed(result.isSuccess());
    } else {
        didUpload(ProfilePicture::Cover, result.isSuccess());
        UserStatCollector::modifyCoverSucceed(result.isSuccess());
    }
}

// Relies on the new picture lying at pathOf before its upload ends. After a failure the file is
// removed, as setTableHeaderView would otherwise show a picture the service never took the next
// time. The header changes only on success, so a failed upload leaves the earlier picture in view.
// Other screens are told of a new avatar, not of a cover.
void UserSettingController::didUpload(ProfilePicture picture, bool succeeded) {
    if (!succeeded) {
        QFile::remove(pathOf(picture));
    } else if (picture == ProfilePicture::Cover) {
        photos_->setCoverWithImage(UIImage::fromFile(pathOf(picture)));
    } else {
        photos_->setAvatarWithImage(UIImage::fromFile(pathOf(picture)));
        Notices::NotificationUserAvatarChanged.post();
    }
}
