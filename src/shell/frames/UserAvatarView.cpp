/*
 * Shows the current account's picture and tells its owner about taps and account changes through
 * two callbacks. init() observes five notices, and each reloads the picture before it calls
 * userChanged. The name is worked out in a static function, so labels can use it without an avatar
 * at hand.
 */
#include "shell/frames/UserAvatarView.h"

#include "account/ProfileNotices.h"
#include "account/RaUser.h"
#include "account/screens/RaImagePicker.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/input/UIGestureRecognizer.h"

void UserAvatarView::init() {
    UIImageView::init();
    setContentMode(ContentMode::Fill);
    setClipsToBounds(true);
    setBorder(2, Qt::white);
    // Image views in UIKit ignore touches unless told otherwise, and the tap below needs them.
    setUserInteractionEnabled(true);
    addGestureRecognizer(make<UIGestureRecognizer>(UIGestureRecognizer::Tap, weak(this),
                                                   [this](UIGestureRecognizer &) { tapped(); }));
    for (const auto &notice :
         {Notices::LoginSucceed, Notices::RaUserLogout, Notices::RaUserInfoUpdated,
          Notices::NotificationUserAvatarChanged, Notices::NotificationUserNickNameChanged})
        user_.push_back(notice.observe([this] {
            loadPicture();
            userChanged();
        }));
    loadPicture();
}

AccessibleElement UserAvatarView::accessibleElement() {
    return {
        .role = QAccessible::Button, .name = nickNameOr(Bundle::text("Spoken Account")), .isPressable = true};
}

QString UserAvatarView::nickNameOr(const QString &nobody) {
    const auto &user = RaUser::currentActiveUser();
    // Three outcomes: the caller's text without a login, the default name for a user without one,
    // else the user's own.
    if (!user.isLoggedIn())
        return nobody;
    const QString name = user.nick_name.display(); // none when the user has skipped choosing one
    return name.isEmpty() ? RaUser::defaultNickName() : name;
}

void UserAvatarView::loadPicture() {
    const auto &user = RaUser::currentActiveUser();
    // Also puts the default picture back after a log-out.
    if (!user.isLoggedIn())
        return setImage(nobody_);
    // What the user has chosen on this machine shows until the service's picture is there.
    const auto stored = UIImage::fromFile(pathOf(ProfilePicture::Avatar));
    // The default picture stands in when no stored file could be read.
    setImageUrl(ServiceAddress::fromReply(user.pic.display()), stored.isNull() ? nobody_ : stored);
}
