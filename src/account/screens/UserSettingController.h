/*
 * Drives a settings table whose first section has three rows and whose further sections have one
 * row each. Taps on the cover and on the avatar arrive through UserPhotosViewDelegate and both end
 * in changePicture, told apart by the picture they name. Results of requests come in through
 * apiDidFinishedWithResult.
 */
#pragma once

#include "account/screens/BaseUserController.h"
#include "circle/UserPhotosView.h"
#include "ui-kit/alerts/ListPickerView.h"

// The user's own profile: cover and avatar, nickname, sex, birthday, the password of an own account, and the
// way to log out.
class UserSettingController : public BaseUserController,
                              public ListPickerViewDelegate,
                              public UserPhotosViewDelegate {
public:
    bool hideLogoutButton = false;

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;

    int numberOfSections(UITableView &) override;
    int numberOfRows(UITableView &, int section) override { return section == 0 ? 3 : 1; }
    double heightForHeader(UITableView &, int) override { return 12; }
    double heightForFooter(UITableView &, int) override { return 0; }
    CellPtr cellForRow(UITableView &, IndexPath path) override;
    void didSelect(UITableView &table, IndexPath path) override;

    void userPhotosCoverViewClicked(UserPhotosView &) override { changePicture(ProfilePicture::Cover); }
    void userPhotosAvatarViewClicked(UserPhotosView &) override { changePicture(ProfilePicture::Avatar); }
    void datePickerValueChanged(UIDatePicker &picker) override;
    void handleListPickerEvent(bool) override {}
    void apiDidFinishedWithResult(const RaUserDicResult &result) override;

private:
    // The first three values double as the row numbers of section 0, which rowAt casts without a
    // check: section 0, row 2 is Birthday. A row added to that section must stand before Password
    // here and needs numberOfRows raised with it.
    enum class Row { NickName, Gender, Birthday, Password };
    static Row rowAt(IndexPath path) {
        return path.section == 0 ? static_cast<Row>(path.row) : Row::Password;
    }

    void setTableHeaderView();
    void addLogoutInTableFooterView();
    void logoutBtnClicked();
    void didUpload(ProfilePicture picture, bool succeeded);

    std::shared_ptr<UserPhotosView> photos_;
};
