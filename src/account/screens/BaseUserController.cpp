/*
 * Carries a change to the user's profile from a subclass to the service and reports how it ended.
 * The request methods each fill one parameter object and hand it to send, which covers the content
 * and starts call_; a picture first goes through the picker and its callback. The result comes
 * back to apiDidFinishedWithResult, which uncovers the content and either closes the screen or
 * leaves it open with a toast. The overlay is made in viewDidLoad, so nothing can be sent before
 * that.
 */
#include "account/screens/BaseUserController.h"

#include "account/RaUser.h"
#include "platform/core/Bundle.h"
#include "platform/ui/views/ProgressOverlay.h"
#include "ui-kit/alerts/RaToast.h"

void BaseUserController::viewDidLoad() {
    NBaseListController::viewDidLoad();
    tableView()->setBackground(QColor(244, 247, 249));
    tableView()->setRowHeight(44);
    activityIndicator_ = make<ProgressOverlay>({});
    activityIndicator_->setText(Bundle::text("Modifying..."));
    loggedOut_ = Notices::RaUserLogout.observe([this] { closeMyself(); });
}

int BaseUserController::sexOfUser() {
    // Whatever isn't 1 counts as 0, so the result can index the two entries of Sexes without a
    // range check.
    return RaUser::currentActiveUser().sex == 1 ? 1 : 0;
}

void BaseUserController::sendBirthdayRequest(qint64 secondsSince1970) {
    RaUserDicAlter parameters;
    parameters.setParam_birthday(secondsSince1970);
    send(UserAPI::Alter, parameters);
}

void BaseUserController::changeGender(int sex) {
    RaUserDicAlter parameters;
    parameters.setParam_sex(sex);
    send(UserAPI::Alter, parameters);
}

void BaseUserController::sendRequestForNickname(const QString &nickName) {
    RaUserDicAlter parameters;
    parameters.setParam_nick_name(nickName);
    send(UserAPI::Alter, parameters);
}

void BaseUserController::sendRequestForPassword(const QString &oldPassword, const QString &newPassword) {
    // A second request while one is running is dropped, not queued.
    if (call_.isRunning())
        return;
    RaUserDicAltPwd parameters;
    parameters.setParam_old_password(oldPassword);
    parameters.setParam_new_password(newPassword);
    send(UserAPI::AltPwd, parameters);
}

void BaseUserController::changePicture(ProfilePicture picture) {
    picker_ = make<RaImagePicker>(picture, pathOf(picture), weak(this));
    picker_->showInViewController(weak(this));
}

void BaseUserController::didFinishedPickingImage(const UIImage &, const QString &filePath,
                                                 ProfilePicture tag) {
    // Without a path there is nothing to upload, and the screen stays as it was.
    if (filePath.isNull())
        return;
    if (tag == ProfilePicture::Cover) {
        RaUserDicCover parameters;
        parameters.setParam_cover(filePath);
        send(UserAPI::Cover, parameters);
    } else {
        RaUserDicAvatar parameters;
        parameters.setParam_avatar(filePath);
        send(UserAPI::Avatar, parameters);
    }
}

void BaseUserController::send(UserAPI api, const RaUserDicBase &parameters) {
    // Shown before the call starts, so that the hide() for its result can't come first.
    activityIndicator_->show(*contentView()); // the way back stays free
    call_.run(api, parameters, weak(this));
}

void BaseUserController::apiDidFinishedWithResult(const RaUserDicResult &result) {
    constexpr int NickNameTaken = 30307;
    constexpr int NickNameAgainstRules = 30309;
    activityIndicator_->hide();
    if (result.isSuccess()) {
        closeMyself();
        RaToast::showWithText(
            Bundle::text("Modify Success")); // in the window, so that it outlasts the screen
    } else if (result.errCode == NickNameTaken) {
        showToast(Bundle::text("用户昵称已存在"));
    } else if (result.errCode == NickNameAgainstRules) {
        showToast(Bundle::text("用户昵称不符合规范"));
    } else {
        // The detail only chooses between two general texts; it isn't shown itself.
        showToast(Bundle::text(result.detail.isEmpty() ? "Unknown Error" : "Modify failed"));
    }
}

void BaseUserController::showToast(const QString &text) {
    // Tied to the content, unlike the toast for a success, because the screen stays open here.
    RaToast::showWithText(text, *contentView());
}
