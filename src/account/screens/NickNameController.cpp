/*
 * Builds the form for a nickname and an avatar and sends each as a separate account call. Both
 * calls go through the one call_ that the form owns, so they are never under way together: a new
 * avatar ends a nickname call, while a nickname has to wait for an avatar. Both results come back
 * to apiDidFinishedWithResult, which tells them apart by their API type. A saved nickname leaves
 * the screen; a saved avatar stays on it.
 */
#include "account/screens/NickNameController.h"

#include "account/KeyWordFilter.h"
#include "account/ProfileNotices.h"
#include "platform/core/Bundle.h"
#include "platform/ui/views/UIImageView.h"
#include "ui-kit/alerts/RaToast.h"

void NickNameController::viewDidLoad() {
    // There is no way back to a form whose account has been made.
    isClosable = false;
    AccountForm::viewDidLoad();
    setEnableGesture(false);
    form().add<UILabel>({0, 16, FormWidth, 60}, systemFont(24), colors().accent, Alignment::Center,
                        Bundle::text("sign up success note"));
    addAvatar();
    nickNameEntry_ = addEntry({22, 188, 276, 66}, {.placeholder = Bundle::text("Input NickName"),
                                                   .entryType = EntryType::Nickname,
                                                   .returnKeyType = ReturnKey::Done});
    sureButton_ =
        addSendButton({22, 256, 276, 44}, "Sure", "user_login_button.png", [this] { nickNameModify(); });
}

NavigationItemPtr NickNameController::navigationBarDescription() {
    auto item = defaultNavigationDescription(Bundle::text("Input NickName"));
    item->setRightButtonItem(wordBarButton("Skip", *this));
    return item;
}

void NickNameController::addAvatar() {
    // The radius of 33 is half of the 66 points, which cuts the picture to a circle. The frame
    // drawn over it next is 88 points wide and shares its centre, (80, 122), so move the two
    // together.
    avatar_ = form().add<UIImageView>({47, 89, 66, 66}, UIImage::named("sidebar_avatar_default.png"));
    avatar_->setCornerRadius(33);
    avatar_->setClipsToBounds(true);
    form().add<UIImageView>({36, 78, 88, 88}, UIImage::named("user_change_avatar_frame.png"));
    form().add<UILabel>({123, 88, 190, 30}, systemFont(14), colors().secondaryText, Alignment::Center,
                        Bundle::text("change avatar note"));
    const auto button = form().add<UIButton>({160, 124, 116, 32});
    button->setBackgroundImage(UIImage::named("user_change_avatar.png"));
    button->setTitle(Bundle::text("ChangeAvatar"));
    button->setTitleColor(colors().accent);
    button->titleLabel().setFont(systemFont(15));
    button->addTarget(weak(this), [this](UIControl &) {
        resignKeyboard();
        // The member keeps the picker alive, because its own callbacks hold it weakly. Pressing
        // the button again replaces it and so drops a choice that is still open.
        picker_ = make<RaImagePicker>(ProfilePicture::Avatar, pathOf(ProfilePicture::Avatar), weak(this));
        picker_->showInViewController(weak(this));
    });
}

void NickNameController::RaEntryDidBeginEditingElement(RaEntryElement &) {
    slideUp(120);
}

void NickNameController::nickNameModify() {
    // This also holds while an avatar is uploading: run() would cancel that upload.
    if (call_.isRunning())
        return;
    resignKeyboard();
    const auto &nickName = nickNameEntry_->element();
    if (!isFilledIn(*nickNameEntry_, Bundle::text("Input NickName")) || !nickName.isValid)
        return;
    if (KeyWordFilter().hasSenseWords(nickName.textValue)) {
        RaToast::showWithText(Bundle::text("has sensitive words"));
        return;
    }
    RaUserDicAlter parameters;
    parameters.setParam_nick_name(nickName.textValue);
    // Set before the call starts, since its result may arrive before run() returns and must find
    // the button busy to release it.
    sureButton_->setBusy(true);
    call_.run(UserAPI::Alter, parameters, weak(this));
}

void NickNameController::didFinishedPickingImage(const UIImage &, const QString &filePath, ProfilePicture) {
    if (filePath.isNull())
        return;
    RaUserDicAvatar parameters;
    parameters.setParam_avatar(filePath);
    // A cancelled call reports nothing, so apiDidFinishedWithResult would not release the button
    // for it.
    sureButton_->setBusy(false); // the upload takes the place of its call
    call_.run(UserAPI::Avatar, parameters, weak(this));
}

void NickNameController::apiDidFinishedWithResult(const RaUserDicResult &result) {
    sureButton_->setBusy(false);
    if (result.apiType == UserAPI::Alter) {
        if (!result.isSuccess())
            return nickNameEntry_->showErrorMsg(getDescOfErr(result));
        Notices::NotificationUserNickNameChanged.post();
        leave();
    } else if (result.isSuccess()) {
        // The picker wrote this file before the upload began, so it already holds the new picture.
        avatar_->setImage(UIImage::fromFile(pathOf(ProfilePicture::Avatar)));
        Notices::NotificationUserAvatarChanged.post();
    } else {
        RaToast::showWithText(Bundle::text("avtar upload fail"), *contentView());
    }
}
